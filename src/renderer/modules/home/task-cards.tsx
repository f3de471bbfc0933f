/*
 * Draws the workbench's cards, one for each stage of work, from a table of texts and action
 * components. TaskCard looks its stage up and supplies the common frame, while the actions decide
 * for themselves which buttons to show. Most of them lead into modules through the pills and
 * tiles, which handle closed modules on their own.
 */
import { IconArchive, IconCleanup, type IconComponent, IconEdit } from "@renderer/components/icons";
import { Button } from "@renderer/components/ui";
import { useLacksLibraryFolder } from "@renderer/stores/library-folder-store";
import { openSettings } from "@renderer/stores/ui-store";
import type { OnboardingIntent } from "@shared/ipc";
import type { ComponentType } from "react";
import { ModulePill, ModuleTile } from "./module-links";

interface CardContent {
  Icon: IconComponent;
  title: string;
  description: string;
  /**
   * A component and not a finished element, so that it can call hooks of its own, as
   * ArchiveActions does.
   */
  Actions: ComponentType;
}

/**
 * The Record type demands a card for every intent, so a new intent does not compile until it has
 * one here. The action components stand further down, which works because function declarations
 * are hoisted.
 */
const CARDS: Record<OnboardingIntent, CardContent> = {
  cleanup: {
    Icon: IconCleanup,
    title: "素材清理",
    description: "新下载或 AI 生成的一批图，先找重复、再做风险自检，避免重复劳动和上架风险。",
    Actions: CleanupActions,
  },
  edit: {
    Icon: IconEdit,
    title: "图片加工",
    description: "点开任意一个工具，拖入文件夹即可批量处理。",
    Actions: EditActions,
  },
  archive: {
    Icon: IconArchive,
    title: "归档编货号",
    description: "把成品按 店铺 → 品类 → 分组 存进图库，编写货号，随时以图搜图复用旧素材。",
    Actions: ArchiveActions,
  },
};

export function TaskCard({ stage }: { stage: OnboardingIntent }) {
  // Icon and Actions keep their capitals because JSX would take lowercase names for HTML tags.
  const { Icon, title, description, Actions } = CARDS[stage];
  return (
    <section aria-label={title} className="card flex flex-col rounded-xl p-5 shadow-control">
      <span className="flex size-10 items-center justify-center rounded-lg bg-accent-soft text-accent">
        <Icon className="size-5" />
      </span>
      <h2 className="mt-4 text-base font-semibold">{title}</h2>
      <p className="mt-1 text-gray-400 wrap-anywhere lg:break-keep">{description}</p>
      <div className="mt-auto flex flex-col gap-2 pt-6">
        <Actions />
      </div>
    </section>
  );
}

function CleanupActions() {
  return (
    <>
      <ModulePill id="dedupe" label="开始图片去重" primary />
      <ModulePill id="infringement" label="侵权自检" />
    </>
  );
}

/**
 * Rows of equal height keep the four tiles alike when one hint wraps.
 */
function EditActions() {
  return (
    <div className="grid auto-rows-fr grid-cols-2 gap-2">
      <ModuleTile id="convert" label="裁剪与尺寸" hint="改尺寸/排版/转格式" />
      <ModuleTile id="removebg" label="一键抠图" hint="去背景，输出透明图" />
      <ModuleTile id="superres" label="高清放大" hint="小图放大变清晰" />
      <ModuleTile id="compress" label="图片压缩" hint="控制文件大小" />
    </div>
  );
}

function ArchiveActions() {
  // Without a library folder the two pills are replaced by a way to choose one. The hook runs on
  // each render, so the pills come back once the folder is set.
  if (!useLacksLibraryFolder()) {
    return (
      <>
        <ModulePill id="gallery" label="打开图库" primary />
        <ModulePill id="labels" label="标签管理" />
      </>
    );
  }
  return (
    <>
      <Button pill size="lg" variant="primary" onClick={() => openSettings("gallery", "location")}>
        选择图库文件夹
      </Button>
      {/* As high as a pill, so that the main actions of the cards stand in one line. */}
      <p className="flex h-9 items-center justify-center text-center text-xs break-keep text-gray-500">
        只用去重或修图可以先不设置，需要归档时再建图库。
      </p>
    </>
  );
}
