import { ipcEvents } from "@main/ipc";
import { embeddingService } from "@main/services/embedding";
import { superResService } from "@main/services/superres";
import type { CapabilityStatus } from "@shared/types";

/** What the pages go by when they enable or disable a module that needs a model. */
export function capabilityStatus(): CapabilityStatus {
  return { embedding: embeddingService.getCapability(), superRes: superResService.getCapability() };
}

export function announceCapabilities(): void {
  ipcEvents.emit("capabilities:changed", capabilityStatus());
}
