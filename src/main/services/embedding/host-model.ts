/*
 * Stops a search by image when the connected host's vectors come from another model than this
 * machine's. What the host reported about its vectors is compared with the loaded model's space,
 * and a mismatch throws a message that says what to change. Without a connection, or with a host
 * that reports no space, the check passes and the own model is not looked at.
 */
import { connectionState } from "@main/services/connection-state";
import { CLOUD_ENDPOINTS, EMBEDDING_MODELS, embeddingSpecVersion } from "@shared/constants";
import { AppError } from "@shared/errors";
import type { EmbeddingCloudProvider } from "@shared/types";
import { vendorAt } from "./cloud/vendors";
import { embeddingService } from "./service";
import type { VectorSpace } from "./spec-version";

/** A partner compares what its own model makes with the host's vectors. An older host does not say what made them. */
export async function assertModelFitsHost(): Promise<void> {
  const hosts = connectionState.current?.serverInfo?.vectorSpace;
  const refusal = hosts && refusalFor(hosts, await embeddingService.loadedSpace());
  if (refusal) throw new AppError("E_EMBED_UNAVAILABLE", refusal);
}

function refusalFor(hosts: VectorSpace, own: VectorSpace | null): string | null {
  if (!hosts.specVersion)
    return "主机的图库需要重新识别后才能以图搜图：在「图片去重」里做一次「图库去重」就会完成";
  const isSameChoice = own?.specVersion === hosts.specVersion;
  // A host that gives no identity is accepted on the spec version alone. `own` cannot be null
  // here, since a missing one never equals the host's version.
  if (isSameChoice && (!hosts.modelIdentity || hosts.modelIdentity === own.modelIdentity)) return null;

  const name = modelNameOf(hosts.specVersion);
  if (!name) return "以图搜图需要与主机相同的识别组件，本机的 Gravomi 还没有它：请更新到与主机相同的版本";
  // No model can be downloaded or chosen while connected.
  return isSameChoice
    ? `本机的「${name}」与主机的不是同一个模型，无法以图搜图：请让两台电脑的 Gravomi 版本和模型设置一致`
    : `以图搜图需要与主机相同的识别组件：请先断开连接，在「设置 → 智能功能」中选用「${name}」，再重新连接`;
}

function modelNameOf(specVersion: string): string | undefined {
  const tier = EMBEDDING_MODELS.find(({ id }) => embeddingSpecVersion("local", id) === specVersion);
  // Cuts the label at its first full-width bracket, so that only the bare name stands in the
  // message.
  if (tier) return tier.label.replace(/（.*/, "");

  const clouds = Object.keys(CLOUD_ENDPOINTS) as EmbeddingCloudProvider[];
  const cloud = clouds.find((id) => embeddingSpecVersion("cloud", id) === specVersion);
  return cloud && `${vendorAt(cloud, CLOUD_ENDPOINTS[cloud]).name}（云端）`;
}
