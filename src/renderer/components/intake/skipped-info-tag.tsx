/*
 * Tells in one bracketed phrase how many files were skipped, and lists them by name and reason in
 * a tooltip on the info button. All of `info` goes on to that list, which needs the total as well
 * as the details.
 */
import { Tooltip } from "@renderer/components/ui";
import type { SkippedInfo } from "@renderer/lib/intake/intake";
import { Info } from "lucide-react";

const LISTED_CAP = 10;

export function SkippedInfoTag({ info }: { info: SkippedInfo }) {
  const { prefix, count, noun = "不支持/超限文件" } = info;
  if (count <= 0) return null;

  return (
    <span className="text-xs font-normal text-warning">
      {`（${prefix} ${count} 个${noun}`}
      <Tooltip placement="bottom" className="ml-1 align-[-2px]" content={<SkippedFiles {...info} />}>
        <button type="button" aria-label="查看被跳过的文件" className="cursor-help rounded-full">
          <Info className="size-3.5" />
        </button>
      </Tooltip>
      ）
    </span>
  );
}

function SkippedFiles({ count, detail }: SkippedInfo) {
  const listed = detail.slice(0, LISTED_CAP);
  // Taken from the total because `detail` may hold fewer entries than `count`: 57 skipped files
  // with 50 details list 10 and leave 47.
  const rest = count - listed.length;
  return (
    <div className="flex flex-col gap-1 py-1">
      <p className="font-medium">被跳过的文件（{count}）</p>
      <ul>
        {listed.map(({ filename, label }, index) => (
          <li key={index}>
            {filename}
            <span className="text-gray-400">（{label}）</span>
          </li>
        ))}
      </ul>
      {rest > 0 && <p className="text-gray-400">另有 {rest} 个未列出</p>}
    </div>
  );
}
