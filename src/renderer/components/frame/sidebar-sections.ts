import { partnerRedirect } from "@renderer/lib/requests/partner-mode";
import type { RemoteStatus } from "@shared/api";
import type { AppModuleDefinition, NavGroup } from "@shared/module";

interface SidebarSection {
  /** Null for the home entry, which stands above the groups. */
  title: string | null;
  modules: AppModuleDefinition[];
}

const NAV_GROUPS: { group: NavGroup; title: string }[] = [
  { group: "cleanup", title: "素材清理" },
  { group: "edit", title: "图片加工" },
  { group: "library", title: "我的图库" },
];

export function sidebarSections(
  modules: AppModuleDefinition[],
  status: RemoteStatus | null,
): SidebarSection[] {
  const visible = modules.filter(({ id, navHidden }) => !navHidden && !partnerRedirect(id, status));
  return [
    { title: null, modules: visible.filter(({ id }) => id === "home") },
    ...NAV_GROUPS.map(({ group, title }) => ({
      title,
      modules: visible.filter(({ navGroup }) => navGroup === group),
    })),
  ].filter((section) => section.modules.length > 0);
}
