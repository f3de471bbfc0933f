import type { ComponentType } from "react";
import type { TaskType } from "./types";

/** All that the window knows of a feature page: sidebar, routes and page loading are built from these. */
export interface AppModuleDefinition {
  id: ModuleId;
  title: string;
  icon: IconName;
  route: string;
  /** Left out of the sidebar; the route still works. */
  navHidden?: boolean;
  /** Absent for home, which stands above the groups. */
  navGroup?: NavGroup;
  /** While one of these runs, the page stays mounted, or its result would be lost. */
  awaits: TaskType[];
  /** The list of running tasks leads here from these. */
  follows: TaskType[];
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

/** `components/module-icon` draws them. */
export type IconName = ModuleId | "manual" | "feedback" | "settings";

export type NavGroup = "cleanup" | "edit" | "library";

export type Capability = "embedding";
