// Metadata that has been typed but not saved. A save is refused while an import runs, and by then the user may
// have opened another image; the text waits here until its image is opened again.

import { setPageDirty } from "@renderer/stores/page-dirty-store";
import { onLibraryChange } from "@renderer/stores/remote-store";
import type { ImageMeta } from "@shared/types";
import { create } from "zustand";

const useMetaDrafts = create<Record<string, string | undefined>>(() => ({}));

useMetaDrafts.subscribe((drafts) =>
  setPageDirty(
    "gallery:texts",
    Object.values(drafts).some((text) => text !== undefined),
  ),
);
onLibraryChange(() => useMetaDrafts.setState({}, true));

/** A field is under edit for as long as it has a draft. */
export function useMetaDraft(imageId: number, field: keyof ImageMeta) {
  const key = `${imageId} ${field}`;
  const draft = useMetaDrafts((drafts) => drafts[key]);
  const setDraft = (text: string | undefined) => useMetaDrafts.setState({ [key]: text });
  /** After a save. What has been typed since it began is still unsaved. */
  const endDraft = (saved: string) => {
    if (useMetaDrafts.getState()[key]?.trim() === saved) setDraft(undefined);
  };
  return { draft, setDraft, endDraft };
}
