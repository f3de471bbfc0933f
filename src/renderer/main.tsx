/*
 * Boots the window: with the bridge present it starts navigation, the connection watch and the
 * first loads and then renders the app, otherwise it puts a fixed notice into the root element.
 * The loads and the resumed downloads are not awaited, so the first render does not wait for them
 * to complete.
 */
import "@renderer/modules/index";
import { resumeDownloads } from "@renderer/components/download";
import { startFirstLoads } from "@renderer/lib/boot/first-loads";
import { hasBridge, MISSING_BRIDGE_NOTICE } from "@renderer/lib/boot/missing-bridge";
import { captureUncaughtErrors } from "@renderer/lib/boot/uncaught-errors";
import { guardDoubleClicks } from "@renderer/lib/double-click";
import { askBeforeLeaving } from "@renderer/lib/navigation/leave-question";
import { startNavigation } from "@renderer/lib/navigation/navigation";
import { watchConnection } from "@renderer/lib/requests/partner-mode";
import { createRoot } from "react-dom/client";
import { App } from "./app";

const root = document.getElementById("root") as HTMLElement;

// Stands before the bridge check, so that it is in place on both branches.
captureUncaughtErrors();
if (hasBridge()) {
  guardDoubleClicks();
  startNavigation();
  askBeforeLeaving();
  watchConnection();
  void startFirstLoads();
  void resumeDownloads();
  createRoot(root).render(<App />);
} else {
  root.innerHTML = MISSING_BRIDGE_NOTICE;
}
