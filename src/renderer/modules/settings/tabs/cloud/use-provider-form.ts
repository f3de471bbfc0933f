import { toastError } from "@renderer/stores/toast-store";
import { EMPTY_CONFIG } from "@shared/constants";
import type { CloudProviderConfig, CloudProviderConfigs } from "@shared/types";
import { useDraft } from "../../use-draft";

export type ProviderForm<Cloud extends string> = ReturnType<typeof useProviderForm<Cloud>>;

/**
 * The choice between this machine (null) and a cloud provider, with each provider's credentials. It holds
 * only what was changed and lays that over what is stored, so a write elsewhere on the page loses no typed key.
 */
export function useProviderForm<Cloud extends string>(
  scene: "embedding" | "superres",
  storedCloud: Cloud | null,
  storedConfigs: CloudProviderConfigs<Cloud>,
  recommended: Cloud,
) {
  const [chosen, setChosen] = useDraft<Cloud | null | undefined>(scene, "provider", undefined);
  const [typed, setTyped] = useDraft<CloudProviderConfigs<Cloud>>(scene, "credentials", {});
  const cloud = chosen === undefined ? storedCloud : chosen;
  const configs = { ...storedConfigs, ...typed };
  const config: CloudProviderConfig = { ...EMPTY_CONFIG, ...(cloud && configs[cloud]) };

  return {
    cloud,
    config,
    /** What a save writes: every provider's entry, not only the one that is shown. */
    configs: cloud ? { ...configs, [cloud]: config } : configs,
    isUnsaved: cloud !== storedCloud || Object.keys(typed).length > 0,
    handleProviderChange: (provider: Cloud | null) => setChosen(provider),
    selectCloudMode() {
      const withKey = (Object.keys(configs) as Cloud[]).find((provider) => configs[provider]?.apiKey);
      setChosen(cloud ?? storedCloud ?? withKey ?? recommended);
    },
    /** The properties of the input for one field. */
    field: (name: keyof CloudProviderConfig) => ({
      value: config[name],
      onChange: (text: string) => cloud && setTyped({ ...typed, [cloud]: { ...config, [name]: text } }),
    }),
    /** Whether to save. A provider without a key can do nothing, so it does not replace what works now. */
    checkKey(): boolean {
      if (cloud === storedCloud || !cloud || config.apiKey.trim()) return true;
      toastError("还没有填写密钥，设置没有保存");
      return false;
    },
    /** After a save. What was typed while it was under way is not stored yet, and stays. */
    forgetSaved() {
      setChosen((now) => (now === chosen ? undefined : now));
      setTyped((now) => (now === typed ? {} : now));
    },
  };
}
