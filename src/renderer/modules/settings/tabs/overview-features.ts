import type { ComponentKind } from "@renderer/components/download";
import type { ModuleId } from "@shared/module";

/** A page that needs a downloaded component. */
export interface Feature {
  moduleId: ModuleId;
  kind: ComponentKind;
  title: string;
  description: string;
  readyText: string;
  missingText: string;
  linkText: string;
  downloadText: string;
}

export const COMPONENT_NAMES: Record<ComponentKind, string> = {
  embedding: "识别组件",
  superres: "高清放大",
  removebg: "一键抠图",
};

export const FEATURES: readonly Feature[] = [
  {
    moduleId: "dedupe",
    kind: "embedding",
    title: "图片去重",
    description: "找出一批新图里相似的、以及和图库已有图片相似的，给你复核。入库本身只跳过完全相同的文件。",
    readyText: "✓ 可直接使用",
    missingText: "需下载组件",
    linkText: "打开去重 →",
    downloadText: "下载识别组件",
  },
  {
    moduleId: "labels",
    kind: "embedding",
    title: "AI 自动打标签",
    description: "按画面内容自动归类。还可以给标签写一句描述（本机组件只认英文），没示例图也能自动打标。",
    readyText: "✓ 可使用",
    missingText: "需下载组件",
    linkText: "打开标签页 →",
    downloadText: "下载识别组件",
  },
  {
    moduleId: "superres",
    kind: "superres",
    title: "高清放大",
    description: "2 / 3 / 4 倍放大低清图案并智能补细节，适合救回分辨率不够的素材。",
    readyText: "✓ 可直接使用",
    missingText: "需下载（约几十 MB）",
    linkText: "打开高清放大 →",
    downloadText: "下载放大组件",
  },
  {
    moduleId: "removebg",
    kind: "removebg",
    title: "一键抠图",
    description: "自动识别图案主体、去掉背景，输出透明 PNG；哪张不满意，可以单独调整。",
    readyText: "✓ 可直接使用",
    missingText: "需下载（约 172 MB）",
    linkText: "打开一键抠图 →",
    downloadText: "下载抠图组件",
  },
];
