/*
 * Draws a list row that sets one new picture against the gallery pictures it resembles. The
 * decision is read from the store and written back to it, and it turns the two buttons into a
 * badge and tints the row. The strip of hits beside it holds back its pictures until they can be
 * seen, which keeps a long list light.
 */
import { Badge, Button } from "@renderer/components/ui";
import { useNearView } from "@renderer/lib/hooks/use-near-view";
import { formatSimilarity } from "@shared/dedupe";
import type { DuplicateGroup, ItemDecision } from "@shared/types";
import { countHits, sortedHits } from "../rules";
import { review, useReviewStore } from "../store/review-store";
import { GroupBox, type GroupRowProps, tabIndexIn } from "./group-box";
import { HitPicture, HitPlace, ReviewPicture } from "./pictures";

export function GalleryCompareRow(props: GroupRowProps) {
  const { group } = props;
  // Only the first member is shown and decided here.
  const [item] = group.items;
  // The hook has to run before the return below, so the selector itself copes with a group that
  // has no items. It picks out one decision, so decisions on other groups do not redraw this row.
  const decision = useReviewStore((state) => item && state.decisions[group.id]?.[item.id]);
  if (!item) return null;
  // Is "success", "danger" or false. False means undecided, and that is what makes the two buttons
  // appear in place of the badge.
  const tint = decision === "KEEP" ? "success" : decision === "EXCLUDE" && "danger";
  const decide = (chosen: ItemDecision) => review().setItemDecision(group.id, item.id, chosen);

  return (
    <GroupBox {...props} tint={tint} className="flex gap-4">
      <div data-inert className="flex w-26 shrink-0 cursor-auto flex-col items-center gap-1">
        <ReviewPicture item={item} className="size-24 rounded" />
        <p title={item.filename} className="max-w-full truncate text-xs">
          {item.filename}
        </p>
        <div className="flex h-7 items-center gap-1">
          {tint ? (
            <Badge tone={tint}>{decision === "KEEP" ? "已保留" : "已排除"}</Badge>
          ) : (
            <>
              <Button
                size="sm"
                tabIndex={tabIndexIn(props)}
                className="text-success"
                onClick={() => decide("KEEP")}
              >
                保留
              </Button>
              <Button
                size="sm"
                tabIndex={tabIndexIn(props)}
                className="text-danger"
                onClick={() => decide("EXCLUDE")}
              >
                排除
              </Button>
            </>
          )}
        </div>
      </div>
      <HitStrip group={group} />
    </GroupBox>
  );
}

/** A review may have a thousand of them, so it is drawn only where it can be seen. */
function HitStrip({ group }: { group: DuplicateGroup }) {
  const { ref, isNear } = useNearView();
  // In full screen the list lies underneath, so even the rows near the view drop their hit
  // pictures.
  const isCovered = useReviewStore(({ reviewMode }) => reviewMode === "fullscreen");
  const hits = sortedHits(group);
  // May exceed the hits listed. With 50 found and 20 listed, the heading gives 50 and adds that
  // the 20 most similar are shown.
  const count = countHits(group);

  // The ref sits on the outer element, which is drawn in any case. On the figures it would have
  // nothing to observe until they were already there.
  return (
    <div ref={ref} className="flex min-w-0 flex-1 flex-col gap-1 border-l pl-4">
      <h3 className="text-xs text-gray-400">
        {`图库相似（${count}）`}
        {count > hits.length && `列出最像的 ${hits.length} 张`}
      </h3>
      {count === 0 && <p className="text-xs text-gray-500">无命中</p>}
      <div className="flex gap-2 overflow-x-auto">
        {isNear &&
          !isCovered &&
          hits.map((hit) => (
            <figure key={hit.imageId} className="w-20 shrink-0 text-center text-2xs">
              <HitPicture hit={hit} className="mb-1 w-20" />
              <span className="font-medium text-accent">{formatSimilarity(hit.similarity)}</span>
              <HitPlace hit={hit} />
            </figure>
          ))}
      </div>
    </div>
  );
}
