import { Notice } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { useModelCapability } from "@renderer/lib/requests/use-model-capability";
import { REMOVEBG_BUILTIN_MODELS } from "@shared/constants";
import type { AppSettings } from "@shared/types";
import { downloadModel, pickModelFile } from "../actions";
import { describeRemoveBgCapability } from "../capability-texts";
import { Hint, TabFrame } from "../layout";
import { CapabilityStatusCard } from "../widgets";
import { ModelFileSection } from "./model-file-section";

const withModel = (removebgModelPath: string) => ({ removebgModelPath });

export function RemoveBgTab({ settings }: { settings: AppSettings }) {
  const { capability } = useModelCapability("removebg:capability");
  return (
    <TabFrame
      title="一键抠图"
      intro="自动把图案主体从背景中分离出来，适合透明底 PNG 素材。处理在本机后台进行，单张通常要几秒，全程免费、离线可用。"
    >
      <Notice>抠图目前仅提供本机组件；云端抠图暂未开放。</Notice>
      <ModelFileSection
        kind="removebg"
        title="抠图组件（下载一次即可离线使用，约 172MB）"
        path={capability?.modelPath ?? settings.removebgModelPath}
        placeholder="未下载 — 点下方按钮即可，无需手动选文件"
        models={REMOVEBG_BUILTIN_MODELS}
        onPick={() => pickModelFile("removebg:pick-model-file", withModel)}
        onDownload={(modelId) =>
          downloadModel("removebg", () => invoke("removebg:download-model", { modelId }), withModel)
        }
      >
        <Hint warning>默认的 RMBG-1.4 仅限非商业使用；商用请选 U2Net，再点「下载所选组件」。</Hint>
        <Hint>组件保存在应用数据目录，下载完成会自动校验。</Hint>
      </ModelFileSection>
      <div className="card bg-sunken p-4">
        <CapabilityStatusCard title="抠图功能可用" {...describeRemoveBgCapability(capability)} />
      </div>
    </TabFrame>
  );
}
