import { ClearButton, EmptyState } from "@renderer/components/intake";
import { PinnedBar } from "@renderer/components/pinned-bar";
import { ResultPanel, SourceList, TaskProgressStrip, ToolPage } from "@renderer/components/tool-page";
import { Button } from "@renderer/components/ui";
import type { PreviewItem } from "@renderer/lib/intake/intake";
import { useImagePicker } from "@renderer/lib/intake/use-image-picker";
import { invoke } from "@renderer/lib/requests/invoke";
import { type TaskHandle, useTask } from "@renderer/lib/tasks/use-task";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "The frame of a tool page", Examples };

function Examples() {
  return (
    <Example
      name="ToolPage, SourceList, ResultPanel, PinnedBar, TaskProgressStrip, useTask"
      note="The button runs an inventory, which changes nothing."
    >
      <section aria-label="Tool" className="h-120 w-full overflow-hidden rounded-lg border">
        <Tool />
      </section>
    </Example>
  );
}

function Tool() {
  const [items, setItems] = useState<PreviewItem[]>([]);
  const [outcome, setOutcome] = useState<string | null>(null);
  const task = useTask("sync", { onEnded: ({ status }) => setOutcome(status) });
  const picker = useImagePicker<PreviewItem>({
    name: "示例工具",
    folderTitle: "选择图片文件夹",
    toItem: (file) => file,
    setItems,
  });

  return (
    <ToolPage
      title="示例工具"
      note="一句话说明这个工具做什么"
      actions={items.length > 0 && <ClearButton onClick={() => setItems([])} />}
      dropMessage="松开鼠标添加图片"
      onDrop={picker.addFromDrop}
      bar={<StartBar task={task} />}
    >
      {outcome && (
        <ResultPanel
          title="本次结果"
          summary={outcome}
          failures={[{ file: "草稿.png", error: "文件已损坏" }]}
        />
      )}
      <SourceList
        heading={`已载入 ${items.length} 张`}
        items={items}
        skipped={null}
        empty={<EmptyState onPickFolder={picker.pickFolder} onPickImages={picker.pickImages} />}
      />
    </ToolPage>
  );
}

function StartBar({ task }: { task: TaskHandle }) {
  return (
    <PinnedBar>
      <TaskProgressStrip task={task} />
      <Button
        variant="primary"
        className="ml-auto flex"
        disabled={task.isRunning}
        onClick={() => task.start(() => invoke("sync:full-scan"))}
      >
        {task.isRunning ? "处理中…" : "开始"}
      </Button>
    </PinnedBar>
  );
}
