/*
 * Picks the folder that holds the library and tells whether it looks right. A picked folder is
 * counted first: if every known picture is in it, it is saved at once, otherwise a dialog asks. On
 * a machine connected to a host the counting and the status are skipped, as the local folder
 * matters only after disconnecting. The folder in use is checked separately, by its existence and
 * its count.
 */
import { FolderPicker } from "@renderer/components/folder-picker";
import { ConfirmDialog, Notice } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { newestOnly } from "@renderer/lib/requests/newest";
import { useQuery } from "@renderer/lib/requests/use-query";
import { isPartnerMachine, useIsPartnerMachine } from "@renderer/stores/remote-store";
import type { IpcData } from "@shared/ipc";
import type { AppSettings } from "@shared/types";
import { useCallback, useState } from "react";
import { saveSettings } from "../actions";
import { Hint, Section, TabFrame } from "../layout";

type DesignCount = IpcData<"library:count-designs">;

const askStatus = () => invoke("library:status");
/**
 * Kept outside the component, so every mount of the tab shares one sequence and a pick made after
 * reopening the tab also outdates one begun before.
 */
const beginChoice = newestOnly();

export function LibraryTab({ settings }: { settings: AppSettings }) {
  const root = settings.libraryRoot;
  const choice = useFolderChoice();
  const isPartner = useIsPartnerMachine();

  return (
    <TabFrame
      title="图库位置"
      intro="所有归档图片都会复制进这个文件夹，按「店铺 / 品类 / 分组」自动分类存放。建议放在空间充足、不会随意移动的位置（如「图片」文件夹或外置硬盘）。"
    >
      <Section title={root || isPartner ? "图库文件夹" : "图库文件夹（入库前必须先选择）"}>
        <FolderPicker
          value={root}
          title="选择图库文件夹"
          placeholder="点击选择文件夹…"
          onChange={choice.choose}
        />
        {isPartner ? (
          <Hint warning>已连接到主机：现在用的是主机上的图库。这里的文件夹在断开后对本机图库生效。</Hint>
        ) : (
          <div role="status" className="min-h-5 text-xs">
            {choice.isCounting ? "正在核对文件夹里的图片…" : root && <RootStatus settings={settings} />}
          </div>
        )}
      </Section>
      <Notice tone="info">
        更换文件夹不会移动已有图片；如需迁移，请先在系统中把整个图库文件夹复制到新位置，再在这里选择新位置。
      </Notice>
      {choice.doubtful && (
        <ConfirmDialog
          open
          danger
          title="图库的图片不全在这个文件夹里"
          confirmText="仍然使用"
          onConfirm={choice.confirm}
          onCancel={choice.cancel}
        >
          {`${describe(choice.doubtful)}如果图库搬了家，请选择复制过去的整个图库文件夹。仍要使用「${choice.doubtful.root}」吗？`}
        </ConfirmDialog>
      )}
    </TabFrame>
  );
}

/** A folder without all the designs is a choice to think over: what is missing in it would count as lost. */
function useFolderChoice() {
  const [isCounting, setCounting] = useState(false);
  // Holds the counts along with the folder, so the dialog can name both; null means there is
  // nothing to ask.
  const [doubtful, setDoubtful] = useState<(DesignCount & { root: string }) | null>(null);
  const save = (libraryRoot: string) => saveSettings({ libraryRoot }, "图库位置已更新");

  async function choose(root: string): Promise<void> {
    // The designs known here are the host's, and lie in its folder.
    if (isPartnerMachine()) return void (await save(root));
    setCounting(true);
    const isNewest = beginChoice();
    await attempt(async () => {
      const count = await invoke("library:count-designs", { root });
      // Counting a slow drive may end after a later pick. Its answer is dropped before it can save
      // or open a dialog.
      if (!isNewest()) return;
      // A single missing picture is enough to ask: 8 of 9 opens the dialog, 9 of 9 saves. An empty
      // library gives 0 < 0, so any folder passes.
      if (count.found < count.archived) setDoubtful({ ...count, root });
      else await save(root);
    });
    setCounting(false);
  }

  function confirm(): void {
    setDoubtful(null);
    // Still reads the folder of this render, since clearing the state takes effect with the next
    // one.
    if (doubtful) void save(doubtful.root);
  }

  return { isCounting, doubtful, choose, confirm, cancel: () => setDoubtful(null) };
}

function RootStatus({ settings }: { settings: AppSettings }) {
  const root = settings.libraryRoot;
  // After every write: the same folder may be chosen again once its drive is back.
  const { data: status, failed: isUnknown } = useQuery(askStatus, { revision: settings });
  // Stays the same function until the folder changes, so a mere redraw does not hand the query a
  // new one.
  const askCount = useCallback(() => invoke("library:count-designs", { root }), [root]);
  const { data: count, failed: isUnreadable } = useQuery(askCount, { revision: settings });

  // A status about another root is ignored, because after a change the answer for the previous
  // folder may still be held. Failed queries need no such test and show the warning directly.
  if (isUnknown || isUnreadable || (status?.root === root && !status.exists)) {
    return <p className="text-danger">该文件夹当前不可访问（可能已被移动或拔出），请重新选择。</p>;
  }
  // Says nothing until there is a count and the status speaks of the present folder.
  if (status?.root !== root || !count) return null;
  // Warns when less than half is found: 4 of 9 gives 8 < 9 and turns red, 5 of 9 gives 10 and
  // stays green with the numbers beside it. An empty library passes and leaves the numbers out.
  return count.found * 2 < count.archived ? (
    <p className="text-danger">{`${describe(count)}可能选错了文件夹，请重新选择。`}</p>
  ) : (
    <p className="text-success">{`✓ 文件夹有效，可以正常入库。${count.archived > 0 ? describe(count) : ""}`}</p>
  );
}

function describe({ archived, found }: DesignCount): string {
  return found === archived
    ? `图库的 ${formatCount(archived)} 张图片都在这里。`
    : `图库共有 ${formatCount(archived)} 张图片，这个文件夹里有 ${formatCount(found)} 张。`;
}
