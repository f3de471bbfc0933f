import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { useRecognisesInCloud, useSettingsStore } from "@renderer/stores/settings-store";

export type CheckStatus = ReturnType<typeof useCheckStatus>;

const readCloudStatus = () => invoke("infringement:cloud-status");
const countEntries = async () => (await invoke("risk:list", { limit: 1, offset: 0 })).total;

/** What there is to check against. The key is entered in the settings, and the library filled on the other tab. */
export function useCheckStatus(isTabShown: boolean) {
  const cloud = useQuery(readCloudStatus, { revision: useSettingsStore(({ settings }) => settings) });
  const library = useQuery(countEntries, { revision: isTabShown });

  return {
    cloud: cloud.data,
    recognisesInCloud: useRecognisesInCloud(),
    riskCount: library.data ?? null,
    refresh(): void {
      void cloud.reload();
      void library.reload();
    },
  };
}
