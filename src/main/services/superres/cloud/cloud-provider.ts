import { FULL_COLOUR, openOwnPicture, openRaster, type Raster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import { type CloudAccess, FailureLimit, PictureRefusedError, withoutSecrets } from "@main/services/cloud";
import { throwIfCancelled } from "@main/services/task";
import { SUPERRES_CLOUD_ENDPOINTS, SUPERRES_CLOUD_MODELS } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { PixelSize, SuperResCloudProvider, SuperResMode, SuperResScale } from "@shared/types";
import { finishUpscale } from "../finish";
import type { SuperResProvider } from "../provider";
import { spreadColours } from "../spread-colours";
import { runDashScopeTask } from "./dashscope";
import { callCustomEndpoint, callVolcengine } from "./direct-call";
import type { CloudJob } from "./http";

export interface CloudSuperResOptions {
  provider: SuperResCloudProvider;
  /** For Volcengine the AccessKey. */
  apiKey: string;
  apiSecret?: string;
  endpoint?: string;
  modelName?: string;
}

interface Preset extends Pick<SuperResProvider, "scales" | "maxInputEdge" | "minInputEdge"> {
  endpoint: string;
  modelName: string;
  call(job: CloudJob): Promise<Buffer>;
}

const PRESETS: Record<SuperResCloudProvider, Preset> = {
  volcengine: {
    scales: [2],
    maxInputEdge: 1024,
    minInputEdge: 256,
    endpoint: SUPERRES_CLOUD_ENDPOINTS.volcengine,
    modelName: SUPERRES_CLOUD_MODELS.volcengine,
    call: callVolcengine,
  },
  aliyun: {
    scales: [2, 3, 4],
    maxInputEdge: 4096,
    minInputEdge: 512,
    endpoint: SUPERRES_CLOUD_ENDPOINTS.aliyun,
    modelName: SUPERRES_CLOUD_MODELS.aliyun,
    call: runDashScopeTask,
  },
  "custom-http": {
    scales: [2, 3, 4],
    maxInputEdge: 0,
    minInputEdge: 0,
    endpoint: "",
    modelName: "",
    call: callCustomEndpoint,
  },
};

/** A cloud service. Whatever size it answers is brought to the requested scale here. */
export class CloudSuperResProvider implements SuperResProvider {
  readonly id: string;
  readonly scales: SuperResScale[];
  readonly maxInputEdge: number;
  readonly minInputEdge: number;
  readonly device = "cloud";
  readonly ready = true;
  private readonly provider: SuperResCloudProvider;
  private readonly access: CloudAccess;
  private readonly modelName: string;
  private readonly failureLimit = new FailureLimit();

  constructor({ provider, apiKey, apiSecret = "", endpoint = "", modelName = "" }: CloudSuperResOptions) {
    // An older version may have stored a provider that is no longer offered.
    if (!Object.hasOwn(PRESETS, provider)) throw new Error(`不支持的云端服务商：${provider}`);
    const preset = PRESETS[provider];
    this.id = `cloud-${provider}`;
    this.scales = preset.scales;
    this.maxInputEdge = preset.maxInputEdge;
    this.minInputEdge = preset.minInputEdge;
    this.provider = provider;
    this.access = {
      apiKey: apiKey.trim(),
      apiSecret: apiSecret.trim(),
      endpoint: endpoint.trim() || preset.endpoint,
    };
    this.modelName = modelName.trim() || preset.modelName;
  }

  async init(): Promise<void> {
    const { apiKey, apiSecret, endpoint } = this.access;
    if (!apiKey) throw new Error("未配置 API Key");
    if (this.provider === "volcengine" && !apiSecret) {
      throw new Error("火山引擎视觉服务需要同时配置 AccessKey 和 SecretKey");
    }
    if (!endpoint) throw new Error("自定义 HTTP 需要填写 Base URL");
    if (!URL.canParse(endpoint)) throw new Error(`Base URL 不是有效的网址：${endpoint}`);
  }

  async process(
    buf: Buffer,
    scale: SuperResScale,
    mode: SuperResMode,
    _onTileProgress?: (fraction: number) => void,
    shouldCancel?: () => boolean,
  ): Promise<Buffer> {
    throwIfCancelled(shouldCancel);
    this.failureLimit.throwIfReached();
    // Decoded first: a damaged file should fail before it is paid for.
    const input = await toRaster(openOwnPicture(buf));
    const { access, modelName } = this;
    const image = await plainForm(buf, input);
    const job = { access, modelName, image, scale };
    const enlarged = await this.failureLimit.run(async () => readAnswer(await this.call(job), input));
    return finishUpscale(enlarged, input, scale, mode);
  }

  async dispose(): Promise<void> {}

  private async call(job: CloudJob): Promise<Buffer> {
    try {
      return await PRESETS[this.provider].call(job);
    } catch (error) {
      const message = withoutSecrets(errorMessage(error), this.access);
      throw message === errorMessage(error) ? error : new Error(message);
    }
  }
}

async function readAnswer(answer: Buffer, input: PixelSize): Promise<Raster> {
  const enlarged = await toRaster(sharp(answer).removeAlpha()).catch((error) => {
    throw new Error(`云端返回的图片无法使用：${errorMessage(error)}`);
  });
  if (enlarged.width < input.width || enlarged.height < input.height) {
    const size = `${enlarged.width}×${enlarged.height}`;
    throw new PictureRefusedError(`云端返回的图片只有 ${size}，比原图还小，没有放大`);
  }
  return enlarged;
}

/**
 * What any service reads alike: sRGB colours, since a service drops the profile, and no alpha, which it would
 * flatten onto a ground of its own choice that then shows as a rim. A picture of that form stays as it is.
 */
async function plainForm(buf: Buffer, picture: Raster): Promise<Buffer> {
  const { format, space, hasProfile } = await openOwnPicture(buf).metadata();
  const isCommon = ["png", "jpeg", "webp"].includes(format) && space !== "cmyk" && !hasProfile;
  if (isCommon && picture.channels !== 4) return buf;

  const plain = openRaster(await spreadColours(picture));
  // As a PNG, a photo could exceed what the service accepts.
  return (format === "jpeg" ? plain.jpeg({ quality: 95, ...FULL_COLOUR }) : plain.png()).toBuffer();
}
