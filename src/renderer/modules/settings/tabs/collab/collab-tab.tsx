/*
 * Stacks the three blocks of the collaboration tab; of these, the host block alone takes the
 * settings, the others get no props.
 */
import type { AppSettings } from "@shared/types";
import { TabFrame } from "../../layout";
import { BackupSection } from "./backup-section";
import { HostSection } from "./host-section";
import { PartnerSection } from "./partner-section";

export function CollabTab({ settings }: { settings: AppSettings }) {
  return (
    <TabFrame title="多人协作">
      <HostSection settings={settings} />
      <PartnerSection />
      <BackupSection />
    </TabFrame>
  );
}
