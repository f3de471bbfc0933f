/*
 * Draws the loaded trash entries in sections, one for each bucket, with buttons to restore or
 * purge a file. A restore goes straight to the trash hook, whereas a purge is only reported
 * through onPurge, so that the parent can ask first. With no entries, the state of the list
 * decides what is shown instead.
 */
import { Button, ListPlaceholder } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { formatFileSize } from "@renderer/lib/format/file-size";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import type { TrashEntry } from "@shared/types";
import { FileImage } from "lucide-react";
import type { Trash } from "./use-trash";

interface TrashListProps {
  trash: Trash;
  onPurge: (entry: TrashEntry) => void;
}

/**
 * Holds at least one entry by its type, so a section can take its key, kind and date from the
 * first one without a check.
 */
type Bucket = [TrashEntry, ...TrashEntry[]];

const KIND_WORDS = { delete: "删除留档", replace: "替换留档" };

export function TrashList({ trash, onPurge }: TrashListProps) {
  const { entries, state } = trash;
  // Tested before the state, so entries already on screen stay there while more are loading or
  // after a failure. With none, loadMore starts at offset 0, which makes it fit as the retry.
  if (entries.length === 0) {
    return (
      <div className="px-5">
        {state === "loading" ? (
          <p className="py-16 text-center leading-6.5 text-gray-500">读取中…</p>
        ) : (
          <ListPlaceholder state={state} title="暂无已删除文件" onRetry={trash.loadMore} />
        )}
      </div>
    );
  }

  return (
    <div className="flex min-h-0 flex-col gap-3 overflow-y-auto px-5 text-xs">
      {byBucket(entries).map((bucket) => (
        <section key={bucket[0].bucket}>
          <header className="mb-1 flex justify-between">
            <h3 className="font-semibold">{`${KIND_WORDS[bucket[0].kind]} ${bucket[0].date}`}</h3>
            <span className="text-gray-500">{`${formatCount(bucket.length)} 项`}</span>
          </header>
          <ul className="card divide-y">
            {bucket.map((entry) => (
              <Row key={entry.id} entry={entry} trash={trash} onPurge={onPurge} />
            ))}
          </ul>
        </section>
      ))}
    </div>
  );
}

/** In the order in which the buckets first occur. */
function byBucket(entries: TrashEntry[]): Bucket[] {
  // A Map keeps its insertion order. Entries a, b and c in buckets 1, 2 and 1 give [a, c] and [b],
  // so a later page can add to an earlier section and raise its count.
  const buckets = new Map<string, Bucket>();
  for (const entry of entries) {
    const bucket = buckets.get(entry.bucket);
    if (bucket) bucket.push(entry);
    else buckets.set(entry.bucket, [entry]);
  }
  return [...buckets.values()];
}

function Row({ entry, trash, onPurge }: TrashListProps & { entry: TrashEntry }) {
  // trashedAt can be null, in which case the row shows the file's mtime.
  const { id, filename, sizeBytes, mtime, trashedAt, originalRelPath } = entry;
  const origin = originalRelPath ?? "未知，将恢复到图库文件夹的「恢复待补录」";

  return (
    <li className="flex items-center gap-2 px-3 py-2">
      <FileImage className="mr-1 size-5 shrink-0 text-gray-500" strokeWidth={1.5} />
      <div className="min-w-0 flex-1">
        <div className="flex items-baseline gap-3">
          <p title={filename} className="truncate text-sm">
            {filename}
          </p>
          <p className="shrink-0 text-gray-500 tabular-nums">{`${formatFileSize(sizeBytes)} · ${utcToLocalTime(trashedAt ?? mtime)}`}</p>
        </div>
        <p title={origin} className="truncate text-gray-500">{`原路径：${origin}`}</p>
      </div>
      <Button size="sm" disabled={!trash.canWrite} onClick={() => trash.restore(id)}>
        恢复
      </Button>
      <Button
        size="sm"
        variant="ghost"
        className="text-danger"
        disabled={!trash.canWrite}
        onClick={() => onPurge(entry)}
      >
        彻底删除
      </Button>
    </li>
  );
}
