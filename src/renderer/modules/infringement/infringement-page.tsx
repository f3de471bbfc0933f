/*
 * Lays out the page as two tabs, detection and the risk library, and passes a workflow's pending
 * decision to the first. Both panels stay mounted and are merely hidden, so changing tabs does not
 * discard their state; isShown tells each whether it is in view.
 */
import { PageTitle, TopBar } from "@renderer/components/top-bar";
import { SegmentedControl } from "@renderer/components/ui";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { useRunContext } from "@renderer/lib/navigation/run-context";
import { useEffect, useState } from "react";
import { DetectPanel } from "./detect/detect-panel";
import { RiskLibraryPanel } from "./library/library-panel";

const TABS = [
  { value: "detect", label: "开始检测" },
  { value: "library", label: "风险库管理" },
] as const;

export function InfringementPage() {
  const [tab, setTab] = useState<"detect" | "library">("detect");
  // While this page is kept hidden, the address may name a step that another page decides.
  const step = useRunContext();
  // A hidden page gets null, the same as when no step is waiting.
  const decision = usePageVisible() ? step : null;
  // Decisions are handled in the detection panel, so one that arrives while the library is open
  // brings that tab forward.
  useEffect(() => {
    if (decision) setTab("detect");
  }, [decision]);

  return (
    <div className="flex h-full flex-col">
      <TopBar
        left={
          <>
            <PageTitle>侵权自检</PageTitle>
            <p className="text-xs text-gray-500">结论与覆盖度分开展示；只标记不拦截，最终由你确认</p>
          </>
        }
        right={<SegmentedControl label="页面" options={TABS} value={tab} onChange={setTab} />}
      />
      <div hidden={tab !== "detect"} className="min-h-0 flex-1">
        <DetectPanel isShown={tab === "detect"} decision={decision} />
      </div>
      <div hidden={tab !== "library"} className="min-h-0 flex-1">
        <RiskLibraryPanel isShown={tab === "library"} />
      </div>
    </div>
  );
}
