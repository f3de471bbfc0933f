/*
 * Draws the inputs that the cloud settings have in common: the choice of provider and the address
 * of the service. Both work on the object that `useProviderForm` returns and keep no state of
 * their own, so a change goes through its handlers into the drafts and comes back with the next
 * render.
 */
import { Select } from "@renderer/components/ui";
import type { ReactNode } from "react";
import { Hint } from "../../layout";
import { labelCls, SettingField } from "../../widgets";
import { API_KEY_PREFIX } from "./guides";
import type { ProviderForm } from "./use-provider-form";

export const API_KEY_FIELD = {
  label: "API Key（服务密钥）",
  placeholder: `请粘贴 API Key（通常以 ${API_KEY_PREFIX} 开头）`,
};

export interface ProviderOption<Cloud extends string> {
  value: Cloud;
  label: string;
  hint?: string;
}

export function ProviderSelect<Cloud extends string>(props: {
  form: ProviderForm<Cloud>;
  options: readonly ProviderOption<Cloud>[];
}) {
  const { form, options } = props;
  // With no provider chosen, `form.cloud` is null and equals no option's value: there is no hint,
  // and the select is given "" instead of null.
  const hint = options.find(({ value }) => value === form.cloud)?.hint;
  return (
    <div className="flex flex-col gap-1">
      <span className={labelCls}>云服务商</span>
      <Select
        aria-label="云服务商"
        value={form.cloud ?? ""}
        onChange={(event) => form.handleProviderChange(event.target.value as Cloud)}
      >
        {options.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </Select>
      {hint && <Hint>{hint}</Hint>}
    </div>
  );
}

/**
 * `required` changes only the label and the placeholder; an empty address is not refused here. The
 * value and the change handler come from the form's "apiEndpoint" field, and what is typed is kept
 * for the provider chosen at that moment.
 */
export function EndpointField<Cloud extends string>({
  form,
  required,
  children,
}: {
  form: ProviderForm<Cloud>;
  /** The service has no default address. */
  required?: boolean;
  children: ReactNode;
}) {
  return (
    <SettingField
      label={required ? "Base URL（必填）" : "Base URL（可选）"}
      placeholder={required ? "完整的接口地址" : "留空使用厂商默认地址"}
      {...form.field("apiEndpoint")}
    >
      <Hint>{children}</Hint>
    </SettingField>
  );
}

export function DefaultAddress({ url }: { url: string }) {
  return (
    <>
      默认：<span className="font-mono">{url}</span>
    </>
  );
}
