import { utimesSync } from "node:fs";
import { join } from "node:path";
import { listFiles } from "@kit/tree";
import { dedupeService, type PipelineResult } from "@main/modules/dedupe";
import { beginStageSession, TEMP_ARTIFACT_MAX_IDLE_MS } from "@main/services/staging";
import { shell } from "@shell/index";
import { expect, it } from "vitest";
import { keepReview, reopenReviews, stampOpenReviews } from "./open-reviews";

it("opens a partner's review again, unless it was closed or this machine was down for too long", async () => {
  const workFolder = join(shell.info.userDataDir, "partner-work");
  const scannedAt = "2026-01-02T03:04:05.678Z";
  const review = { v2: { scannedAt }, legacy: { scannedAt } } as PipelineResult;
  dedupeService.holdResult(review, await beginStageSession());
  await keepReview(scannedAt);
  const restart = async () => {
    dedupeService.clearResult(scannedAt);
    await reopenReviews();
    return dedupeService.findHeld(scannedAt)?.v2;
  };

  expect(await restart()).toEqual(review.v2);

  const [file] = listFiles(workFolder);
  const stoppedAt = new Date(Date.now() - TEMP_ARTIFACT_MAX_IDLE_MS - 60_000);
  utimesSync(join(workFolder, file!), stoppedAt, stoppedAt);
  stampOpenReviews();
  expect(await restart()).toEqual(review.v2);
  utimesSync(join(workFolder, file!), stoppedAt, stoppedAt);
  expect([await restart(), listFiles(workFolder)]).toEqual([undefined, []]);

  dedupeService.holdResult(review, await beginStageSession());
  await keepReview(scannedAt);
  dedupeService.clearResult(scannedAt);
  stampOpenReviews();
  expect(listFiles(workFolder)).toEqual([]);
});
