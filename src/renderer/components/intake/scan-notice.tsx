import { Button, Spinner } from "@renderer/components/ui";
import { useScanStore } from "@renderer/stores/scan-store";

/** Over whichever page is open: a large folder or a slow disk takes minutes, in which the list stays as it was. */
export function ScanNotice() {
  const scans = useScanStore((state) => state.scans);
  const [scan] = scans;
  return (
    <div role="status" className="pointer-events-none fixed inset-x-0 top-24 z-300 flex justify-center">
      {scan && (
        <p className="floating pointer-events-auto flex animate-late-in items-center gap-2 rounded-full py-1.5 pr-2 pl-4">
          <Spinner className="size-3.5" />
          {scan.text}
          <Button size="sm" variant="ghost" onClick={() => scans.forEach((running) => void running.cancel())}>
            取消
          </Button>
        </p>
      )}
    </div>
  );
}
