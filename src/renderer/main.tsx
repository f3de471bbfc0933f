import "@renderer/modules/index";
import { startFirstLoads } from "@renderer/lib/first-loads";
import { hasBridge, MISSING_BRIDGE_NOTICE } from "@renderer/lib/missing-bridge";
import { startNavigation } from "@renderer/lib/navigation";
import { watchConnection } from "@renderer/lib/partner-mode";
import { captureUncaughtErrors } from "@renderer/lib/uncaught-errors";
import { createRoot } from "react-dom/client";
import { App } from "./app";

const root = document.getElementById("root") as HTMLElement;

captureUncaughtErrors();
if (hasBridge()) {
  startNavigation();
  watchConnection();
  void startFirstLoads();
  createRoot(root).render(<App />);
} else {
  root.innerHTML = MISSING_BRIDGE_NOTICE;
}
