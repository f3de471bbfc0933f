import { Button, formCardCls, TextField } from "@renderer/components/ui";
import { useFocusOnClose } from "@renderer/lib/hooks/use-focus-on-close";
import { submitOnEnter } from "@renderer/lib/keyboard/submit-on-enter";
import type { ReactNode } from "react";
import { CoverPicker } from "./cover-picker";
import { CodeInput, CodePreview, RemarkField } from "./fields";
import type { CreateForm } from "./use-create-form";

interface CreatePanelFrameProps {
  form: CreateForm;
  subtitle?: string;
  footnote?: string;
  onCreate: () => void;
  onCancel: () => void;
  /** The rows of the card. */
  children: ReactNode;
}

export function CreatePanelFrame({
  form,
  subtitle,
  footnote,
  onCreate,
  onCancel,
  children,
}: CreatePanelFrameProps) {
  // The button loses the focus while it is disabled, and after a refusal the panel is still there.
  const createButton = useFocusOnClose<HTMLButtonElement>(form.creating);
  return (
    <section
      aria-label={`新建${form.noun}`}
      className="mx-auto flex w-full max-w-130 flex-col gap-4 text-left"
      onKeyDown={submitOnEnter(onCreate)}
    >
      <header>
        <h2 className="text-base font-semibold">新建{form.noun}</h2>
        {subtitle && <p className="text-xs text-gray-500 wrap-anywhere">{subtitle}</p>}
      </header>
      <div className={formCardCls}>{children}</div>
      <RemarkField value={form.remark} onChange={form.setRemark} />
      <div className="flex justify-end gap-2">
        <Button className="min-w-16" onClick={() => onCancel()}>
          取消
        </Button>
        <Button
          ref={createButton}
          variant="primary"
          className="min-w-22"
          disabled={form.creating}
          onClick={onCreate}
        >
          {form.creating ? "创建中…" : `创建${form.noun}`}
        </Button>
      </div>
      {footnote && <p className="text-xs break-keep text-gray-500 wrap-anywhere">{footnote}</p>}
    </section>
  );
}

interface CoverNameAndCodeProps {
  form: CreateForm;
  codeHint: string;
  codeParts: (string | undefined)[];
}

export function CoverNameAndCode({ form, codeHint, codeParts }: CoverNameAndCodeProps) {
  return (
    <div className="flex gap-4">
      <CoverPicker
        path={form.cover}
        busy={form.creating}
        size={64}
        pickTitle="点击选择封面图"
        onPick={form.pickCover}
        onClear={form.clearCover}
      />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <NameField form={form} />
        <div className="flex items-start gap-2">
          <CodeInput value={form.code} onChange={form.setCode} invalid={!!form.codeError} />
          <p className="self-center text-2xs break-keep text-gray-500 wrap-anywhere">{codeHint}</p>
        </div>
        <CodePreview parts={codeParts} />
        <CodeErrorLine form={form} />
      </div>
    </div>
  );
}

export function NameField({ form }: { form: CreateForm }) {
  return (
    <TextField
      aria-label={`${form.noun}名称`}
      placeholder={`${form.noun}名称（必填）`}
      value={form.name}
      onChange={(event) => form.setName(event.target.value)}
    />
  );
}

export function CodeErrorLine({ form }: { form: CreateForm }) {
  return form.codeError && <p className="text-xs text-danger">{form.codeError}</p>;
}
