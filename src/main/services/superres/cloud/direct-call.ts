// The two services that answer the picture in the call that sends it.

import { jsonWithBase64 } from "@main/lib/base64-json";
import { type CloudAccess, type CloudReply, parseAnswer, refusal } from "@main/services/cloud";
import { type CloudJob, dataUriPrefix, decodeImageRef, quote, send, textAt } from "./http";
import { signVolcV4 } from "./volcengine-signature";

const VOLCENGINE_QUERY = "Action=CVProcess&Version=2022-08-31";
const VOLCENGINE_SUCCESS = 10000;

const KNOWN_REFUSALS = [
  {
    sign: /50400|Access Denied/,
    message:
      "火山引擎视觉服务拒绝访问（服务未开通或未授权）：请到控制台「AI 视觉智能 → 能力广场」开通「图像超分」能力（需实名认证）；IAM 子账号需附加 CVFullAccess 权限",
  },
  {
    sign: /50411|Pre Img Risk/,
    message:
      "该图片未通过火山引擎内容风控审核（Pre Img Risk Not Pass）：多为误判，可换一张图测试；批量处理此类素材建议改用本地 ONNX 模型（无内容审核）",
  },
  {
    sign: /50511|Post Img Risk/,
    message: "火山引擎输出图未通过内容风控审核（Post Img Risk Not Pass）：可重试或换用本地模型",
  },
];

/** Where services are known to put the result, in the order in which they are tried. */
const IMAGE_PATHS = [
  "data.binary_data_base64.0",
  "data.image_urls.0",
  "image",
  "b64_json",
  "dataUri",
  "data.0.b64_json",
  "data.0.url",
  "output.image",
  "output.results.0.image",
  "output.results.0.url",
];

export async function callVolcengine({ access, modelName, image }: CloudJob): Promise<Buffer> {
  const body = JSON.stringify({
    req_key: modelName,
    binary_data_base64: [image.toString("base64")],
    model_quality: "MQ",
    result_format: 0,
  });
  const sign = () =>
    signVolcV4({
      accessKey: access.apiKey,
      secretKey: access.apiSecret,
      host: new URL(access.endpoint).host,
      region: "cn-north-1",
      service: "cv",
      query: VOLCENGINE_QUERY,
      body,
    });
  const url = `${access.endpoint}?${VOLCENGINE_QUERY}`;
  return readImage(await send({ url, prepare: () => ({ method: "POST", headers: sign(), body }) }), access);
}

export async function callCustomEndpoint({ access, image, scale }: CloudJob): Promise<Buffer> {
  const body = await jsonWithBase64(image, (base64) => ({ image: dataUriPrefix(image) + base64, scale }));
  const headers = { "Content-Type": "application/json", Authorization: `Bearer ${access.apiKey}` };
  const prepare = () => ({ method: "POST", headers, body });
  return readImage(await send({ url: access.endpoint, prepare }), access);
}

async function readImage(reply: CloudReply, access: CloudAccess): Promise<Buffer> {
  const { ok, status, contentType, body } = reply;
  if (ok && contentType.includes("image/")) return body;
  const text = body.toString();
  if (!ok) {
    const known = KNOWN_REFUSALS.find(({ sign }) => sign.test(text));
    const message = `云端放大 API 错误 (HTTP ${status}): ${quote(text, 200, access)}`;
    throw refusal(reply, known?.message ?? message);
  }

  const json = parseAnswer(text) as { code?: unknown } | null;
  if (typeof json?.code === "number" && json.code !== VOLCENGINE_SUCCESS) {
    throw new Error(
      `火山视觉服务错误 (${json.code}): ${quote(textAt(json, "message") ?? text, 200, access)}`,
    );
  }
  const reference = IMAGE_PATHS.map((path) => textAt(json, path)).find(Boolean);
  if (!reference) throw new Error(`云端放大 API 返回结构无法解析: ${quote(text, 300, access)}`);
  return decodeImageRef(reference);
}
