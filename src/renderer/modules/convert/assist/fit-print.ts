import { invoke } from "@renderer/lib/requests/invoke";
import { computeAutoAlignTransform, type PrintRegion } from "@shared/auto-align";
import type { BoardItem, PixelSize } from "@shared/types";
import { templateIdOf } from "../boards/operations";
import type { BoardActions } from "../boards/use-boards";
import type { Point } from "../card/geometry";

/** Finds the print around a point of the proxy and lays it upright over the frame. False if there is none. */
export async function fitPrint(id: string, point: Point, target: PixelSize, boards: BoardActions) {
  const marked = boards.find(id);
  if (!marked) return false;

  const { targetRect } = await invoke("convert:align-target", { target, templateId: templateIdOf(marked) });
  // The model adds up the points on one picture: those of an earlier try, or of another board with it.
  await invoke("segment:pick-reset");
  const { region } = await invoke("segment:region", {
    proxyPath: marked.proxyPath,
    points: [{ ...point, label: 1 }],
    targetRect,
  });
  if (!region) return false;

  // The board may have been flipped while the model was at work.
  const item = boards.find(id) ?? marked;
  const proxy = { width: item.proxyWidth, height: item.proxyHeight };
  boards.updateItem(id, computeAutoAlignTransform(asFlipped(region, item), proxy, target, targetRect));
  return true;
}

/** The region is found on the stored picture, which the board flips before it turns it. */
function asFlipped(region: PrintRegion, { flipX, flipY, proxyWidth, proxyHeight }: BoardItem): PrintRegion {
  return {
    ...region,
    cx: flipX ? proxyWidth - region.cx : region.cx,
    cy: flipY ? proxyHeight - region.cy : region.cy,
    angleDeg: flipX === flipY ? region.angleDeg : -region.angleDeg,
  };
}
