// A person's verdict on checked designs. It outranks every conclusion and teaches the risk library.

import { forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import { dbService } from "@main/services/db";
import { AppError } from "@shared/errors";
import { primaryFinding } from "@shared/infringement-groups";
import { limitConcurrency } from "@shared/limit-concurrency";
import type {
  InfringementGroupReviewRequest,
  InfringementGroupUndoRequest,
  InfringementResultItem,
  InfringementReviewEvent,
  InfringementReviewRequest,
  InfringementReviewResult,
} from "@shared/types";
import { isOverruled } from "../detection/as-of-now";
import { embedEntry } from "../library/risk-images";
import * as riskStore from "../risk-store";
import { prepareDeposit } from "./deposit";
import { applyRisk, applySafe, reverseEffects, withdrawEntries } from "./effects";
import type { ReviewEffects, ReviewEventDetail } from "./review-event-repo";

interface Verdict extends Pick<InfringementReviewEvent, "source" | "groupKey"> {
  /**
   * Never "unreviewed", which goes to `undoEach` instead. `judge` relies on this when it treats
   * whatever is not "risk" as safe.
   */
  review: InfringementGroupReviewRequest["review"];
  addToLibrary: boolean;
}

/**
 * Stands before the key in the hash column of a group's own event. `eventsReaching` and `undo`
 * tell by it that no design belongs to the event.
 */
const GROUP_PREFIX = "group:";

/** A key pressed twice sends two requests, and the second must see what the first has stored. */
const inTurn = limitConcurrency(1);

export function reviewImages(request: InfringementReviewRequest): Promise<InfringementReviewResult> {
  const { review, addToLibrary = true } = request;
  const hashes = [request.sha256].flat();
  const source = request.source ?? (hashes.length > 1 ? "batch" : "single");
  return inTurn(() =>
    review === "unreviewed"
      ? undoEach(hashes)
      : judgeEach(hashes, { review, source, groupKey: null, addToLibrary }),
  );
}

export function reviewGroup(request: InfringementGroupReviewRequest): Promise<InfringementReviewResult> {
  const { groupKey, sha256: hashes, review, addToLibrary = true } = request;
  return inTurn(async () => {
    // Refused before anything is written: a group event without images would never be undone, as
    // `eventsReaching` needs at least one image reached.
    if (hashes.length === 0) throw new AppError("E_NO_SELECTED", "组内没有可复核的图片");
    // Written ahead of the images' events, so that its id is lower and it follows them in a list
    // sorted newest first.
    const groupEventId = riskStore.writeReviewEvent({
      sha256: `${GROUP_PREFIX}${groupKey}`,
      oldReview: "unreviewed",
      newReview: review,
      source: "group",
      groupKey,
      finding: null,
    });
    const result = await judgeEach(hashes, { review, source: "group", groupKey, addToLibrary });
    return { ...result, events: result.events + 1, groupEventId };
  });
}

export function undoLatestEvent(sha256: string): Promise<boolean> {
  return inTurn(async () => (await undoEach([sha256])).events > 0);
}

/** A group's key recurs in every check, so the reviews of other images under the same key stay. */
export function undoGroupReview({
  groupKey,
  sha256,
}: InfringementGroupUndoRequest): Promise<{ undone: number }> {
  return inTurn(async () => {
    const ids = eventsReaching(new Set(sha256), riskStore.getGroupEvents(groupKey));
    await forEachInSlices(ids, (id) => undo(riskStore.getReviewEvent(id)));
    return { undone: ids.length };
  });
}

/** Asks for a review again where `isOverruled`. The earlier verdict keeps its event and its effects. */
export function reopenIfOverruled(
  checked: Pick<InfringementResultItem, "sha256" | "findings">,
  before: Pick<InfringementResultItem, "findings"> | null,
): void {
  const { sha256 } = checked;
  if (!isOverruled({ ...checked, review: riskStore.getReview(sha256) }, before)) return;
  const finding = primaryFinding(checked);
  dbService.transaction(() => {
    // The old review is fixed, so `isOverruled` may hold only for a design judged safe.
    const change = { sha256, oldReview: "safe", newReview: "unreviewed", finding } as const;
    riskStore.writeReviewEvent({ ...change, source: "recheck", groupKey: null });
    riskStore.setReview(sha256, "unreviewed");
  });
}

/** `events` come newest first, so a group's own follows those of its images. It goes with the last of them. */
function eventsReaching(
  hashes: Set<string>,
  events: Pick<InfringementReviewEvent, "id" | "sha256">[],
): number[] {
  // Say group event 1 has images 2 and 3. Asked for 3 alone, this answers [3], and event 1 stays
  // because 2 was spared. Asked for 2 later, when 3 is no longer in force, it answers [2, 1].
  const ids: number[] = [];
  let [reached, spared] = [0, 0];
  for (const { id, sha256 } of events) {
    if (sha256.startsWith(GROUP_PREFIX)) {
      if (reached > 0 && spared === 0) ids.push(id);
      // What follows is older and belongs to an earlier review under the same key.
      [reached, spared] = [0, 0];
    } else if (hashes.has(sha256)) {
      ids.push(id);
      reached++;
    } else {
      spared++;
    }
  }
  return ids;
}

/**
 * Takes no turn of its own, since its callers hold the only one and would wait for themselves.
 * Each design has its own transaction, so an unknown hash ends the loop but leaves the earlier
 * verdicts stored.
 */
async function judgeEach(hashes: string[], verdict: Verdict): Promise<InfringementReviewResult> {
  const result = emptyResult();
  const slice = new TimeSlice();
  for (const sha256 of hashes) {
    await slice.yieldIfSpent();
    const checked = riskStore.getCurrentResult(sha256);
    if (!checked) throw new AppError("E_DB_NOT_FOUND", `检测记录不存在：${sha256.slice(0, 12)}`);
    // Judging again would raise the same counters twice. A hash listed twice is also caught here,
    // as the result is read afresh.
    if (checked.review === verdict.review) continue;
    const { entryIds = [], negativeIds = [] } = await judge(checked, verdict);
    result.events++;
    result.addedEntries += entryIds.length;
    result.negativeSamples += negativeIds.length;
  }
  return result;
}

async function judge(checked: InfringementResultItem, verdict: Verdict): Promise<Partial<ReviewEffects>> {
  const { sha256 } = checked;
  const { review, source, groupKey, addToLibrary } = verdict;
  const deposit = review === "risk" && addToLibrary ? await prepareDeposit(checked) : null;

  const effects = dbService.transaction(() => {
    // Ahead of the new effects, so that a design going from risk to safe loses the entry it
    // brought. The event keeps the entries whole for `undo`.
    const withdrawn = withdrawEntries(riskStore.entriesAddedFor(sha256));
    const applied = review === "risk" ? applyRisk(checked, deposit) : applySafe(checked);
    const change = { sha256, oldReview: checked.review, newReview: review, finding: primaryFinding(checked) };
    riskStore.writeReviewEvent({ ...change, source, groupKey, ...applied, withdrawn });
    riskStore.setReview(sha256, review);
    return applied;
  });

  // One verdict adds at most one entry. Its embedding is awaited, so it has to come after the
  // transaction, which runs without a pause.
  const [id] = effects.entryIds ?? [];
  if (id !== undefined && deposit?.entry)
    await embedEntry(id, deposit.entry.imagePath, `[review] 沉淀条目 ${id} 向量待补`);
  return effects;
}

/**
 * One step back for each hash, not the whole history. A design with no verdict in force is passed
 * over and not counted.
 */
async function undoEach(hashes: string[]): Promise<InfringementReviewResult> {
  const result = emptyResult();
  await forEachInSlices(hashes, (sha256) => {
    const event = riskStore.getLatestEventInForce(sha256);
    // Undoing that one would bring back the verdict that it put in doubt.
    if (event?.source !== "recheck" && undo(event)) result.events++;
  });
  return result;
}

function undo(event: ReviewEventDetail | null): boolean {
  if (!event) return false;
  const { id, sha256 } = event;
  dbService.transaction(() => {
    reverseEffects(event);
    // Must precede the search for the latest event, which would otherwise find this one.
    riskStore.markReviewEventUndone(id);
    if (sha256.startsWith(GROUP_PREFIX)) return;

    // Not simply the event's old state: undoing a group takes events out from under newer verdicts.
    const latest = riskStore.getLatestEventInForce(sha256);
    // A newer verdict still decides the review, so only this event's own effects are reversed.
    if (latest && latest.id > id) return;
    // Say a risk verdict added entry 7 and a safe one withdrew it. Undoing the safe one leaves the
    // risk verdict as latest, with 7 among its entries, so 7 returns. Had the risk verdict been
    // undone before, 7 would stay out.
    for (const entry of event.withdrawn)
      if (latest?.entryIds.includes(entry.id)) riskStore.restoreEntry(entry);
    riskStore.setReview(sha256, latest?.newReview ?? riskStore.getReviewBeforeEvents(sha256));
  });
  return true;
}

/**
 * A new object for each call, because the callers count in it.
 */
function emptyResult(): InfringementReviewResult {
  return { events: 0, groupEventId: null, addedEntries: 0, negativeSamples: 0 };
}
