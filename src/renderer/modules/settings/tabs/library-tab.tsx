import { FolderPicker } from "@renderer/components/folder-picker";
import { Notice } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import type { AppSettings } from "@shared/types";
import { saveSettings } from "../actions";
import { Section, TabFrame } from "../layout";

const askStatus = () => invoke("library:status");

export function LibraryTab({ settings }: { settings: AppSettings }) {
  const root = settings.libraryRoot;
  // After every write: the same folder may be chosen again once its drive is back.
  const { data: status, failed } = useQuery(askStatus, { revision: settings });
  const exists = failed ? false : status?.root === root ? status.exists : undefined;

  return (
    <TabFrame
      title="图库放在哪个文件夹？"
      intro="所有归档图片都会复制进这个文件夹，按「店铺 / 品类 / 分组」自动分类存放。建议放在空间充足、不会随意移动的位置（如「图片」文件夹或外置硬盘）。"
    >
      <Section title={root ? "图库文件夹" : "图库文件夹（入库前必须先选择）"}>
        <FolderPicker
          value={root}
          title="选择图库文件夹"
          placeholder="点击选择文件夹…"
          onChange={(libraryRoot) => saveSettings({ libraryRoot }, "图库位置已更新")}
        />
        <div role="status" className="h-5">
          {root && exists === true && <p className="text-xs text-success">✓ 文件夹有效，可以正常入库。</p>}
          {root && exists === false && (
            <p className="text-xs text-danger">该文件夹当前不可访问（可能已被移动或拔出），请重新选择。</p>
          )}
        </div>
      </Section>
      <Notice tone="info">
        更换文件夹不会移动已有图片；如需迁移，请先在系统中把整个图库文件夹复制到新位置，再在这里选择新位置。
      </Notice>
    </TabFrame>
  );
}
