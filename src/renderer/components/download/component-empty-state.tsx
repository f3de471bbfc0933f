import { ModuleIcon } from "@renderer/components/module-icon";
import { TopBar } from "@renderer/components/top-bar";
import { Button, Spinner } from "@renderer/components/ui";
import type { DownloadProgress } from "@shared/ipc";
import type { IconName } from "@shared/module";
import type { ReactNode } from "react";
import { DownloadProgressBar } from "./download-progress-bar";

interface ComponentEmptyStateProps {
  /** The tool's heading, which stays where it is once the tool works. */
  pageTitle?: string;
  /** The tool's, as the sidebar shows it. */
  icon: IconName;
  title: string;
  description: string;
  /** Such as "172MB". */
  sizeHint?: string;
  busy: boolean;
  progress: DownloadProgress | null;
  onDownload: () => void;
  footer?: ReactNode;
}

/** Stands in place of a tool's work area while the tool's local model is missing. */
export function ComponentEmptyState({
  pageTitle,
  icon,
  title,
  description,
  sizeHint,
  busy,
  progress,
  onDownload,
  footer,
}: ComponentEmptyStateProps) {
  const offer = sizeHint ? `下载本机组件（约 ${sizeHint}）` : "下载本机组件";
  return (
    <div className="flex h-full w-full flex-col">
      {pageTitle && <TopBar left={pageTitle} />}
      <section className="card m-auto flex w-full max-w-md flex-col items-center rounded-xl px-8 pt-8 text-center shadow-control">
        <span className="flex size-12 items-center justify-center rounded-xl bg-accent-soft text-accent">
          <ModuleIcon icon={icon} className="size-6" />
        </span>
        <h2 className="mt-4 text-base font-semibold">{title}</h2>
        <p className="mt-1 break-keep text-gray-400 wrap-anywhere">{description}</p>
        <Button
          variant="primary"
          size="lg"
          className="mt-6 min-w-56"
          disabled={busy}
          onClick={() => onDownload()}
        >
          {busy && <Spinner />}
          {busy ? "正在下载…" : offer}
        </Button>
        {/* Its height is kept free, so that the bar's arrival moves nothing. */}
        <div className="flex h-10 w-full items-center">
          {busy && <DownloadProgressBar progress={progress} />}
        </div>
        {footer && (
          <footer className="-mx-8 mt-2 self-stretch border-t px-8 py-3 text-xs text-gray-500">
            {footer}
          </footer>
        )}
      </section>
    </div>
  );
}
