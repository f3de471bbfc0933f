import { lazyComponent } from "@renderer/components/lazy-component";
import { Loading } from "@renderer/components/ui";
import { usesLibrary } from "@renderer/lib/navigation/keep-alive";
import { navigate, useNavigationStore } from "@renderer/lib/navigation/navigation";
import { PageVisibleContext } from "@renderer/lib/navigation/page-visibility";
import { announceInterruptedTasks } from "@renderer/lib/tasks/interrupted-tasks";
import { moduleRegistry } from "@renderer/modules/registry";
import { loadSettingsPage } from "@renderer/modules/settings";
import { libraryKey, useRemoteStore } from "@renderer/stores/remote-store";
import type { ModuleId } from "@shared/module";
import { type ComponentType, memo, useEffect } from "react";
import { PageBoundary } from "./page-boundary";

/** Every kept page in a full-size box of its own that scrolls; all but the current one are hidden. */
export function PageArea() {
  const route = useNavigationStore((state) => state.route);
  const keptPages = useNavigationStore((state) => state.keptPages);
  const library = useRemoteStore(libraryKey);
  // Text that was marked on one page would stay marked on the next, the sidebar's included.
  useEffect(() => window.getSelection()?.removeAllRanges(), [route]);

  return (
    <main className="min-h-0 flex-1">
      {/* In a fixed order, not that of the visits: an element that is moved loses its scroll positions. */}
      {keptPages.toSorted().map((id) => (
        <div key={id} data-page={id} hidden={id !== route} className="relative h-full overflow-auto">
          <PageVisibleContext value={id === route}>
            {/* What a page holds by id would name other records in another library. */}
            <Page key={usesLibrary(id) ? library : null} id={id} />
          </PageVisibleContext>
        </div>
      ))}
      {route === "settings" && (
        <PageBoundary>
          <SettingsPage onBack={() => navigate(useNavigationStore.getState().settingsReturnRoute)} />
        </PageBoundary>
      )}
    </main>
  );
}

const SettingsPage = lazyComponent(loadSettingsPage, PageLoading);

const Page = memo(function Page({ id }: { id: ModuleId }) {
  const ModulePage = getModuleComponent(id);
  return (
    <PageBoundary>
      <ModulePage />
    </PageBoundary>
  );
});

const pageComponents = new Map<ModuleId, ComponentType>();

function getModuleComponent(id: ModuleId): ComponentType {
  const component = pageComponents.get(id) ?? lazyComponent(() => loadPage(id), PageLoading);
  pageComponents.set(id, component);
  return component;
}

async function loadPage(id: ModuleId): Promise<ComponentType> {
  const definition = moduleRegistry.get(id);
  if (!definition) throw new Error(`未注册模块: ${id}`);
  return (await definition.component()).default;
}

function PageLoading() {
  useEffect(() => void announceInterruptedTasks(), []);
  return <Loading />;
}
