import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import type { TaskOutcome } from "@renderer/lib/tasks/follow-task";
import { useTask } from "@renderer/lib/tasks/use-task";
import type { AiRunSummary } from "@shared/types";
import { useState } from "react";
import type { LabelsData } from "./use-labels";

type AiRunOutcome = TaskOutcome<AiRunSummary>;

/** A run of the labeller over the whole library, and the strictness that the next one will use. */
export function useAiRun({
  settings,
  reload,
}: Pick<LabelsData, "settings"> & { reload: () => Promise<unknown> }) {
  const [outcome, setOutcome] = useState<AiRunOutcome | null>(null);
  // Only a run saves the slider. Every load brings new `settings`, and with them the saved value back.
  const [slider, setSlider] = useState({ settings, threshold: settings.threshold });
  const { threshold } = slider.settings === settings ? slider : settings;

  const task = useTask<AiRunSummary>("ai-label", {
    // A cancelled or failed run has left labels, too.
    onEnded: (ended) => attempt(reload).then(() => setOutcome(ended)),
  });

  return {
    threshold,
    setThreshold: (moved: number) => setSlider({ settings, threshold: moved }),
    task,
    start: () => {
      setOutcome(null);
      return task.start(async () => {
        await invoke("labels:set-settings", { threshold });
        return invoke("labels:ai-run", { threshold });
      });
    },
    outcome,
  };
}
