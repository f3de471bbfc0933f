/*
 * Reviews a gallery conflict: the new image on the left with its highest similarity and the
 * decision buttons, its gallery hits on the right. Keys and buttons share `decide`, which stores
 * the decision for the new image and moves on to the next group. The decision shown is read back
 * from the store, so a change made elsewhere, such as an undo, appears here too.
 */
import { Badge, Button } from "@renderer/components/ui";
import { UNDO_KEYS } from "@renderer/lib/keyboard/key-names";
import { unlessHeld, useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { formatSimilarity } from "@shared/dedupe";
import type { DuplicateItem, ItemDecision } from "@shared/types";
import { clsx } from "clsx";
import { ReviewPicture } from "../review/pictures";
import { unlessOnButton } from "../review/use-review-keyboard";
import { countHits, describeSize, simColor, sortedHits } from "../rules";
import { review, useReviewStore } from "../store/review-store";
import { GalleryHitsGrid } from "./gallery-hits-grid";
import { GroupHeader, type GroupViewProps } from "./group-header";

const KEYS = "Enter 保留 · E 排除 · ←/→ 切组 · Esc 返回";

export function GalleryFullscreen(props: GroupViewProps & { newImage: DuplicateItem }) {
  const { group, newImage, position, goPrev, advance } = props;
  // Undefined as long as nothing has been decided for this image; the group may have no entry at
  // all.
  const decision = useReviewStore((state) => state.decisions[group.id]?.[newImage.id]);
  const hits = sortedHits(group);
  // Takes the first of the sorted hits. With no hits it falls back to the group's own maximum, and
  // to 0 if that is absent too.
  const highest = hits[0]?.similarity ?? group.maxSimilarity ?? 0;

  // Also moves on when an earlier decision is changed through the link. The arrow keys bypass this
  // function and change groups without deciding anything.
  function decide(chosen: ItemDecision): void {
    review().setItemDecision(group.id, newImage.id, chosen);
    advance();
  }
  useShortcuts({
    // Whoever presses it once more than there are designs must not bring a discarded one back.
    Enter: unlessOnButton(() => (decision === "EXCLUDE" ? advance() : decide("KEEP"))),
    e: unlessHeld(() => decide("EXCLUDE")),
    ArrowLeft: goPrev,
    ArrowRight: advance,
  });

  return (
    <>
      <GroupHeader group={group} position={position} keys={`${KEYS} · ${UNDO_KEYS} 撤销`} />
      <div className="flex min-h-0 flex-1">
        <section aria-label="新图" className="flex w-[42%] shrink-0 flex-col items-center gap-1 border-r p-6">
          <NewImagePanel item={newImage} />
          <p className="text-xs text-gray-400">
            最高相似度
            <span className={clsx("ml-2 text-base font-semibold", simColor(highest))}>
              {formatSimilarity(highest)}
            </span>
          </p>
          <div className="mt-2 flex h-10 shrink-0 items-center gap-2">
            <DecisionArea decision={decision} onDecide={decide} />
          </div>
        </section>
        <GalleryHitsGrid hits={hits} count={countHits(group)} />
      </div>
    </>
  );
}

/**
 * The child selectors stretch the `img` inside `ReviewPicture` over the space left by the text,
 * and `object-contain` shows it whole instead of cropping it. Without `min-h-0` a tall image could
 * push the name and the buttons out of the column.
 */
function NewImagePanel({ item }: { item: DuplicateItem }) {
  return (
    <>
      <ReviewPicture
        item={item}
        className="mb-2 min-h-0 w-full flex-1 rounded-lg [&_img]:size-full [&_img]:object-contain"
      />
      <p title={item.filename} className="max-w-full shrink-0 truncate font-medium">
        {item.filename}
      </p>
      <p className="text-xs text-gray-500">{describeSize(item)}</p>
    </>
  );
}

/**
 * Once decided, the image shows a badge and a single link to the opposite choice: "KEEP" offers
 * excluding, "EXCLUDE" offers keeping. Any other value, or none, brings up both buttons.
 */
function DecisionArea({
  decision,
  onDecide,
}: {
  decision?: ItemDecision;
  onDecide: (chosen: ItemDecision) => void;
}) {
  if (decision === "KEEP" || decision === "EXCLUDE") {
    const isKept = decision === "KEEP";
    return (
      <>
        <Badge tone={isKept ? "success" : "danger"} className="h-8 px-4 text-sm">
          {isKept ? "✓ 已保留" : "✕ 已排除"}
        </Badge>
        <Button variant="link" onClick={() => onDecide(isKept ? "EXCLUDE" : "KEEP")}>
          {isKept ? "改为排除" : "改为保留"}
        </Button>
      </>
    );
  }
  return (
    <>
      <Button size="lg" variant="primary" onClick={() => onDecide("KEEP")}>
        保留 (Enter)
      </Button>
      <Button size="lg" variant="danger" onClick={() => onDecide("EXCLUDE")}>
        排除 (E)
      </Button>
    </>
  );
}
