/*
 * Draws a folding guide to getting a key from one cloud provider. The text is looked up in
 * `CLOUD_GUIDES` by scene and provider; the button tells the number of steps, and opening it shows
 * them, followed by whichever of link, referral and note the entry has. Links are handed to
 * `openInBrowser` by a button instead of being followed as anchors.
 */
import { Button } from "@renderer/components/ui";
import { openInBrowser } from "@renderer/lib/navigation/external-links";
import { KeyRound } from "lucide-react";
import { useState } from "react";
import { Hint } from "../../layout";
import { CLOUD_GUIDES, type GuideLink } from "./guides";

export const STEPS_CLASS = "list-decimal space-y-1 pl-5 text-xs text-gray-400";

export function CloudGuide({ scene, provider }: { scene: "embedding" | "superres"; provider: string }) {
  const [isOpen, setOpen] = useState(false);
  const guide = CLOUD_GUIDES[`${scene}:${provider}`];
  // Some pairs have no entry, such as "superres:tencent", and then nothing is drawn. This return
  // has to stay below `useState`, since hooks must run on every render.
  if (!guide) return null;
  const { title, steps, link, referral, note } = guide;

  return (
    <div className="rounded-lg border">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex h-9 w-full items-center justify-between rounded-lg px-3 text-xs text-gray-400 hover:text-gray-100"
        onClick={() => setOpen(!isOpen)}
      >
        <span className="flex items-center gap-1.5">
          <KeyRound className="size-3.5" />
          {`没有密钥？照着这里一步一步开通（${steps.length} 步）`}
        </span>
        <span>{isOpen ? "收起 ▴" : "展开 ▾"}</span>
      </button>
      {isOpen && (
        <div className="flex flex-col items-start gap-2 border-t p-4 text-xs">
          <h3 className="font-semibold">{title}</h3>
          <ol className={STEPS_CLASS}>
            {steps.map((step) => (
              <li key={step}>{step}</li>
            ))}
          </ol>
          {link && <OutsideLink {...link} />}
          {referral && <OutsideLink {...referral} />}
          {note && <Hint warning>{note}</Hint>}
        </div>
      )}
    </div>
  );
}

export function OutsideLink(props: GuideLink & { className?: string }) {
  const { label, url, className } = props;
  return (
    <Button variant="link" className={className} onClick={() => openInBrowser(url, "打开链接失败")}>
      {`${label} ↗`}
    </Button>
  );
}
