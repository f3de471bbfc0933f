import { invoke } from "@renderer/lib/requests/invoke";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import type { OnboardingIntent } from "@shared/ipc";
import { useEffect, useState } from "react";

/** Onboarding is due only once the main process has said so: a slow or failed answer shuts nobody out. */
export function useOnboarding() {
  const isPartner = useIsPartnerMachine();
  const [completed, setCompleted] = useState(true);

  useEffect(() => {
    if (isPartner) return;
    invoke("first-run:onboarding-status").then(
      (status) => setCompleted(status.completed),
      () => setCompleted(true),
    );
  }, [isPartner]);

  const complete = (intent?: OnboardingIntent) => {
    void invoke("first-run:complete-onboarding", intent ? { intent } : {});
    setCompleted(true);
  };

  return { due: !isPartner && !completed, complete };
}
