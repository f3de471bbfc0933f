/*
 * Asks what the app will mainly be used for, and offers a card for each intent without requiring a
 * choice. The parent owns the choice: a click only reports the next value through `onChange`, and
 * a card looks pressed once that value comes back as `value`.
 */
import { IconArchive, IconCleanup, type IconComponent, IconEdit } from "@renderer/components/icons";
import type { OnboardingIntent } from "@shared/ipc";

/**
 * The cards appear in this order. Each `intent` is also the React key, so it may occur only once.
 */
const INTENTS: { intent: OnboardingIntent; Icon: IconComponent; title: string; description: string }[] = [
  {
    intent: "cleanup",
    Icon: IconCleanup,
    title: "批量清理素材",
    description: "主要用来找重复图、做侵权自检",
  },
  { intent: "edit", Icon: IconEdit, title: "加工图片", description: "抠图、放大、压缩、改尺寸" },
  { intent: "archive", Icon: IconArchive, title: "建图库归档", description: "按店铺品类整理、编货号" },
];

interface IntentChoiceProps {
  value?: OnboardingIntent;
  /**
   * Receives undefined when the pressed card is clicked again. With "edit" chosen, a click on that
   * card gives undefined and a click on the archive card gives "archive".
   */
  onChange: (intent?: OnboardingIntent) => void;
}

/** Toggle buttons rather than radios, because the choice can be taken back. */
export function IntentChoice({ value, onChange }: IntentChoiceProps) {
  // The accent colours depend on `aria-pressed` itself, so what is seen and what a screen reader
  // announces cannot differ.
  return (
    <section>
      <h2 className="font-semibold">你主要想用它做什么？</h2>
      <p className="text-xs text-gray-400">
        选一个就好，工作台会把相关功能排在最前面；不选也可以，所有功能随时能用。
      </p>
      <div className="mt-3 grid grid-cols-3 gap-3">
        {INTENTS.map(({ intent, Icon, title, description }) => (
          <button
            key={intent}
            type="button"
            aria-pressed={intent === value}
            className="group flex items-center gap-3 rounded-lg border border-gray-700/80 p-3 text-left transition-colors hover:border-gray-600 aria-pressed:border-accent aria-pressed:bg-accent-soft"
            onClick={() => onChange(intent === value ? undefined : intent)}
          >
            <span className="flex size-10 shrink-0 items-center justify-center rounded-lg bg-accent-soft text-accent transition-colors group-aria-pressed:bg-accent group-aria-pressed:text-gray-950">
              <Icon className="size-5" />
            </span>
            <span className="flex flex-col">
              <span className="font-medium">{title}</span>
              <span className="text-xs text-gray-400">{description}</span>
            </span>
          </button>
        ))}
      </div>
    </section>
  );
}
