import type { DesktopShell } from "./desktop-shell";

export type * from "./desktop-shell";

/** The shell of this process. The entry installs it first; read it inside functions, not while loading. */
export let shell: DesktopShell;

export function installShell(desktopShell: DesktopShell): void {
  shell = desktopShell;
}
