import { Notice } from "@renderer/components/ui";

/** The trash holds files, not records. */
export function DeletionLosses() {
  return (
    <Notice tone="danger" title="回收站只能找回图片本身和它在原店铺的货号" className="mt-3">
      {"元信息（产品 ID、标题、元素描述、备注）、标签、修改记录和其他店铺的货号都不会恢复；"}
      {"已下架的图会变回在架。"}
    </Notice>
  );
}
