import { Check, Copy } from "lucide-react";
import { type ComponentProps, type MouseEvent, useEffect, useState } from "react";
import { IconButton } from "./button";

const CONFIRMATION_MS = 1500;

interface CopyButtonProps extends Omit<ComponentProps<typeof IconButton>, "icon" | "onClick"> {
  text: string;
  /** Shown instead of the tick, where there is room for a word. */
  confirmation?: string;
}

/** Shows a tick once the clipboard has the text. Its click does not reach the card that it lies on. */
export function CopyButton({ text, confirmation, size = "xs", ...props }: CopyButtonProps) {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), CONFIRMATION_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);

  function copy(event: MouseEvent): void {
    event.stopPropagation();
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => setCopied(false),
    );
  }

  if (isCopied && confirmation) return <span className="shrink-0 text-xs text-success">{confirmation}</span>;
  return <IconButton icon={isCopied ? Check : Copy} size={size} onClick={copy} {...props} />;
}
