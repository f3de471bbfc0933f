import { forEachInSlices } from "@main/lib/time-slice";
import { hashService } from "@main/services/hash";
import { settingsService } from "@main/services/settings";
import { runWorkerPool } from "@main/services/task";
import type { InfringementCostPreview, InfringementCostPreviewParams } from "@shared/types";
import { hasAccessKey } from "../green";
import * as riskStore from "../risk-store";
import { versionOf } from "./design-file";
import type { CachedInfringementResult } from "./rules";
import { hasHighLocal, missingServices } from "./rules";

const READERS = 3;
const MAX_REMEMBERED_DIGESTS = 50_000;

/** The page asks again after every switch. A check itself never trusts these: it reads each file. */
const digests = new Map<string, Promise<string>>();

/** The billed calls that a check would make at most, by the same rules of saving. */
export async function previewCost(params: InfringementCostPreviewParams): Promise<InfringementCostPreview> {
  const config = settingsService.getAll().infringementCloudConfig;
  const { services } = config;
  const usesCloud = params.cloud && hasAccessKey(config);
  const hashes = await runWorkerPool<string, string | null>(READERS, params.paths, digestOf, () => null);
  const contents = new Set(hashes.filter((hash) => hash !== null));

  const cost = { cacheHits: 0, cloudNew: 0, cloudSupplement: 0, estCalls: 0 };
  await forEachInSlices(contents, (sha256) => {
    const stored = riskStore.getCachedResult(sha256);
    if (usesCloud && (!stored || params.forceCloud)) {
      cost.cloudNew++;
      cost.estCalls += services.length;
    } else if (stored) {
      const calls = usesCloud ? callsToComplete(stored, services) : 0;
      cost[calls > 0 ? "cloudSupplement" : "cacheHits"]++;
      cost.estCalls += calls;
    }
  });
  return { total: params.paths.length, uniqueContents: contents.size, ...cost, services };
}

function callsToComplete({ findings, cloudRaw }: CachedInfringementResult, services: string[]): number {
  return hasHighLocal(findings) ? 0 : missingServices(services, cloudRaw).length;
}

async function digestOf(path: string): Promise<string> {
  const key = `${await versionOf(path)}:${path}`;
  const known = digests.get(key);
  if (known) return known;

  if (digests.size >= MAX_REMEMBERED_DIGESTS) digests.clear();
  const digest = hashService.sha256(path);
  digests.set(key, digest);
  digest.catch(() => digests.delete(key));
  return digest;
}
