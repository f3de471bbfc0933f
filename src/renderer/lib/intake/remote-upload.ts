// Staging on a partner machine: the files of a task must first reach a folder on the host.

import { invoke } from "@renderer/lib/requests/invoke";
import { errorCode } from "@shared/errors";

export interface UploadSession {
  /** The host's path of the upload folder. */
  stageDir: string;
}

export interface UploadableItem {
  path: string;
  filename: string;
  /** 0 when it is not known; a file on the host is then recognised by its name alone. */
  sizeBytes: number;
}

export interface UploadRename {
  from: string;
  to: string;
}

export interface UploadResult {
  stageDir: string;
  /** The items' own names. Start the host's task only when there are none; another call resumes. */
  failed: string[];
  /** Whatever is keyed by file name must follow these. */
  renames: UploadRename[];
}

type SessionRef = { current: UploadSession | null };

/** Uploads one file at a time, and only those that the folder of `sessionRef` does not hold yet. */
export async function remoteUploadAll(
  items: UploadableItem[],
  sessionRef: SessionRef,
  onProgress?: (done: number, total: number) => void,
  { kind }: { kind?: "clip-template" } = {},
): Promise<UploadResult> {
  const uploads = byUploadName(items);
  const { stageDir, uploaded } = await openFolder(uploads, sessionRef);

  const result: UploadResult = { stageDir, failed: [], renames: [] };
  let done = 0;
  for (const [filename, item] of uploads) {
    if (!uploaded.has(filename)) {
      try {
        await invoke("remote:upload-file", { stageDir, path: item.path, filename, kind });
      } catch (error) {
        if (errorCode(error) === "E_FS_DISK_FULL") {
          await giveRoomBack(sessionRef);
          throw error;
        }
        result.failed.push(item.filename);
      }
    }
    if (filename !== item.filename) result.renames.push({ from: item.filename, to: filename });
    onProgress?.(++done, items.length);
  }
  return result;
}

/** The rest would not fit either, and a smaller batch needs the room. */
async function giveRoomBack(sessionRef: SessionRef): Promise<void> {
  const dir = sessionRef.current?.stageDir;
  sessionRef.current = null;
  if (dir) await invoke("import:cleanup-stage", { dir }).catch(() => {});
}

/** In list order; of two items with one name the later gives way. */
function byUploadName(items: UploadableItem[]): Map<string, UploadableItem> {
  const uploads = new Map<string, UploadableItem>();
  // To the host's disk "A.png" and "a.png" are one name: it would rename the second without our knowing.
  const taken = new Set<string>();
  for (const item of items) {
    let name = item.filename;
    for (let suffix = 1; taken.has(name.toLowerCase()); suffix++) name = withSuffix(item.filename, suffix);
    taken.add(name.toLowerCase());
    uploads.set(name, item);
  }
  return uploads;
}

function withSuffix(filename: string, suffix: number): string {
  return filename.replace(/(?<!^)\.[^.]+$|$/, (extension) => `_${suffix}${extension}`);
}

async function openFolder(uploads: Map<string, UploadableItem>, sessionRef: SessionRef) {
  const begin = async () => {
    const session = await invoke("remote:upload-begin");
    sessionRef.current = session;
    return session;
  };
  const { stageDir } = sessionRef.current ?? (await begin());
  const { files } = await invoke("remote:upload-status", { stageDir });

  const fitsList = files.every(({ filename, sizeBytes }) => {
    const expected = uploads.get(filename)?.sizeBytes;
    return expected === 0 || expected === sizeBytes;
  });
  if (fitsList) return { stageDir, uploaded: new Set(files.map((file) => file.filename)) };
  // The task would take in whatever lies in the folder. The host sweeps up the one that is abandoned here.
  return { stageDir: (await begin()).stageDir, uploaded: new Set<string>() };
}
