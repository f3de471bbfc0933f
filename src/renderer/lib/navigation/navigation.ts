// The window's address decides the page. Pages navigate by setting it to "#/" and a module id; a query
// after that is the page's own business.

import { useImportWorkbench } from "@renderer/modules/import";
import { moduleRegistry } from "@renderer/modules/registry";
import { useActivePageStore } from "@renderer/stores/active-page-store";
import { canRemoteImport } from "@renderer/stores/remote-store";
import type { ModuleId } from "@shared/module";
import { create } from "zustand";
import { isPageDirty, MAX_KEEP_ALIVE, selectKeepAlive } from "./keep-alive";
import { getNavBlockReason } from "./nav-guard";

/** The settings are no module: they take the whole window and are not kept. */
export type Route = ModuleId | "settings";

interface NavigationState {
  route: Route;
  keptPages: ModuleId[];
  /** Where the settings' back button leads. */
  settingsReturnRoute: Route;
  /** A navigation that a guard stopped, waiting for the user's answer. */
  blocked: { target: Route; message: string } | null;
}

export const useNavigationStore = create<NavigationState>(() => ({
  route: "home",
  keptPages: [],
  settingsReturnRoute: "gallery",
  blocked: null,
}));

/** In local storage: the last module that was entered through the sidebar, for the workbench to offer. */
export const LAST_MODULE_KEY = "app.lastModule";

let nextChangeSkipsGuard = false;

/** Shows the page of the address and follows it from then on. Returns the function that stops following. */
export function startNavigation(): () => void {
  showRoute(parseHash());
  window.addEventListener("hashchange", followAddress);
  return () => window.removeEventListener("hashchange", followAddress);
}

function parseHash(): Route {
  const [id = ""] = window.location.hash.replace(/^#\/?/, "").split("?");
  return isRoute(id) ? id : "home";
}

function isRoute(id: string): id is Route {
  return id === "settings" || moduleRegistry.get(id) !== undefined;
}

export function navigate(target: Route): void {
  const { route } = useNavigationStore.getState();
  if (target === route || askGuard(target) === "blocked") return;
  if (target === "settings") useNavigationStore.setState({ settingsReturnRoute: route });
  else if (target !== "home") localStorage.setItem(LAST_MODULE_KEY, target);
  window.location.hash = `/${target}`;
}

/** A navigation that no guard sees. */
export function systemNavigate(target: Route): void {
  // An unchanged address raises no event, and the pass would be left for the user's next navigation.
  if (window.location.hash === `#/${target}`) return;
  nextChangeSkipsGuard = true;
  window.location.hash = `/${target}`;
}

export function confirmLeave(): void {
  const { route, blocked } = useNavigationStore.getState();
  cancelLeave();
  if (blocked && blocked.target !== route) systemNavigate(blocked.target);
}

export function cancelLeave(): void {
  useNavigationStore.setState({ blocked: null });
}

function followAddress(): void {
  const { route } = useNavigationStore.getState();
  const target = parseHash();
  const skipsGuard = nextChangeSkipsGuard;
  nextChangeSkipsGuard = false;

  if (target === route) return;
  if (!skipsGuard && askGuard(target) === "blocked") systemNavigate(route);
  else showRoute(target);
}

function askGuard(target: Route): "blocked" | "free" {
  const message = getNavBlockReason(useNavigationStore.getState().route);
  if (!message) return "free";
  useNavigationStore.setState({ blocked: { target, message } });
  return "blocked";
}

function showRoute(target: Route): void {
  const route = target === "import" ? redirectToWorkbench() : target;
  useActivePageStore.getState().setActiveRoute(route);
  useNavigationStore.setState(({ keptPages }) => ({
    route,
    keptPages:
      route === "settings" ? keptPages : selectKeepAlive(keptPages, route, MAX_KEEP_ALIVE, isPageDirty),
  }));
}

/** The workbench is a layer of the gallery. Its address is replaced, or going back would lead here again. */
function redirectToWorkbench(): Route {
  history.replaceState(null, "", "#/gallery");
  if (canRemoteImport()) useImportWorkbench.getState().setOpen(true);
  return "gallery";
}
