import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import { LAST_MODULE_KEY, useNavigationStore } from "@renderer/lib/navigation/navigation";
import { invoke } from "@renderer/lib/requests/invoke";
import { moduleRegistry } from "@renderer/modules/registry";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { toastInfo } from "@renderer/stores/toast-store";
import type { OnboardingIntent } from "@shared/ipc";
import { clsx } from "clsx";
import { useEffect, useState, useSyncExternalStore } from "react";
import { ContinueEntry } from "./module-links";
import { cardOrder } from "./rules";
import { TaskCard } from "./task-cards";
import { WorkflowSection } from "./workflow-section";

/** To be switched on together with the workflow page, to which the section leads. */
const SHOW_WORKFLOW = false;

export function WorkbenchPage() {
  const lastModule = useLastModule();
  const answer = useIntentAnswer();
  const settingsLoaded = useSettingsStore((state) => state.loaded);
  // Held back for a moment while their data is on its way, so that the cards are not seen changing places.
  const settled = answer !== null && settingsLoaded;
  const { dropProps } = useFileDrop(() => toastInfo("请先打开要用的工具，再把图片拖进去"));

  return (
    <div className="min-h-full" {...dropProps}>
      <div className="mx-auto flex max-w-5xl flex-col gap-4 px-6 pt-[clamp(1.5rem,22vh-6rem,12rem)] pb-6">
        <header className="mb-2">
          <h1 className="text-lg font-semibold">工作台</h1>
          <p className="mt-1 text-gray-400">
            按你的工作流挑一件事开始，所有处理默认在本机完成；不开启云服务，图片就不会上传。
          </p>
        </header>
        {lastModule && lastModule.id !== "home" && <ContinueEntry module={lastModule} />}
        <div className={clsx("grid gap-4 md:grid-cols-3", !settled && "animate-late-in")}>
          {cardOrder(answer?.intent).map((stage) => (
            <TaskCard key={stage} stage={stage} />
          ))}
        </div>
        {SHOW_WORKFLOW && <WorkflowSection />}
      </div>
    </div>
  );
}

/** Read at every change of route: the workbench stays mounted while the user works elsewhere. */
function useLastModule() {
  const id = useSyncExternalStore(useNavigationStore.subscribe, () => localStorage.getItem(LAST_MODULE_KEY));
  return moduleRegistry.get(id ?? "");
}

/** The main use that the user stated during onboarding; null until the main process has answered. */
function useIntentAnswer() {
  const [answer, setAnswer] = useState<{ intent?: OnboardingIntent } | null>(null);
  useEffect(() => {
    invoke("first-run:onboarding-status").then(setAnswer, () => setAnswer({}));
  }, []);
  return answer;
}
