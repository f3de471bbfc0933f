import {
  COMPONENT_KINDS,
  type ComponentDownload,
  type ComponentKind,
  DownloadProgressBar,
  useComponentDownload,
} from "@renderer/components/download";
import { IconArchive } from "@renderer/components/icons";
import { ModuleIcon } from "@renderer/components/module-icon";
import { Badge, Button, Folded, Notice } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { useModelCapability } from "@renderer/lib/requests/use-model-capability";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useLacksLibraryFolder } from "@renderer/stores/library-folder-store";
import { isPartnerMachine, useIsPartnerMachine, useRemoteStore } from "@renderer/stores/remote-store";
import { useRecognisesInCloud } from "@renderer/stores/settings-store";
import { REMOVEBG_LICENCE_NOTE } from "@shared/constants";
import type { AppSettings } from "@shared/types";
import type { ReactNode } from "react";
import { diagnosticLines } from "../capability-texts";
import { Hint, TabFrame } from "../layout";
import type { Navigate } from "../places";
import { COMPONENT_NAMES, FEATURES, type Feature } from "./overview-features";

export function OverviewTab({ settings, onNavigate }: { settings: AppSettings; onNavigate: Navigate }) {
  const { libraryRoot } = settings;
  const { status, load } = useCapabilityStore();
  const { capability: removeBg } = useModelCapability("removebg:capability");
  const downloads = useComponentDownload();
  const capabilities = { embedding: status?.embedding, superres: status?.superRes, removebg: removeBg };
  // Both features run on a partner's host, and the partner can download no recognition meanwhile.
  const hostKind = useIsPartnerMachine() ? "embedding" : null;
  const missing = COMPONENT_KINDS.filter((kind) => kind !== hostKind && !capabilities[kind]?.available);
  const inCloud = {
    embedding: useRecognisesInCloud(),
    superres: status?.superRes.device === "cloud",
    removebg: false,
  };

  return (
    <TabFrame
      title="状态总览"
      intro="一眼看清：软件现在能做什么、还差什么。所有组件下载一次即可，之后断网也能用。"
    >
      {useLacksLibraryFolder() ? (
        <LibraryBanner onChoose={() => onNavigate("gallery", "location")} />
      ) : (
        <ComponentsBanner
          missing={missing}
          usesCloud={inCloud.embedding || inCloud.superres}
          downloads={downloads}
        />
      )}
      <div className="grid grid-cols-2 gap-3">
        <LibraryRow root={libraryRoot} onNavigate={onNavigate} />
        {FEATURES.map((feature) => (
          <FeatureCard
            key={feature.moduleId}
            feature={feature}
            ready={!missing.includes(feature.kind)}
            isOnHost={feature.kind === hostKind}
            isCloud={inCloud[feature.kind]}
            downloads={downloads}
          >
            {feature.moduleId === "labels" && !hostKind && (
              <TextLabelling
                ready={!!status?.embedding.textAvailable}
                isCloud={inCloud.embedding}
                downloads={downloads}
              />
            )}
          </FeatureCard>
        ))}
      </div>
      <div className="flex items-center gap-3">
        <Button size="sm" onClick={() => attempt(load)}>
          ↻ 重新检测状态
        </Button>
        <Hint>所有计算默认在本机完成；不开启云服务，图片就不会上传。</Hint>
      </div>
      <Folded summary="自检诊断信息（功能异常时展开，可复制给技术支持）">
        <p className="font-mono text-xs whitespace-pre-line text-gray-400 wrap-anywhere">
          {diagnosticLines({ libraryRoot, ...status, removeBg }).join("\n")}
        </p>
      </Folded>
    </TabFrame>
  );
}

function LibraryBanner({ onChoose }: { onChoose: () => void }) {
  const action = (
    <Button variant="primary" onClick={onChoose}>
      去选择
    </Button>
  );
  return (
    <Notice tone="warning" title="第一步：选择图库文件夹" action={action}>
      这是入库前必须做的配置——告诉软件图片归档到哪里。
    </Notice>
  );
}

