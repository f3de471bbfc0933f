// The workbench's ways into a module. One that cannot be opened keeps its place and says why.

import { IconArrowRight } from "@renderer/components/icons";
import { ModuleIcon } from "@renderer/components/module-icon";
import { Button } from "@renderer/components/ui";
import { moduleRegistry } from "@renderer/modules/registry";
import { useRemoteStore } from "@renderer/stores/remote-store";
import type { AppModuleDefinition, ModuleId } from "@shared/module";
import { clsx } from "clsx";
import { closedReason } from "./rules";

const CLOSED = "bg-hover text-gray-500";

/**
 * A closed module gets a plain disabled button instead of the pill, with the reason beside its
 * label. `primary` then makes no difference.
 */
export function ModulePill({ id, label, primary }: { id: ModuleId; label: string; primary?: boolean }) {
  const closed = useClosedReason(id);
  if (closed) {
    return (
      <button type="button" disabled className={clsx("h-9 rounded-full", CLOSED)}>
        {label} <span className="ml-1 text-2xs">{closed}</span>
      </button>
    );
  }
  return (
    <Button pill size="lg" variant={primary ? "primary" : "secondary"} onClick={() => goToModule(id)}>
      {label}
    </Button>
  );
}

/**
 * Keeps one button for both states and puts the reason where the hint would stand, so that a tile
 * in the grid does not lose its text or its place.
 */
export function ModuleTile({ id, label, hint }: { id: ModuleId; label: string; hint: string }) {
  const closed = useClosedReason(id);
  return (
    <button
      type="button"
      disabled={closed !== null}
      className={clsx(
        "flex flex-col gap-0.5 rounded-lg border p-2.5 text-left transition-colors",
        closed
          ? ["border-transparent", CLOSED]
          : "border-gray-700/80 font-medium text-gray-200 shadow-control hover:border-accent hover:text-accent",
      )}
      onClick={() => goToModule(id)}
    >
      {label}{" "}
      <span className={clsx("text-2xs font-normal lg:break-keep", !closed && "text-gray-400")}>
        {closed ?? hint}
      </span>
    </button>
  );
}

/**
 * Unlike the pill and the tile, this entry disappears when its module is closed, as it is only a
 * shortcut.
 */
export function ContinueEntry({ module: { id, icon, title } }: { module: AppModuleDefinition }) {
  if (useClosedReason(id)) return null;
  return (
    <button
      type="button"
      className="card group flex h-12 items-center gap-3 rounded-xl px-5 text-gray-400 transition-colors hover:border-accent"
      onClick={() => goToModule(id)}
    >
      <ModuleIcon icon={icon} />
      <span className="flex-1 text-left">
        继续上次：<strong className="font-semibold text-gray-100">{title}</strong>
      </span>
      <IconArrowRight className="transition-colors group-hover:text-accent" />
    </button>
  );
}

/**
 * Selects the finished text and not the status, so that a status change which leaves the reason as
 * it was causes no new render.
 */
function useClosedReason(id: ModuleId): string | null {
  return useRemoteStore((state) => closedReason(id, state.status));
}

/** Not through `navigate`: only a choice in the sidebar is remembered as the last module. */
function goToModule(id: ModuleId): void {
  // An id that the registry does not know leaves the address alone.
  const definition = moduleRegistry.get(id);
  // Setting the hash is the whole navigation here, and nothing is written to the storage that the
  // workbench reads its last module from.
  if (definition) window.location.hash = definition.route;
}
