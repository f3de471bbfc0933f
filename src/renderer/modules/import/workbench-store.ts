// The draft of the next import. It lives outside the workbench, so that it survives minimising and the
// unmounting of the gallery page.

import type { PickerValue } from "@renderer/components/structure";
import type { PreviewItem } from "@renderer/lib/intake/intake";
import { onLibraryChange } from "@renderer/stores/remote-store";
import { create } from "zustand";
import type { FolderCsv } from "./intake/folder-csv";

/** Files dropped on the gallery page. The id always changes, so the same files can be dropped again. */
interface DropTicket {
  id: number;
  files: File[];
}

interface ImportDraft {
  items: PreviewItem[];
  /** The length of `items`. */
  draftCount: number;
  /** The paths of the ticked items. */
  checked: Set<string>;
  picker: PickerValue;
  csv: FolderCsv[];
}

type Update<T> = T | ((current: T) => T);

interface ImportWorkbenchState extends ImportDraft {
  /** False means minimised: the draft stays. */
  open: boolean;
  dropTicket: DropTicket | null;
  setOpen(open: boolean): void;
  setItems(update: Update<PreviewItem[]>): void;
  setChecked(update: Update<Set<string>>): void;
  setPicker(picker: PickerValue): void;
  setCsv(csv: FolderCsv[]): void;
  clearDraft(): void;
  ingestFiles(files: File[]): void;
  consumeDrop(): void;
}

let lastTicketId = 0;

export const useImportWorkbench = create<ImportWorkbenchState>((set, get) => ({
  ...emptyDraft(),
  open: false,
  dropTicket: null,

  setOpen: (open) => set({ open }),
  setItems(update) {
    const items = typeof update === "function" ? update(get().items) : update;
    set({ items, draftCount: items.length });
  },
  setChecked: (update) => set({ checked: typeof update === "function" ? update(get().checked) : update }),
  setPicker: (picker) => set({ picker }),
  setCsv: (csv) => set({ csv }),
  clearDraft: () => set(emptyDraft()),
  ingestFiles: (files) => set({ open: true, dropTicket: { id: ++lastTicketId, files } }),
  consumeDrop: () => set({ dropTicket: null }),
}));

// The files are this machine's and may stay, but the target's ids would name another library's group.
onLibraryChange(() => useImportWorkbench.setState({ picker: emptyDraft().picker }));

export function hasImportDraft(): boolean {
  const { items, checked, csv } = useImportWorkbench.getState();
  return items.length > 0 || checked.size > 0 || csv.length > 0;
}

function emptyDraft(): ImportDraft {
  return {
    items: [],
    draftCount: 0,
    checked: new Set(),
    picker: { storeId: null, categoryId: null, groupId: null },
    csv: [],
  };
}
