import { Button, Loading } from "@renderer/components/ui";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { useUIStore } from "@renderer/stores/ui-store";
import type { AppSettings } from "@shared/types";
import { clsx } from "clsx";
import { ChevronLeft } from "lucide-react";
import { type ComponentType, useLayoutEffect, useState } from "react";
import {
  AI_SUBS,
  GALLERY_SUBS,
  MAIN_CATEGORIES,
  type MainCategory,
  moveTo,
  type Navigate,
  type Place,
  queryOf,
} from "./places";
import { AboutTab } from "./tabs/about-tab";
import { AppearanceTab } from "./tabs/appearance-tab";
import { CategoriesTreePage } from "./tabs/categories/categories-tree-page";
import { CollabTab } from "./tabs/collab/collab-tab";
import { EmbeddingTab } from "./tabs/embedding-tab";
import { InfringementTab } from "./tabs/infringement-tab";
import { LibraryTab } from "./tabs/library-tab";
import { OverviewTab } from "./tabs/overview-tab";
import { RemoveBgTab } from "./tabs/removebg-tab";
import { SegmentTab } from "./tabs/segment-tab";
import { SuperResTab } from "./tabs/superres-tab";
import { CapsuleNav } from "./widgets";

const VIEWS = {
  overview: OverviewTab,
  location: LibraryTab,
  structure: CategoriesTreePage,
  dedupe: EmbeddingTab,
  superres: SuperResTab,
  removebg: RemoveBgTab,
  segment: SegmentTab,
  infringement: InfringementTab,
  collab: CollabTab,
  appearance: AppearanceTab,
  help: AboutTab,
} satisfies Record<string, ComponentType<{ settings: AppSettings; onNavigate: Navigate }>>;

export function SettingsPage({ onBack }: { onBack: () => void }) {
  const settings = useSettingsStore((state) => state.settings);
  const [{ category, aiSub, gallerySub }, navigate] = usePlace();
  // The structure is edited on the host.
  const isPartner = useIsPartnerMachine();
  const gallerySubs = GALLERY_SUBS.filter(({ id }) => !isPartner || id === "location");
  const galleryView = isPartner ? "location" : gallerySub;
  const View = VIEWS[category === "ai" ? aiSub : category === "gallery" ? galleryView : category];

  return (
    <div className="flex h-full">
      <CategoryColumn current={category} onChoose={navigate} onBack={onBack} />
      <div className="flex min-w-0 flex-1 flex-col">
        {category === "ai" && (
          <CapsuleNav items={AI_SUBS} active={aiSub} onChange={(sub) => navigate("ai", sub)} />
        )}
        {category === "gallery" && (
          <CapsuleNav items={gallerySubs} active={galleryView} onChange={(sub) => navigate("gallery", sub)} />
        )}
        {settings ? <View settings={settings} onNavigate={navigate} /> : <Loading />}
      </div>
    </div>
  );
}

function usePlace(): [Place, Navigate] {
  const { pendingSettingsTab, pendingSettingsSub, setPendingSettingsTab, setPendingSettingsSub } =
    useUIStore();
  const [place, setPlace] = useState<Place>(() => ({
    category: "overview",
    aiSub: "dedupe",
    gallerySub: useSettingsStore.getState().settings?.libraryRoot ? "structure" : "location",
  }));
  const navigate: Navigate = (category, sub) => setPlace((from) => moveTo(from, category, sub));

  useLayoutEffect(() => {
    setPlace((from) => moveTo(from, pendingSettingsTab, pendingSettingsSub));
    setPendingSettingsTab(null);
    setPendingSettingsSub(null);
  }, [pendingSettingsTab, pendingSettingsSub, setPendingSettingsTab, setPendingSettingsSub]);

  useLayoutEffect(() => {
    if (queryOf(window.location.hash).get("edit")) setPlace((from) => moveTo(from, "gallery", "structure"));
  }, []);

  return [place, navigate];
}

function CategoryColumn(props: { current: MainCategory; onChoose: Navigate; onBack: () => void }) {
  const { current, onChoose, onBack } = props;
  return (
    <nav aria-label="设置" className="flex w-48 shrink-0 flex-col gap-0.5 border-r bg-sunken p-2">
      <Button
        variant="ghost"
        title="返回主页面"
        className="mb-3 justify-start pl-1.5"
        onClick={() => onBack()}
      >
        <ChevronLeft className="size-4" />
        返回
      </Button>
      {MAIN_CATEGORIES.map(({ id, label }) => (
        <Button
          key={id}
          variant="ghost"
          aria-current={id === current ? "page" : undefined}
          className={clsx("justify-start", id === current ? "bg-selected text-gray-100" : "font-normal")}
          onClick={() => onChoose(id)}
        >
          {label}
        </Button>
      ))}
    </nav>
  );
}
