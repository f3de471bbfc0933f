import { Button } from "@renderer/components/ui";
import { TriangleAlert } from "lucide-react";
import { EmptyView } from "./empty-view";
import { refreshGallery } from "./store/gallery-store";

/** In place of cards or pictures that could not be read. Without a message, a toast has it. */
export function LoadFailure({ message }: { message?: string }) {
  const hint = (
    <>
      <p>你的文件没有被修改，可以安全重试。持续失败请到「设置 → 帮助与关于」导出日志。</p>
      {message && <p className="mt-2 font-mono text-danger">{message}</p>}
    </>
  );
  return (
    <EmptyView icon={TriangleAlert} title="图库数据加载失败" hint={hint}>
      <Button onClick={refreshGallery}>重试</Button>
    </EmptyView>
  );
}
