import { invokeLocal } from "@renderer/lib/requests/invoke-local";
import { create } from "zustand";
import { isPartnerMachine, useIsPartnerMachine } from "./remote-store";
import { useSettingsStore } from "./settings-store";

interface LibraryFolderState {
  /** The library's folder, for as long as it is not there: its drive may be unplugged. */
  missingRoot: string | null;
  /** Another computer that has it open, which keeps this one from changing anything. */
  openOn: string | null;
}

const RECHECK_MS = 3000;

export const useLibraryFolderStore = create<LibraryFolderState>(() => ({ missingRoot: null, openOn: null }));

/** Whether there is still a folder to choose. A partner's designs lie in its host's. */
export function useLacksLibraryFolder(): boolean {
  const isPartner = useIsPartnerMachine();
  return useSettingsStore(({ settings }) => settings?.libraryRoot === "") && !isPartner;
}

let watch: Promise<void> | undefined;

/** Completes as soon as the folder is there, or when none is needed. To be called whenever it may be gone. */
export function libraryFolderIsThere(): Promise<void> {
  watch ??= watchFolder().finally(() => (watch = undefined));
  return watch;
}

async function watchFolder(): Promise<void> {
  for (;;) {
    const missingRoot = await findMissingRoot();
    useLibraryFolderStore.setState({ missingRoot });
    if (!missingRoot) return;
    await new Promise((resolve) => setTimeout(resolve, RECHECK_MS));
  }
}

async function findMissingRoot(): Promise<string | null> {
  if (isPartnerMachine()) return null;
  const status = await invokeLocal("library:status").catch(() => null);
  return status?.configured && !status.exists ? status.root : null;
}

/** Learns of it now, and of every change from now on. */
export async function watchOtherComputers(): Promise<void> {
  const show = (openOn: string | null) => useLibraryFolderStore.setState({ openOn });
  window.api.on("library:open-elsewhere", ({ computer }) => show(computer));
  const status = await invokeLocal("library:status").catch(() => null);
  if (status?.openOn) show(status.openOn);
}
