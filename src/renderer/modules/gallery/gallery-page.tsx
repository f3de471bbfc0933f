import { type GalleryBelow, ImportFab, ImportSummaryView, ImportWorkbench } from "@renderer/modules/import";
import { useState } from "react";
import { BatchDialogs } from "./batch/batch-dialogs";
import { ImageDetailPanel } from "./detail/detail-panel";
import { FilterBar } from "./filter-bar/filter-bar";
import { ImageView } from "./grid/image-view";
import { ImportDropZone } from "./import-drop-zone";
import { LevelView } from "./levels/level-view";
import { scopeLabelOf } from "./levels/rules";
import { hidesImportButton, type Panel, Panels } from "./panels";
import { ImageSearchPanel } from "./search/search-panel";
import { useGalleryStore } from "./store/gallery-store";
import { GalleryToolbar } from "./toolbar/gallery-toolbar";
import { useBrowsing } from "./use-browsing";
import { useGalleryDataLoading } from "./use-data-loading";
import { useFreshGallery } from "./use-fresh-gallery";
import { exportRenamedFromSummary, useGalleryImportSummary } from "./use-import-summary";

export function GalleryPage() {
  const data = useGalleryDataLoading();
  useFreshGallery();
  const browsing = useBrowsing();
  const { level, showImageList, openImageId, search, batch } = browsing;
  const [panel, setPanel] = useState<Panel | null>(null);
  const [belowWorkbench] = useState<GalleryBelow>(() => ({
    place: () => useGalleryStore.getState().nav,
    goTo: (place) => useGalleryStore.getState().setNav(place),
    create(level, place) {
      useGalleryStore.getState().setNav(place);
      setPanel({ kind: "create", level });
    },
  }));
  const { summaryModal, setSummaryModal } = useGalleryImportSummary();
  const scopeLabel = scopeLabelOf(level, data.place);
  const showsImportButton = !browsing.selection.selectMode && !hidesImportButton(panel);

  return (
    <div className="flex h-full">
      <ImportDropZone paused={search.searchOpen}>
        <GalleryToolbar
          place={data.place}
          scopeLabel={scopeLabel}
          browsing={browsing}
          onOpenPanel={setPanel}
          onOpenSummary={setSummaryModal}
        />
        <FilterBar data={data} />
        {search.searchOpen && <ImageSearchPanel search={search} />}
        {level && !showImageList ? (
          <LevelView level={level} data={data} onOpenPanel={setPanel} />
        ) : (
          <ImageView scopeLabel={scopeLabel} browsing={browsing} />
        )}
        {showsImportButton && <ImportFab />}
      </ImportDropZone>
      {openImageId !== null && (
        <ImageDetailPanel
          imageId={openImageId}
          libraryLabels={data.labels}
          onChanged={browsing.showChange}
          onClose={browsing.closeImage}
        />
      )}
      <BatchDialogs ops={batch} labels={data.labels} />
      <Panels panel={panel} place={data.place} onChange={setPanel} />
      <ImportWorkbench gallery={belowWorkbench} />
      {summaryModal && (
        <ImportSummaryView
          summary={summaryModal}
          onExport={() => exportRenamedFromSummary(summaryModal)}
          onClose={() => setSummaryModal(null)}
        />
      )}
    </div>
  );
}
