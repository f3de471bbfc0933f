import { hasBleed, normalizeBleed } from "@shared/bleed";
import { ZERO_BLEED } from "@shared/constants";
import type { BleedSpec, ConvertSession } from "@shared/types";
import { useState } from "react";

export type SessionBleed = ReturnType<typeof useSessionBleed>;

/** The bleed of this session's exports. It begins as the preset's, and is never written back to it. */
export function useSessionBleed(session: ConvertSession | null) {
  const [state, setState] = useState(() => firstState(session));
  if (state.session !== session) setState(firstState(session));
  const { spec, isIncluded } = state;
  const isAvailable = hasBleed(spec);

  return {
    spec,
    /** Whether a side is above 0. */
    isAvailable,
    isIncluded,
    isLeftOut: isAvailable && !isIncluded,
    /** What the boards show and the export gets. */
    exported: isIncluded ? spec : ZERO_BLEED,
    change: (patch: Partial<BleedSpec>) =>
      setState({ ...state, spec: normalizeBleed({ ...spec, ...patch }) }),
    setIncluded: (isIncluded: boolean) => setState({ ...state, isIncluded }),
  };
}

function firstState(session: ConvertSession | null) {
  const spec = normalizeBleed(session?.bleed);
  return { session, spec, isIncluded: hasBleed(spec) };
}
