import { Button, Notice } from "@renderer/components/ui";
import { invokeLocal } from "@renderer/lib/requests/invoke-local";
import { usePending } from "@renderer/lib/requests/use-pending";
import { useLibraryFolderStore } from "@renderer/stores/library-folder-store";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { toastError } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";

export function OpenElsewhereNotice() {
  const computer = useLibraryFolderStore((state) => state.openOn);
  const opening = usePending(openAnyway);
  // Whoever follows the advice below works on the other computer's library.
  const isPartner = useIsPartnerMachine();
  if (!computer || isPartner) return null;

  return (
    <Notice
      tone="warning"
      title={`电脑「${computer}」正在使用这个图库，这里只能查看`}
      className="m-3 mb-0 shrink-0"
      action={
        <Button size="sm" disabled={opening.isPending} onClick={opening.start}>
          仍要在这里修改
        </Button>
      }
    >
      {"两台电脑同时修改，会弄乱货号和图片。想两台一起用，请到「设置 → 多人协作」连接那台电脑。"}
      {"那台电脑退出 Gravomi 后，这里会自动恢复。"}
    </Notice>
  );
}

/** Success arrives as an event. */
async function openAnyway(): Promise<void> {
  try {
    await invokeLocal("library:open-anyway");
  } catch (error) {
    toastError(errorMessage(error));
  }
}
