// Files on their way into a staging folder on the host. They are tried even while the host counts as lost.

import { readRegularFile } from "@main/lib/picture-file";
import { uploadedOriginals } from "@main/services/connection-state";
import { LAN_API_PREFIX } from "@shared/api";
import type { IpcArgs, IpcData, IpcResult } from "@shared/ipc";
import { requireActive } from "./connection";
import { envelopeOf, postInvoke } from "./forwarding";
import { askHost, type HostRequest, membersOf, TRANSFER_IDLE_LIMIT_MS } from "./host-client";

export async function uploadBegin(): Promise<IpcData<"remote:upload-begin">> {
  return dataOf(await postInvoke(requireActive(), "import:upload-begin", []));
}

export async function uploadStatus(stageDir: string): Promise<IpcData<"remote:upload-status">> {
  return dataOf(await askStaging({ query: { stageDir } }, "查询上传状态失败"));
}

export async function uploadFile(
  file: IpcArgs<"remote:upload-file">[0],
): Promise<IpcData<"remote:upload-file">> {
  const { stageDir, filename, kind, path } = file;
  requireActive();
  uploadedOriginals.add(path);
  return dataOf(
    await askStaging({ query: { stageDir, filename, kind }, body: await readRegularFile(path) }, "上传失败"),
  );
}

async function askStaging(request: HostRequest, what: string): Promise<IpcResult<unknown>> {
  const limited = { ...request, idleLimitMs: TRANSFER_IDLE_LIMIT_MS };
  const response = await askHost(requireActive(), `${LAN_API_PREFIX}/upload/staging`, limited);
  return envelopeOf(response, await membersOf(response), what);
}

/** A failure keeps the host's code, which need not be one that this version knows. */
function dataOf<Data>(result: IpcResult<unknown>): Data {
  if (!result.ok) throw Object.assign(new Error(result.error.message), { code: result.error.code });
  return result.data as Data;
}
