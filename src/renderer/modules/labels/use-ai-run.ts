import { usePending } from "@renderer/lib/requests/use-pending";
import { setPageDirty } from "@renderer/stores/page-dirty-store";
import type { AiRunSummary } from "@shared/types";
import { useState } from "react";
import type { LabelActions, LabelsData } from "./use-labels";

/** A run of the labeller over the whole library, and the strictness that the next one will use. */
export function useAiRun(settings: LabelsData["settings"], actions: LabelActions) {
  const [summary, setSummary] = useState<AiRunSummary | null>(null);
  // Only a run saves the slider. Every load brings new `settings`, and with them the saved value back.
  const [slider, setSlider] = useState({ settings, threshold: settings.threshold });
  const { threshold } = slider.settings === settings ? slider : settings;

  const run = usePending(async () => {
    setSummary(null);
    // A run is no task, so nothing else would keep the page mounted until its result arrives.
    setPageDirty("labels", true);
    await actions.runAi(threshold, setSummary);
    setPageDirty("labels", false);
  });

  return {
    threshold,
    setThreshold: (moved: number) => setSlider({ settings, threshold: moved }),
    isRunning: run.isPending,
    start: run.start,
    summary,
  };
}
