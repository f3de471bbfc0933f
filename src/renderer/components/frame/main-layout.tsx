import { ConfirmDialog } from "@renderer/components/ui";
import { cancelLeave, confirmLeave, useNavigationStore } from "@renderer/lib/navigation/navigation";
import { ConnectionBanner } from "./connection-banner";
import { MissingLibraryNotice } from "./missing-library";
import { OpenElsewhereNotice } from "./open-elsewhere";
import { PageArea } from "./page-area";
import { Sidebar } from "./sidebar";

export function MainLayout() {
  const isInSettings = useNavigationStore((state) => state.route === "settings");
  return (
    <div className="flex h-full">
      {!isInSettings && <Sidebar />}
      <div className="flex min-w-0 flex-1 flex-col">
        <ConnectionBanner />
        <MissingLibraryNotice />
        <OpenElsewhereNotice />
        <PageArea />
      </div>
      <LeaveDialog />
    </div>
  );
}

function LeaveDialog() {
  const blocked = useNavigationStore((state) => state.blocked);
  return (
    <ConfirmDialog
      open={blocked !== null}
      title="确认离开当前页面？"
      confirmText="离开"
      onConfirm={confirmLeave}
      onCancel={cancelLeave}
    >
      {blocked?.message}
    </ConfirmDialog>
  );
}
