import { ipcEvents } from "@main/ipc";
import { embeddingService } from "@main/services/embedding";
import type { CapabilityStatus, SuperResCapability } from "@shared/types";

const NO_SUPER_RES: SuperResCapability = {
  available: false,
  modelId: "",
  scales: [],
  maxInputEdge: 0,
  minInputEdge: 0,
  device: "cpu",
  reason: "当前版本尚未提供高清放大",
};

/** What the pages go by when they enable or disable a module that needs a model. */
export function capabilityStatus(): CapabilityStatus {
  return { embedding: embeddingService.getCapability(), superRes: NO_SUPER_RES };
}

export function announceCapabilities(): void {
  ipcEvents.emit("capabilities:changed", capabilityStatus());
}
