import { ModuleIcon } from "@renderer/components/module-icon";
import { Tooltip } from "@renderer/components/ui";
import { navigate, useNavigationStore } from "@renderer/lib/navigation/navigation";
import { moduleRegistry } from "@renderer/modules/registry";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useRemoteStore } from "@renderer/stores/remote-store";
import type { AppModuleDefinition } from "@shared/module";
import { SidebarButton } from "./sidebar-button";
import { sidebarSections } from "./sidebar-sections";

export function SidebarNav({ collapsed }: { collapsed: boolean }) {
  const status = useRemoteStore((state) => state.status);
  return (
    <nav className="min-h-0 grow overflow-x-hidden overflow-y-auto px-2 pb-2">
      {sidebarSections(moduleRegistry.list(), status).map(({ title, modules }) => (
        <div key={title} className="flex flex-col gap-0.5">
          {title && (
            <div className="mt-3 flex h-6 low:mt-1 low:h-5 items-center px-3 text-2xs font-medium text-gray-500 select-none">
              {collapsed ? <hr className="mb-3 w-4 shrink-0 border-gray-700" /> : title}
            </div>
          )}
          {modules.map((definition) => (
            <ModuleEntry key={definition.id} definition={definition} collapsed={collapsed} />
          ))}
        </div>
      ))}
    </nav>
  );
}

function ModuleEntry({ definition, collapsed }: { definition: AppModuleDefinition; collapsed: boolean }) {
  const { id, title, icon, requires } = definition;
  const isCurrent = useNavigationStore((state) => state.route === id);
  const available = useCapabilityStore((state) => moduleRegistry.isAvailable(definition, state.has));
  const hint = available ? title : `依赖能力不可用（${requires.join(", ")}）`;

  return (
    <Tooltip text={hint} placement="right">
      <SidebarButton
        icon={<ModuleIcon icon={icon} />}
        text={title}
        compact={collapsed}
        active={isCurrent}
        aria-label={hint}
        aria-current={isCurrent ? "page" : undefined}
        disabled={!available}
        onClick={() => navigate(id)}
      />
    </Tooltip>
  );
}
