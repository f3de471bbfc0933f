// This module's index is loaded with the window. The code of its views waits until they are first shown.

import { lazyComponent } from "@renderer/components/lazy-component";
import { useState } from "react";
import type { GalleryBelow } from "./gallery-below";
import { useImportWorkbench } from "./workbench-store";

const Nothing = () => null;
const Workbench = lazyComponent(async () => (await import("./workbench")).Workbench, Nothing);

/** Once it has been opened it stays mounted: closing only minimises it. */
export function ImportWorkbench({ gallery }: { gallery: GalleryBelow }) {
  const open = useImportWorkbench((state) => state.open);
  const [wasOpened, setWasOpened] = useState(false);
  if (open && !wasOpened) setWasOpened(true);
  return wasOpened && <Workbench gallery={gallery} />;
}

export const ImportSummaryView = lazyComponent(
  async () => (await import("./summary-dialog")).SummaryDialog,
  Nothing,
);
