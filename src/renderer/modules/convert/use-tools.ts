import { useLatest } from "@renderer/lib/hooks/use-latest";
import { useStoredPreference } from "@renderer/lib/hooks/use-stored-preference";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { useCallback, useState } from "react";
import { parseToolbarPrefs, TOOLBAR_PREFS_KEY, type ToolbarPrefs } from "./preferences";
import { FIRST_SHAPE_PARAMS, type ShapeParams } from "./shapes/rules";

export type Tools = ReturnType<typeof useTools>;

interface Remembered extends ShapeParams {
  toolbarBg: string;
  /** Becomes a setting with the first export into it. */
  chosenOutputDir?: string;
}

/** How toolbar and export bar are set. `prefs` outlive the window; what is `remembered` outlives a session. */
export function useTools() {
  const [prefs, storePrefs] = useStoredPreference(TOOLBAR_PREFS_KEY, parseToolbarPrefs, JSON.stringify);
  const latestPrefs = useLatest(prefs);
  const [remembered, setRemembered] = useState<Remembered>({ ...FIRST_SHAPE_PARAMS, toolbarBg: "#ffffff" });
  const lastOutputDir = useSettingsStore(({ settings }) => settings?.lastConvertOutputDir);

  const remember = useCallback(
    (patch: Partial<Remembered>) => setRemembered((now) => ({ ...now, ...patch })),
    [],
  );
  return {
    prefs,
    setPrefs: (patch: Partial<ToolbarPrefs>) => storePrefs({ ...latestPrefs.current, ...patch }),
    remembered,
    remember,
    outputDir: remembered.chosenOutputDir ?? lastOutputDir ?? "",
    chooseOutputDir: (chosenOutputDir: string) => remember({ chosenOutputDir }),
  };
}
