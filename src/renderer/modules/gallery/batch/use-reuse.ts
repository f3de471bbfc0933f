import type { PickerValue } from "@renderer/components/structure";
import { formatCount } from "@renderer/lib/format/count";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure, toastSuccess } from "@renderer/stores/toast-store";
import type { ReusePrecheckItem, ReuseResult, ReuseVerdict } from "@shared/types";
import { useMemo, useState } from "react";
import { ALL_STORES, groupScope } from "../store/filters";

export type Verdicts = Record<ReuseVerdict, ReusePrecheckItem[]>;

/** Checks the images against each complete target, and places those that pass or that the user vouches for. */
export function useReuse(imageIds: number[], onReused: () => void) {
  const [target, setTarget] = useState<PickerValue>(ALL_STORES);
  const precheck = useMemo(() => {
    const scope = groupScope(target);
    return (
      scope && (async () => byVerdict((await invoke("placements:precheck", { imageIds, ...scope })).items))
    );
  }, [imageIds, target]);
  const { data: verdicts, error } = useQuery(precheck, { onError: toastFailure });

  // The tick is given for one result, and does not carry over to the next.
  const [confirmed, setConfirmed] = useState<Verdicts | null>();
  const isWarnedConfirmed = confirmed === verdicts;
  const usable = verdicts ? [...verdicts.allow, ...(isWarnedConfirmed ? verdicts.warn : [])] : [];

  const submission = usePending(() =>
    attempt(async () => {
      const scope = groupScope(target);
      if (!scope) return;
      const ids = usable.map(({ imageId }) => imageId);
      toastSuccess(describeReuse(await invoke("placements:reuse", { imageIds: ids, ...scope })));
      onReused();
    }),
  );

  return {
    target,
    setTarget,
    verdicts,
    hasTarget: !!precheck,
    failure: error,
    isWarnedConfirmed,
    confirmWarned: (isConfirmed: boolean) => setConfirmed(isConfirmed ? verdicts : null),
    usableCount: usable.length,
    submission,
  };
}

function byVerdict(items: ReusePrecheckItem[]): Verdicts {
  const withVerdict = (wanted: ReuseVerdict) => items.filter(({ verdict }) => verdict === wanted);
  return { allow: withVerdict("allow"), warn: withVerdict("warn"), block: withVerdict("block") };
}

function describeReuse({ created, skipped, codes }: ReuseResult): string {
  const more = codes.length > 1 ? ` … 共 ${formatCount(codes.length)} 个` : "";
  const codesNote = codes.length > 0 ? `（货号 ${codes[0]}${more}）` : "";
  return `已复用 ${formatCount(created)} 张${codesNote}${skipped > 0 ? `，跳过 ${formatCount(skipped)} 张` : ""}`;
}
