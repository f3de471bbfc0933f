import { ConfirmDialog } from "@renderer/components/ui";
import { useState } from "react";
import { countReviewed } from "../store/decisions";
import { review } from "../store/review-store";

interface Question {
  groupCount: number;
  proceed: () => unknown;
  refuse?: () => void;
}

export type DecisionsGuard = ReturnType<typeof useDecisionsGuard>;

/** Whatever would end a review goes through `ask`, which puts it off while there are decisions to lose. */
export function useDecisionsGuard() {
  const [question, setQuestion] = useState<Question | null>(null);

  function ask(proceed: () => unknown, refuse?: () => void): void {
    const { groups, decisions } = review();
    const groupCount = countReviewed(groups, decisions);
    if (groupCount === 0) proceed();
    else setQuestion({ groupCount, proceed, refuse });
  }

  function answer(isAccepted: boolean): void {
    setQuestion(null);
    if (isAccepted) question?.proceed();
    else question?.refuse?.();
  }

  return { question, ask, answer };
}

export function LostDecisionsQuestion({ guard: { question, answer } }: { guard: DecisionsGuard }) {
  return (
    <ConfirmDialog
      danger
      open={question !== null}
      title="要放弃这次审核吗？"
      confirmText="放弃并继续"
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
    >
      {`你已经决定了 ${question?.groupCount} 组，继续后这些保留和排除都要重新选。`}
    </ConfirmDialog>
  );
}
