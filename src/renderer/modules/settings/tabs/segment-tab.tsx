import { DownloadProgressBar, useDownloadStore } from "@renderer/components/download";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { downloadModel } from "../actions";
import { describeSegmentCapability } from "../capability-texts";
import { Hint, TabFrame } from "../layout";
import { AiButton, CapabilityStatusCard } from "../widgets";

const askCapability = () => invoke("segment:capability");

export function SegmentTab() {
  const download = useDownloadStore((downloads) => downloads.segment);
  const status = describeSegmentCapability(useQuery(askCapability, { revision: !!download }).data);
  const idleText = download ? "下载中…" : "下载分割模型（约 58MB）";

  return (
    <TabFrame
      title="印花点选分割"
      intro="在「裁剪与尺寸」的画板编辑里点「点选印花」进入点选模式，点击画板上的印花位置做记号，标完点「批量贴合」逐张自动贴合。处理在本机后台进行，下载一次后离线可用、全程免费。"
    >
      <div className="flex flex-col gap-3">
        <div className="flex items-center gap-3">
          <AiButton
            disabled={!!download || status.available}
            onClick={() => downloadModel("segment", () => invoke("segment:download-model"))}
          >
            {status.available ? "已安装" : idleText}
          </AiButton>
          <Hint>MobileSAM（开源，MIT 协议）</Hint>
        </div>
        <DownloadProgressBar progress={download?.progress ?? null} />
        <Hint>
          组件保存在应用数据目录，下载完成会自动校验可加载；安装后回到「裁剪与尺寸」即可使用「点选印花」。
        </Hint>
      </div>
      <div className="card bg-sunken p-4">
        <CapabilityStatusCard title="印花点选分割可用" {...status} />
      </div>
    </TabFrame>
  );
}
