/*
 * Shows the first-start screen: a welcome, the choice of an intent, the library folder and a note
 * on components, with two buttons that leave it. The results are kept in different places. The
 * intent lives in this component until `finish` hands it to `onComplete`, while a folder goes into
 * the settings as soon as it is chosen.
 */
import { IconImage } from "@renderer/components/icons";
import { Button, Loading } from "@renderer/components/ui";
import { openManual } from "@renderer/lib/navigation/external-links";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { toastSuccess } from "@renderer/stores/toast-store";
import type { OnboardingIntent } from "@shared/ipc";
import { useState } from "react";
import { IntentChoice } from "./intent-choice";
import { LibraryFolder } from "./library-folder";

/** The one screen of a first start. Every tool works without set-up, so it insists on nothing. */
export function OnboardingPage({ onComplete }: { onComplete: (intent?: OnboardingIntent) => void }) {
  // The page renders again when the stored settings change, and that is how `LibraryFolder`
  // receives the root just chosen.
  const settings = useSettingsStore((state) => state.settings);
  const [intent, setIntent] = useState<OnboardingIntent>();
  // Must stay below the hooks, since React needs the same hooks in the same order on every render.
  // The folder section further down relies on settings being there.
  if (!settings) return <Loading />;

  // Both footer buttons call this, so leaving by the casual one keeps the choice too: the edit
  // card followed by that button completes with "edit". Without a choice the intent is undefined.
  const finish = () => {
    toastSuccess("准备就绪，欢迎使用 Gravomi！");
    onComplete(intent);
  };

  // The auto margins on the inner box centre it when there is room, and fall to zero when it is
  // taller than the window, so its top can still be scrolled to.
  return (
    <main className="flex h-full overflow-y-auto bg-sunken dark:bg-gray-950">
      <div className="m-auto flex w-full max-w-236 animate-fade-in flex-col gap-5 px-6 py-3">
        <Welcome />
        <div className="card rounded-xl shadow-control">
          <div className="px-6 pt-5 pb-4">
            <IntentChoice value={intent} onChange={setIntent} />
            <LibraryFolder root={settings.libraryRoot} />
            <ComponentsNote />
          </div>
          <footer className="flex items-center justify-between border-t px-6 py-3">
            <Button variant="ghost" size="sm" className="-ml-2.5" onClick={finish}>
              先随便看看
            </Button>
            <Button variant="primary" size="lg" className="min-w-28" onClick={finish}>
              开始使用
            </Button>
          </footer>
        </div>
        <p className="text-center text-xs text-gray-500">
          使用中遇到问题？请查阅
          <Button variant="link" className="ml-1" onClick={openManual}>
            使用手册
          </Button>
        </p>
      </div>
    </main>
  );
}

function Welcome() {
  return (
    <header className="flex flex-col items-center gap-1 text-center">
      <IconImage className="size-10 text-accent" strokeWidth={1.2} />
      <h1 className="text-lg font-semibold">欢迎使用 Gravomi</h1>
      <div className="text-gray-400">
        <p>印花图案的本地素材工作台：素材去重、抠图放大压缩、自动归档编货号。</p>
        <p>所有文件始终保存在你自己的文件夹里，核心功能免费离线可用。</p>
      </div>
    </header>
  );
}

/**
 * Text only: it starts no download and does not look at what is installed.
 */
function ComponentsNote() {
  return (
    <p className="rounded-md bg-hover px-3 py-2 text-xs text-gray-400">
      去重、放大、抠图等组件会在你
      <em className="font-medium text-gray-100 not-italic">第一次使用对应功能时</em>
      提示下载（本机组件免费、离线可用）；想用云端服务时，再到「设置 → 智能功能」里配置即可。
    </p>
  );
}
