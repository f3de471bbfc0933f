import { IconWorkflow } from "@renderer/components/icons";
import { Badge, Button } from "@renderer/components/ui";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { RunRow, useRuns } from "@renderer/modules/workflow";
import type { WorkflowDef } from "@shared/types";
import { timeSince } from "./rules";

const SHOWN_PRESETS = 4;

const listPresets = () => invoke("workflow:list");

export function WorkflowSection() {
  const revision = usePageVisible();
  const { data: presets = [] } = useQuery(listPresets, { revision });
  const { data: runs = [] } = useRuns(5);

  return (
    <section className="card flex flex-col gap-3 rounded-xl p-5">
      <header className="flex items-center gap-2">
        <IconWorkflow className="size-5 text-accent" />
        <h2 className="flex-1 font-semibold">工作流</h2>
        <Button variant="link" className="text-xs" onClick={() => openWorkflows()}>
          {presets.length > 0 ? "管理 / 新建 →" : "新建工作流 →"}
        </Button>
      </header>
      {presets.length > 0 ? (
        <div className="flex flex-wrap gap-2">
          {presets.slice(0, SHOWN_PRESETS).map((preset) => (
            <PresetChip key={preset.id} preset={preset} />
          ))}
        </div>
      ) : (
        <p className="text-xs text-gray-400">
          把去重、侵权自检、图片加工、入库串成一条流水线，一键跑完，不用反复选文件夹。
        </p>
      )}
      <div className="-mx-2 empty:hidden">
        {runs.map((run) => (
          <RunRow
            key={run.id}
            run={run}
            time={timeSince(run.updatedAt)}
            onOpen={() => openWorkflows({ runId: run.id })}
          />
        ))}
      </div>
    </section>
  );
}

function PresetChip({ preset: { id, name, nodes } }: { preset: WorkflowDef }) {
  return (
    <Button
      pill
      title={`运行：${name}（${nodes.length} 个节点）`}
      onClick={() => openWorkflows({ newRun: id })}
    >
      <span className="max-w-30 truncate">{name}</span>
      <Badge tone="accent">运行</Badge>
    </Button>
  );
}

function openWorkflows(query?: Record<string, string>): void {
  window.location.hash = query ? `/workflow?${new URLSearchParams(query)}` : "/workflow";
}
