/*
 * Announces a found update and leads the user from download to first launch. The caller owns
 * visibility and every outcome: `open` comes in as a prop, and closing, ignoring and postponing go
 * out as callbacks, so nothing here holds state. `UpdateDialog` picks the macOS or Windows steps
 * from `platform`; both render through `Steps`, inside the same `Section` frame that holds the
 * release notes.
 */
import { IconBulb, type IconComponent, IconDoc, IconGift, IconPackage } from "@renderer/components/icons";
import { Button, CopyButton, Dialog, IconButton } from "@renderer/components/ui";
import { openDownload } from "@renderer/lib/navigation/external-links";
import type { IpcEventMap } from "@shared/ipc";
import { X } from "lucide-react";
import type { ReactNode } from "react";

/**
 * The updater event's fields arrive as props of the same name. `hasUpdate` is left out because
 * `open` alone decides whether the dialog shows.
 */
interface UpdateDialogProps extends Omit<IpcEventMap["updater:found"], "hasUpdate"> {
  open: boolean;
  /**
   * Reached only through the X in the header. The `onClose` handed to `Dialog` itself is an empty
   * function, so the dialog's own ways of closing lead nowhere.
   */
  onClose: () => void;
  onIgnoreThisVersion: () => void;
  onRemindLater: () => void;
}

/**
 * The escapes yield one backslash and a line break, which a shell reads as a continuation. The
 * command therefore shows on two lines yet pastes as one, and the same constant feeds both the
 * `pre` and the copy button.
 */
const UNQUARANTINE_COMMAND = "xattr -dr com.apple.quarantine \\\n  /Applications/Gravomi.app";

/** It comes unasked, in the middle of other work, so neither Escape nor a stray click dismisses it unread. */
export function UpdateDialog(props: UpdateDialogProps) {
  const { version, currentVersion, releaseNotes, downloadUrl, fileName, platform } = props;
  // Empty release notes drop their whole section. `fileName` falls back with `||`, so an empty
  // name also becomes ".dmg" or ".exe". Any platform other than "darwin" gets the Windows steps.
  // The download button calls no callback, so the dialog stays open with the steps still readable.
  return (
    <Dialog
      open={props.open}
      onClose={() => {}}
      widthPx={560}
      className="max-h-[85vh]!"
      title={
        <span className="flex items-center gap-2">
          <IconGift className="size-4.5 text-accent" />
          发现新版本
        </span>
      }
      headerActions={<IconButton icon={X} label="关闭" onClick={props.onClose} />}
      footer={
        <>
          <Button onClick={props.onRemindLater}>稍后提醒</Button>
          <Button onClick={props.onIgnoreThisVersion}>忽略此版本</Button>
          <Button variant="primary" className="ml-auto" onClick={() => openDownload(downloadUrl)}>
            立即下载 ↗
          </Button>
        </>
      }
    >
      <div className="space-y-4 px-5 text-sm text-gray-300">
        <p className="flex items-baseline gap-3">
          <span className="text-lg font-semibold text-accent">{`v${version}`}</span>
          <span className="text-xs text-gray-500">{`当前 v${currentVersion}`}</span>
        </p>
        {releaseNotes && (
          <Section icon={IconDoc} title="更新说明">
            <p className="rounded-lg bg-hover px-3 py-2 whitespace-pre-wrap wrap-anywhere">{releaseNotes}</p>
          </Section>
        )}
        <Section icon={IconPackage} title="安装指引">
          {platform === "darwin" ? (
            <MacSteps file={fileName || ".dmg"} />
          ) : (
            <WindowsSteps file={fileName || ".exe"} />
          )}
        </Section>
        <SigningNote />
      </div>
    </Dialog>
  );
}

function Section({
  icon: Icon,
  title,
  children,
}: {
  icon: IconComponent;
  title: string;
  children: ReactNode;
}) {
  return (
    <section className="space-y-1.5">
      <h3 className="flex items-center gap-1.5 font-medium text-gray-100">
        <Icon className="size-4 text-gray-500" />
        {title}
      </h3>
      {children}
    </section>
  );
}

function MacSteps({ file }: { file: string }) {
  return (
    <Steps system="macOS：">
      <li>
        双击下载的 <strong>{file}</strong>，将 Gravomi 拖入「应用程序」文件夹覆盖安装
      </li>
      <li>
        首次打开如遇「无法验证开发者」：系统设置 → 隐私与安全性 → <strong>仍要打开</strong>（只需一次）
      </li>
      <li>
        如遇「已损坏」或仍打不开，在终端运行：
        <div className="mt-1 flex items-start justify-between rounded-lg bg-hover py-2 pr-2 pl-3">
          <pre className="font-mono text-xs select-text">{UNQUARANTINE_COMMAND}</pre>
          <CopyButton text={UNQUARANTINE_COMMAND} label="复制命令" />
        </div>
      </li>
    </Steps>
  );
}

function WindowsSteps({ file }: { file: string }) {
  return (
    <Steps system="Windows：">
      <li>
        双击下载的 <strong>{file}</strong> 覆盖安装
      </li>
      <li>
        SmartScreen 拦截 → 点「<strong>更多信息</strong>」→「<strong>仍要运行</strong>」
      </li>
    </Steps>
  );
}

/**
 * Styles `strong` from the list itself, so the steps passed as children need no classes to
 * highlight a file name or a button.
 */
function Steps({ system, children }: { system: string; children: ReactNode }) {
  return (
    <>
      <p>{system}</p>
      <ol className="list-decimal space-y-1 pl-5 wrap-anywhere [&_strong]:font-medium [&_strong]:text-gray-100">
        {children}
      </ol>
    </>
  );
}

function SigningNote() {
  // The two sentences are adjacent string expressions because JSX would turn a line break between
  // plain text lines into a space, which would show as a gap in the Chinese text.
  return (
    <div className="space-y-1 rounded-lg border px-3 py-2 text-xs text-gray-500">
      <p className="flex items-center gap-1.5">
        <IconBulb className="size-3.5 shrink-0" />
        图库文件夹在应用外部，覆盖安装不会丢失数据
      </p>
      <p>
        {"本应用暂未购买苹果代码签名证书，因此首次打开新版本时系统可能提示「无法验证开发者」。"}
        {"这是未签名应用的正常现象，按上方指引确认一次即可。安装包来自项目官方发布渠道。"}
      </p>
    </div>
  );
}
