import { ConfirmDialog } from "@renderer/components/ui";
import { useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import type { InfringementGroup } from "@shared/types";
import type { Verdict } from "./actions";

const TEXTS = {
  risk: {
    name: "确认有风险",
    effect: "全部标记为确认有风险，其中云端命中的会记进本地风险库（需已设置风险图库文件夹）。",
  },
  safe: {
    name: "确认安全",
    effect:
      "全部标记为确认安全（误报），其中命中风险库的会在风险库记为「确认安全」，用来看出哪些条目总是误报。",
  },
};

export interface PendingGroupReview {
  group: InfringementGroup;
  review: Verdict;
}

type GroupConfirmationProps = PendingGroupReview & Record<"onConfirm" | "onCancel" | "onEscape", () => void>;

export function GroupConfirmation({ group, review, onEscape, ...answers }: GroupConfirmationProps) {
  const { name, effect } = TEXTS[review];
  return (
    <ConfirmDialog open title={`整组${name}`} confirmText={name} danger={review === "risk"} {...answers}>
      <EscapeKey onPress={onEscape} />
      {`将对「${group.title}」组内 ${group.shas.length} 张图${effect}之后可以整组撤销。`}
    </ConfirmDialog>
  );
}

/** Only the topmost layer has the keyboard, so the key is taken inside the dialog. */
function EscapeKey({ onPress }: { onPress: () => void }) {
  useShortcuts({ Escape: onPress });
  return null;
}
