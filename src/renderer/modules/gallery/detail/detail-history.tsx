import { Badge, Tabs } from "@renderer/components/ui";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import type { ImageChangeLog, ImageDetail, NamedPlacement } from "@shared/types";
import { useState } from "react";

const SOURCE_NAMES = { manual: "手动", csv: "导入", replace: "替换" };
const LIST = "flex flex-col gap-1.5";
const ROW = "rounded-md border px-2.5 py-1.5 wrap-anywhere";

export function DetailHistory({ detail: { placements, changeLogs } }: { detail: ImageDetail }) {
  const [tab, setTab] = useState<"placements" | "changes">("placements");
  const tabs = [
    { value: "placements", label: `归属位置（${placements.length}）` },
    { value: "changes", label: `修改记录（${changeLogs.length}）` },
  ] as const;

  return (
    <section className="flex flex-col gap-2 text-xs">
      <Tabs label="图片记录" tabs={tabs} value={tab} onChange={setTab} className="text-sm" />
      {tab === "placements" ? <Placements placements={placements} /> : <ChangeLogs logs={changeLogs} />}
    </section>
  );
}

function Placements({ placements }: { placements: NamedPlacement[] }) {
  return (
    <>
      <p className="text-gray-500">
        复用到别的店铺时，这里会多一条记录——就像同一件衣服挂进不同门店，各挂各的货牌号。
      </p>
      {placements.length === 0 && <p className="text-gray-500">暂无</p>}
      <ul className={LIST}>
        {placements.map(({ id, storeName, categoryName, groupName, code, origin, createdAt }) => (
          <li key={id} className={ROW}>
            <p>{`${storeName} · ${categoryName} · ${groupName}`}</p>
            <p className="font-mono text-gray-400">货号 {code}</p>
            {origin === "reuse" && (
              <p className="flex items-center gap-1.5 pt-0.5 text-2xs text-gray-500">
                <Badge tone="reuse">复用</Badge>
                {createdAt && `复用于 ${utcToLocalTime(createdAt)}`}
              </p>
            )}
          </li>
        ))}
      </ul>
    </>
  );
}

function ChangeLogs({ logs }: { logs: ImageChangeLog[] }) {
  if (logs.length === 0)
    return <p className="text-gray-500">暂无修改记录（修改元信息 / 替换图片后会自动留档）</p>;
  return (
    <ul className={LIST}>
      {logs.map(({ id, source, summary, createdAt }) => (
        <li key={id} className={`flex gap-2 ${ROW}`}>
          <Badge>{SOURCE_NAMES[source]}</Badge>
          <div className="min-w-0">
            <p>{summary}</p>
            <p className="text-2xs text-gray-500 tabular-nums">{utcToLocalTime(createdAt)}</p>
          </div>
        </li>
      ))}
    </ul>
  );
}
