/*
 * Builds the help and about tab: a link to the manual, the export of the log file and the check
 * for updates. LogExport works in two steps, since the chosen path is held in state and nothing is
 * written until the dialog that shows it is confirmed. UpdateCheck holds the answer that announced
 * an update and, once it has one, shows the version and download in place of the button. Both run
 * their requests inside attempt and turn an error in the reply into a thrown one, so the success
 * toast is reached only when the reply has none.
 */
import { Button, ConfirmDialog } from "@renderer/components/ui";
import { openDownload, openManual } from "@renderer/lib/navigation/external-links";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import type { IpcData } from "@shared/ipc";
import { useState } from "react";
import { Hint, Section, TabFrame } from "../layout";

const ROW = "flex items-center gap-3";

export function AboutTab() {
  return (
    <TabFrame title="帮助与关于">
      <Section title="使用手册" framed>
        <div className={ROW}>
          <Button onClick={openManual}>打开使用手册</Button>
          <Hint>在浏览器中打开在线使用手册。</Hint>
        </div>
      </Section>
      <Section title="错误日志" framed>
        <LogExport />
      </Section>
      <Section title="版本与更新" framed>
        <p>{`当前版本：v${__APP_VERSION__}`}</p>
        <UpdateCheck />
        <Hint>启动时自动检查，最多每 6 小时一次；升级要下载安装包，直接覆盖安装。</Hint>
      </Section>
    </TabFrame>
  );
}

function LogExport() {
  const [targetPath, setTargetPath] = useState<string | null>(null);

  // The folder answer is empty when nothing was picked; targetPath then stays as it was and no
  // dialog opens.
  const choose = () =>
    attempt(async () => {
      const folder = await invoke("dialog:pick-folder", { title: "选择日志保存位置" });
      // toISOString gives UTC, so the stamp can differ from the local clock. Colons are not
      // allowed in Windows file names, hence the replacement: 2024-05-06T07:08:09.123Z becomes
      // 2024-05-06T07-08-09-123Z, and the first 19 characters leave 2024-05-06T07-08-09.
      const stamp = new Date().toISOString().replace(/[:.]/g, "-").slice(0, 19);
      if (folder) setTargetPath(`${folder}/gravomi-logs-${stamp}.txt`);
    });

  // The path comes in as an argument that shadows the state, so clearing the state first closes
  // the dialog without losing the path for the request.
  const write = (targetPath: string) =>
    attempt(async () => {
      setTargetPath(null);
      const answer = await invoke("log:export", { targetPath });
      // The two shapes of the reply are told apart by the key "error"; after this line the type
      // has narrowed to the one with a path.
      if ("error" in answer) throw new Error(answer.error);
      toastSuccess(`日志已导出到: ${answer.path}`);
    });

  return (
    <div className={ROW}>
      <Button onClick={choose}>导出日志文件</Button>
      <Hint>导出包含环境信息和错误记录的日志文件（.txt），方便调试排查。</Hint>
      {targetPath && (
        <ConfirmDialog
          open
          title="导出日志文件"
          confirmText="确认导出"
          onConfirm={() => write(targetPath)}
          onCancel={() => setTargetPath(null)}
        >
          请确认日志文件保存位置：
          <p className="mt-2 rounded-md bg-hover px-3 py-2 font-mono text-xs text-gray-200">{targetPath}</p>
        </ConfirmDialog>
      )}
    </div>
  );
}

function UpdateCheck() {
  // Stays null after a check that finds nothing, so the button remains for another try. Once set
  // it is not cleared again while the component is mounted.
  const [found, setFound] = useState<IpcData<"updater:check"> | null>(null);
  const check = usePending(() =>
    attempt(async () => {
      const answer = await invoke("updater:check");
      // Must come before hasUpdate is read, or a failed check would be announced as being up to
      // date.
      if (answer.error) throw new Error(`检查更新失败: ${answer.error}`);
      if (answer.hasUpdate) setFound(answer);
      toastSuccess(answer.hasUpdate ? `发现新版本 v${answer.version}` : "当前已是最新版本");
    }),
  );

  if (!found) {
    return (
      <Button className="self-start" disabled={check.isPending} onClick={check.start}>
        {check.isPending ? "检查中…" : "检查更新"}
      </Button>
    );
  }
  const { version, downloadUrl } = found;
  return (
    <div className={ROW}>
      <p className="font-medium text-accent">{`发现新版本 v${version}`}</p>
      {downloadUrl ? (
        <Button variant="primary" onClick={() => openDownload(downloadUrl)}>
          在浏览器中下载
        </Button>
      ) : (
        <Hint warning>该更新源未返回下载链接</Hint>
      )}
    </div>
  );
}
