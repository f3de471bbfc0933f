import { useToastLiftPx } from "@renderer/components/pinned-bar";
import { Button } from "@renderer/components/ui";
import { useToastStore } from "@renderer/stores/toast-store";
import { clsx } from "clsx";
import { useEffect, useState } from "react";
import { review, useReviewStore } from "../store/review-store";
import { keepKeysAfterClick } from "./use-review-keyboard";

const SHOWN_MS = 3000;

/** The review's last action, above the list and the full screen alike. */
export function ReviewToast() {
  const action = useReviewStore(({ lastAction }) => lastAction);
  const [expired, setExpired] = useState<typeof action>(null);
  const isCornerTaken = useToastStore(({ toasts }) => toasts.length > 0);
  const liftPx = useToastLiftPx();

  useEffect(() => {
    const timer = setTimeout(() => setExpired(action), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [action]);

  return (
    <div
      aria-live="polite"
      style={{ marginBottom: liftPx }}
      className={clsx("pointer-events-auto fixed bottom-4 z-250", isCornerTaken ? "right-86" : "right-4")}
    >
      {action && action !== expired && (
        <p className="floating flex animate-rise-in items-center gap-4 px-4 py-2">
          {action.message}
          {action.undoable && (
            <Button variant="link" onMouseDown={keepKeysAfterClick} onClick={review().undo}>
              撤销
            </Button>
          )}
        </p>
      )}
    </div>
  );
}