function ComponentsBanner({
  missing,
  usesCloud,
  downloads,
}: {
  missing: ComponentKind[];
  usesCloud: boolean;
  downloads: ComponentDownload;
}) {
  if (missing.length === 0 && usesCloud) {
    return <Notice title="所有功能已配置">云端服务的密钥未经验证，有误会在使用时报错。</Notice>;
  }
  if (missing.length === 0) {
    return (
      <Notice tone="success" title="所有功能已就绪">
        图库已配置，四个智能功能都可以直接使用。
      </Notice>
    );
  }
  const isBusy = downloads.busyKind !== null;
  const action = (
    <Button variant="primary" disabled={isBusy} onClick={() => downloads.downloadAll(missing)}>
      {isBusy ? "下载中…" : "一键全部下载"}
    </Button>
  );
  return (
    <Notice tone="warning" title={`${missing.length} 个功能还没准备好`} action={action}>
      <p>{`待下载：${missing.map((kind) => COMPONENT_NAMES[kind]).join("、")}。一次性下载，之后免费、离线使用。`}</p>
      {missing.includes("removebg") && <p>{REMOVEBG_LICENCE_NOTE}</p>}
      <DownloadProgressBar progress={downloads.progress} />
    </Notice>
  );
}

function LibraryRow({ root, onNavigate }: { root: string; onNavigate: Navigate }) {
  const status = useRemoteStore((state) => state.status);
  const isPartner = isPartnerMachine(status);
  const place = isPartner ? `在主机「${status?.serverInfo?.serverName ?? status?.baseUrl}」上` : root;
  return (
    <div className="card col-span-2 flex items-center gap-3 px-4 py-2.5">
      <h2 className="flex shrink-0 items-center gap-2 font-semibold">
        <IconArchive className="text-gray-500" />
        图库文件夹
      </h2>
      <p title={place} className="flex-1 truncate text-xs text-gray-400">
        {place || "尚未选择"}
      </p>
      {isPartner ? (
        <Button size="sm" onClick={() => onNavigate("collab")}>
          查看连接
        </Button>
      ) : (
        <Button size="sm" onClick={() => onNavigate("gallery", "location")}>
          {root ? "更改" : "去选择"}
        </Button>
      )}
    </div>
  );
}

interface FeatureCardProps {
  feature: Feature;
  ready: boolean;
  isOnHost: boolean;
  isCloud: boolean;
  downloads: ComponentDownload;
  /** Beside the link, once the feature is ready. */
  children?: ReactNode;
}

function FeatureCard({ feature, ready, isOnHost, isCloud, downloads, children }: FeatureCardProps) {
  const { busyKind, progress, download } = downloads;
  const isLoading = busyKind === feature.kind;

  return (
    <section aria-label={feature.title} className="card flex flex-col gap-2 p-4">
      <div className="flex items-center justify-between gap-2">
        <h2 className="flex items-center gap-2 font-semibold">
          <ModuleIcon icon={feature.moduleId} className="size-4 text-gray-500" />
          {feature.title}
        </h2>
        <StateBadge {...{ feature, ready, isOnHost, isCloud }} />
      </div>
      <p className="flex-1 text-xs text-gray-400">{feature.description}</p>
      {!ready && feature.kind === "removebg" && <Hint warning>{REMOVEBG_LICENCE_NOTE}</Hint>}
      {ready ? (
        <div className="flex min-h-7 flex-wrap items-center justify-between gap-x-2 text-xs">
          <a href={`#/${feature.moduleId}`} className="button button-link">
            {feature.linkText}
          </a>
          {children}
        </div>
      ) : (
        <div className="flex items-center gap-3">
          <Button size="sm" disabled={busyKind !== null} onClick={() => download(feature.kind)}>
            {isLoading ? "下载中…" : feature.downloadText}
          </Button>
          {isLoading && <DownloadProgressBar progress={progress} />}
        </div>
      )}
    </section>
  );
}

function StateBadge({ feature, ready, isOnHost, isCloud }: Omit<FeatureCardProps, "downloads" | "children">) {
  if (isOnHost) return <Badge>由主机完成</Badge>;
  if (!ready) return <Badge tone="warning">{feature.missingText}</Badge>;
  return isCloud ? <Badge>云端 · 密钥未经验证</Badge> : <Badge tone="success">{feature.readyText}</Badge>;
}

function TextLabelling(props: { ready: boolean; isCloud: boolean; downloads: ComponentDownload }) {
  const { ready, isCloud, downloads } = props;
  if (ready) return <span className="text-success">✓ 一句话打标已启用</span>;
  // The download serves the local model only.
  if (isCloud) return null;
  return (
    <Button
      variant="link"
      className="text-warning"
      disabled={downloads.busyKind !== null}
      onClick={downloads.downloadZeroShot}
    >
      {downloads.busyKind === "embedding" ? "下载中…" : "启用「一句话打标」（可选，约 62MB）"}
    </Button>
  );
}
