import type { ComponentType } from "react";

/** All that the window knows of a feature page: sidebar, routes and page loading are built from these. */
export interface AppModuleDefinition {
  id: ModuleId;
  title: string;
  /** The key of the sidebar icon. */
  icon: string;
  route: string;
  /** Left out of the sidebar; the route still works. */
  navHidden?: boolean;
  /** Absent for home, which stands above the groups. */
  navGroup?: NavGroup;
  /** While one of these is missing, the module is greyed out and cannot be opened. */
  requires: Capability[];
  /** Loads the page the first time it is needed. */
  component: () => Promise<{ default: ComponentType }>;
}

export type ModuleId =
  | "home"
  | "gallery"
  | "import"
  | "dedupe"
  | "infringement"
  | "convert"
  | "superres"
  | "compress"
  | "removebg"
  | "labels"
  | "workflow";

export type NavGroup = "cleanup" | "edit" | "library";

export type Capability = "embedding";
