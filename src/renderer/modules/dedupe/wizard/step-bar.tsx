import { clsx } from "clsx";
import { Fragment } from "react";

interface StepBarProps {
  steps: { id: number; title: string }[];
  current: number;
  maxUnlocked: number;
  /** Also called for a locked step, so that the page can say why it cannot be entered. */
  onSelect: (id: number) => void;
}

const LOOKS = {
  active: { button: "font-semibold text-accent", circle: "border-accent bg-accent text-white" },
  completed: { button: "text-success", circle: "border-success/50 bg-success/12" },
  unlocked: { button: "text-gray-400 hover:text-gray-100", circle: "border-gray-600" },
  locked: { button: "text-gray-500", circle: "border-dashed border-gray-600" },
};

export function StepBar({ steps, current, maxUnlocked, onSelect }: StepBarProps) {
  function stateOf(id: number): keyof typeof LOOKS {
    if (id === current) return "active";
    if (id < current) return "completed";
    return id <= maxUnlocked ? "unlocked" : "locked";
  }

  return (
    <nav aria-label="去重步骤" className="flex h-10 shrink-0 items-center gap-3 border-b px-6">
      {steps.map(({ id, title }, index) => {
        const state = stateOf(id);
        return (
          <Fragment key={id}>
            {index > 0 && <span className="h-px w-8 bg-gray-700" />}
            <button
              type="button"
              aria-current={state === "active" ? "step" : undefined}
              title={state === "locked" ? "需先完成前面的步骤" : undefined}
              className={clsx("flex items-center gap-2 rounded", LOOKS[state].button)}
              onClick={() => onSelect(id)}
            >
              <span
                className={clsx(
                  "flex size-5 items-center justify-center rounded-full border text-2xs",
                  LOOKS[state].circle,
                )}
              >
                {state === "completed" ? "✓" : id}
              </span>
              {title}
            </button>
          </Fragment>
        );
      })}
    </nav>
  );
}
