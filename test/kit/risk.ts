/** For the unit tests of the infringement check, which go through its channels. */
import { registerInfringementIpc } from "@main/modules/infringement";
import { settingsService } from "@main/services/settings";
import type {
  InfringementParams,
  InfringementSummary,
  RiskEntry,
  RiskListQuery,
  RiskPackageImportSummary,
} from "@shared/types";
import { openTestDb } from "./db";
import { type ModerationCloud, startModerationCloud } from "./moderation-cloud";
import { request } from "./shell";
import { taskEnd } from "./tasks";
import { tempDir } from "./temp";

/** Opens the database and the channels, and answers the risk library's empty folder. */
export function useRiskLibrary(): string {
  openTestDb();
  registerInfringementIpc();
  return settingsService.update({ riskLibraryRoot: tempDir() }).riskLibraryRoot;
}

export async function useModerationCloud(): Promise<ModerationCloud> {
  const cloud = await startModerationCloud();
  cloud.connectThisProcess();
  settingsService.update({ infringementCloudConfig: cloud.config });
  return cloud;
}

/** A local check unless the options say otherwise. */
export async function check(paths: string[], options: Partial<InfringementParams> = {}) {
  const params = { paths, local: true, cloud: false, cloudServices: [], ...options };
  return resultOf<InfringementSummary>(await request("infringement:run", params));
}

export function addViolation(imagePath: string): Promise<RiskEntry> {
  return request("risk:create", { imagePath, category: "trademark", title: "" });
}

export async function importPackage(packagePath: string): Promise<RiskPackageImportSummary> {
  return resultOf(await request("risk:package-import", { packagePath }));
}

/** Oldest first. */
export async function riskEntries(filter: Partial<RiskListQuery> = {}): Promise<RiskEntry[]> {
  return (await request("risk:list", { limit: 100, offset: 0, ...filter })).items.reverse();
}

/** A failed task's message is thrown. */
async function resultOf<Result>({ taskId }: { taskId: string }): Promise<Result> {
  const { status, result, error } = await taskEnd(taskId);
  if (status !== "finished") throw new Error(error ?? status);
  return result as Result;
}
