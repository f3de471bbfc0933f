/*
 * Shows the list, the editor or a run, one at a time, as the view from `useView` says. The list
 * opens another view by passing it to `setView`, and the other two return through `showList`. A
 * view that is left is unmounted, so its local state goes with it.
 */
import { TopBar } from "@renderer/components/top-bar";
import { EditorView } from "./editor-view";
import { ListView } from "./list-view";
import { RunView } from "./run-view";
import { useView } from "./use-view";

export function WorkflowPage() {
  const [view, setView] = useView();
  const showList = () => setView({ name: "list" });

  return (
    <div className="flex h-full flex-col">
      <TopBar left="工作流编排" />
      <div className="flex-1 overflow-y-auto [scrollbar-gutter:stable]">
        <div className="flex max-w-5xl flex-col gap-4 px-6 pt-4 pb-6">
          <p className="text-xs text-gray-400">
            把去重、侵权自检、图片加工、入库串成一条流水线，依次运行，需要审核时会停下来等你。
          </p>
          {view.name === "list" && <ListView onOpen={setView} />}
          {view.name === "editor" && <EditorView workflow={view.workflow} onClose={showList} />}
          {view.name === "run" && <RunView workflow={view.workflow} run={view.run} onClose={showList} />}
        </div>
      </div>
    </div>
  );
}
