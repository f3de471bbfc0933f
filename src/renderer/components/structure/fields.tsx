import { TextArea, TextField } from "@renderer/components/ui";
import { structureCodeError } from "@shared/structure-names";
import { clsx } from "clsx";
import { type ComponentProps, useState } from "react";
import { sampleFilename } from "./rules";

interface FieldProps extends Omit<ComponentProps<typeof TextField>, "value" | "onChange" | "width"> {
  value: string;
  onChange: (text: string) => void;
}

/** Gives the text, which may stay empty. */
export function OptionalNumber({ onChange, placeholder = "px", ...props }: FieldProps) {
  return (
    <TextField
      type="number"
      min={1}
      placeholder={placeholder}
      onChange={(event) => onChange(event.target.value)}
      className="w-20 shrink-0 tabular-nums"
      {...props}
    />
  );
}

const REMARK_MAX_LENGTH = 100;

export function RemarkField({ value, onChange }: Pick<FieldProps, "value" | "onChange">) {
  return (
    <TextArea
      rows={2}
      maxLength={REMARK_MAX_LENGTH}
      aria-label="备注"
      placeholder="备注（选填，100 字以内）"
      value={value}
      onChange={(event) => onChange(event.target.value)}
      className="max-h-32 min-h-14.5 resize-y"
    />
  );
}

export function CodeInput({
  invalid,
  width = 96,
  placeholder = "代号",
  findFault = structureCodeError,
  ...props
}: FieldProps & { width?: number; findFault?: (code: string) => string | null }) {
  const isWrong = props.value.trim() !== "" && findFault(props.value) !== null;
  return (
    <UpperCaseField invalid={invalid || isWrong} placeholder={placeholder} style={{ width }} {...props} />
  );
}

export function UpperCaseField({ value, onChange, className, ...props }: FieldProps) {
  // Pinyin input methods repeat their letters when the text is changed before they have finished with it.
  const [composing, setComposing] = useState<string | null>(null);
  return (
    <TextField
      aria-label={props.placeholder}
      value={composing ?? value}
      onCompositionStart={() => setComposing(value)}
      onCompositionEnd={(event) => {
        setComposing(null);
        onChange(event.currentTarget.value.toUpperCase());
      }}
      onChange={({ target }) =>
        composing === null ? onChange(target.value.toUpperCase()) : setComposing(target.value)
      }
      className={clsx("shrink-0 font-mono placeholder:font-sans aria-invalid:text-danger", className)}
      {...props}
    />
  );
}

interface CodePreviewProps {
  parts: (string | undefined)[];
  /** For a last part that may be left out, as a group's code may. */
  dropEmptyTail?: boolean;
}

export function CodePreview({ parts, dropEmptyTail = false }: CodePreviewProps) {
  return (
    <p className="text-xs text-gray-500 wrap-anywhere">
      货号形如：<span className="font-mono text-gray-200">{sampleFilename(parts, dropEmptyTail)}</span>
    </p>
  );
}
