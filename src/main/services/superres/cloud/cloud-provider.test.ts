import { drawDesign, strayPixels, WHITE_LETTERING } from "@kit/designs";
import { type ServedRequest, startHttpServer } from "@kit/http-server";
import { TaskCancelledError } from "@main/services/task";
import { runWithSignal } from "@main/services/task/signal";
import type { SuperResCloudProvider } from "@shared/types";
import sharp from "sharp";
import { describe, expect, it, vi } from "vitest";
import { type CloudSuperResOptions, CloudSuperResProvider } from "./cloud-provider";
import { signVolcV4 } from "./volcengine-signature";

const plain = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 4, background } })
    .png()
    .toBuffer();
const INPUT = await plain(4, 3, "#ff000080");
/** Its colours alone. */
const SENT_BASE64 = (
  await sharp(await sharp(INPUT).removeAlpha().raw().toBuffer(), {
    raw: { width: 4, height: 3, channels: 3 },
  })
    .png()
    .toBuffer()
).toString("base64");
const INPUT_URI = `data:image/png;base64,${SENT_BASE64}`;
/** Of a size that nobody asked for, and with an alpha channel of its own. */
const RESULT = await plain(7, 7, "#0000ffff");
const RESULT_BASE64 = RESULT.toString("base64");
const TINY_BASE64 = (await plain(1, 1, "#0000ff")).toString("base64");

vi.mock("node:timers/promises", async (importOriginal) => ({
  ...(await importOriginal<typeof import("node:timers/promises")>()),
  // A turn of the event loop, or a test that polls would starve its own server.
  setTimeout: (_ms: number, value: unknown) => new Promise((resolve) => setImmediate(resolve, value)),
}));

/** The service also offers the result for download, at "/result". */
async function cloud(
  preset: SuperResCloudProvider,
  answer: (request: ServedRequest, resultUrl: string) => Response | Promise<Response>,
) {
  const { origin, requests } = await startHttpServer((request): Response | Promise<Response> =>
    request.url === "/result" ? new Response(RESULT) : answer(request, `${origin}/result`),
  );
  const provider = new CloudSuperResProvider({
    provider: preset,
    apiKey: " sk-1 ",
    apiSecret: "shh",
    endpoint: origin,
  });
  await provider.init();
  return { provider, requests, origin };
}

async function expectBlueWithOwnAlpha(png: Buffer, scale: number): Promise<void> {
  const { data, info } = await sharp(png).raw().toBuffer({ resolveWithObject: true });
  expect([info.width, info.height, ...data.subarray(0, 4)]).toEqual([4 * scale, 3 * scale, 0, 0, 255, 128]);
}

it.each<[CloudSuperResOptions, string]>([
  [{ provider: "aliyun", apiKey: " " }, "未配置 API Key"],
  [{ provider: "volcengine", apiKey: "k" }, "需要同时配置 AccessKey 和 SecretKey"],
  [{ provider: "custom-http", apiKey: "k" }, "自定义 HTTP 需要填写 Base URL"],
  [{ provider: "aliyun", apiKey: "k", endpoint: "example.com" }, "Base URL 不是有效的网址：example.com"],
])("refuses the configuration %j", async (options, message) => {
  await expect(new CloudSuperResProvider(options).init()).rejects.toThrow(message);
});

it("says what to do when the service cannot be reached", async () => {
  const provider = new CloudSuperResProvider({
    provider: "custom-http",
    apiKey: "sk-1",
    endpoint: "http://127.0.0.1:1",
  });
  await expect(provider.process(INPUT, 2, "upscale")).rejects.toThrow("请检查网络和服务地址");
});

it.each(["jpeg", "png", "tiff"] as const)(
  "keeps the colours of a %s with a profile of its own",
  async (format) => {
    const { provider } = await cloud("custom-http", async ({ body }) => {
      // Most services go by the numbers alone.
      const sent = Buffer.from(JSON.parse(body).image.split(",")[1], "base64");
      return Response.json({
        image: (await sharp(sent, { ignoreIcc: true }).png().toBuffer()).toString("base64"),
      });
    });
    const red = { width: 16, height: 16, channels: 3, background: "#c83c28" } as const;
    const wideGamut = await sharp({ create: red }).withIccProfile("p3").toFormat(format).toBuffer();

    const result = await provider.process(wideGamut, 2, "upscale");

    const [r = 0, g = 0, b = 0] = await sharp(result).raw().toBuffer();
    expect(Math.max(Math.abs(r - 0xc8), Math.abs(g - 0x3c), Math.abs(b - 0x28))).toBeLessThan(4);
  },
);

it("gets no rim from a service that enlarges what it is sent", async () => {
  const { provider } = await cloud("custom-http", ({ body }) =>
    Response.json({ image: JSON.parse(body).image }),
  );

  const result = await provider.process(await drawDesign(WHITE_LETTERING, { width: 100 }), 4, "upscale");

  expect(await strayPixels(result, WHITE_LETTERING)).toBe(0);
});

describe("Volcengine", () => {
  const call = { region: "cn-north-1", service: "cv", query: "Action=CVProcess&Version=2022-08-31" };

  it("signs as the vendor does", () => {
    const request = {
      ...call,
      accessKey: "AKID",
      secretKey: "secret",
      host: "visual.volcengineapi.com",
      body: '{"a":1}',
    };
    expect(signVolcV4(request, new Date("2024-01-01T00:00:00Z")).Authorization).toBe(
      "HMAC-SHA256 Credential=AKID/20240101/cn-north-1/cv/request, SignedHeaders=content-type;host;x-content-sha256;x-date, Signature=f4ef8333bb39a9f28a1577663f0fc97e7957b2708478c65861cb77d8afcfd003",
    );
  });

  it("sends a call whose signature fits what arrives", async () => {
    const { provider, requests } = await cloud("volcengine", () =>
      Response.json({ code: 10000, data: { binary_data_base64: [RESULT_BASE64] } }),
    );

    await expectBlueWithOwnAlpha(await provider.process(INPUT, 2, "upscale"), 2);

    const { url, headers, body } = requests[0]!;
    const sentAt = new Date(String(headers["x-date"]).replace(/(....)(..)(..T..)(..)/, "$1-$2-$3:$4:"));
    const signed = signVolcV4(
      { ...call, accessKey: "sk-1", secretKey: "shh", host: headers.host!, body },
      sentAt,
    );
    expect([url, headers.authorization]).toEqual([`/?${call.query}`, signed.Authorization]);
    expect(JSON.parse(body)).toEqual({
      req_key: "lens_nnsr2_pic_common",
      binary_data_base64: [SENT_BASE64],
      model_quality: "MQ",
      result_format: 0,
    });
  });
});

describe("an endpoint of the user's own", () => {
  it.each<[string, (url: string) => Response]>([
    ["the image itself", () => new Response(RESULT, { headers: { "Content-Type": "image/png" } })],
    ["a data URI", () => Response.json({ code: "0", image: `data:image/png;base64,${RESULT_BASE64}` })],
    ["an address", (url) => Response.json({ image: "", data: [{ url }] })],
  ])("may answer %s", async (_, answer) => {
    const { provider, requests } = await cloud("custom-http", (_, resultUrl) => answer(resultUrl));

    await expectBlueWithOwnAlpha(await provider.process(INPUT, 3, "enhance"), 3);

    expect(requests[0]!.headers.authorization).toBe("Bearer sk-1");
    expect(JSON.parse(requests[0]!.body)).toEqual({ image: INPUT_URI, scale: 3 });
  });

  it.each([
    [400, '{"code":50411}', "该图片未通过火山引擎内容风控审核"],
    [401, "bad key sk-1", "云端放大 API 错误 (HTTP 401): bad key ***"],
    [200, '{"code":0,"message":"busy"}', "火山视觉服务错误 (0): busy"],
    [200, '{"data":[]}', '云端放大 API 返回结构无法解析: {"data":[]}'],
    [200, `{"image":"${TINY_BASE64}"}`, "云端返回的图片只有 1×1，比原图还小"],
    [200, `{"image":"${btoa("<svg xmlns='http://www.w3.org/2000/svg'/>")}"}`, "不是支持的图片格式"],
  ])("fails on %i %s", async (status, body, message) => {
    const { provider } = await cloud("custom-http", () => new Response(body, { status }));
    await expect(provider.process(INPUT, 2, "upscale")).rejects.toThrow(message);
  });
});

it("goes on after pictures that the service returns smaller than they were", async () => {
  const answers = [TINY_BASE64, TINY_BASE64, TINY_BASE64, RESULT_BASE64];
  const { provider } = await cloud("custom-http", () => Response.json({ image: answers.shift() }));
  for (let sent = 0; sent < 3; sent++)
    await expect(provider.process(INPUT, 2, "upscale")).rejects.toThrow("比原图还小");

  await expectBlueWithOwnAlpha(await provider.process(INPUT, 2, "upscale"), 2);
});

describe("DashScope", () => {
  /** The task passes through these states, one for each query, and stays in the last. */
  function taskWith(states: string[]) {
    return cloud("aliyun", ({ body }, url) => {
      if (body) return Response.json({ output: { task_id: "a/../b" } });
      const task_status = states.length > 1 ? states.shift() : states[0];
      return Response.json({ output: { task_status, message: "why", results: [{ url }] } });
    });
  }

  it("creates a task, waits for it and stretches its result", async () => {
    const { provider, requests } = await taskWith(["PENDING", "SUCCEEDED"]);

    await expectBlueWithOwnAlpha(await provider.process(INPUT, 4, "upscale"), 4);

    expect(requests.map(({ url, headers }) => [url, headers.authorization])).toEqual([
      ["/api/v1/services/aigc/image2image/image-synthesis", "Bearer sk-1"],
      ["/api/v1/tasks/a%2F..%2Fb", "Bearer sk-1"],
      ["/api/v1/tasks/a%2F..%2Fb", "Bearer sk-1"],
      ["/result", undefined],
    ]);
    expect(JSON.parse(requests[0]!.body)).toEqual({
      model: "wanx2.1-imageedit",
      input: { function: "super_resolution", prompt: "图像超分。", base_image_url: INPUT_URI },
      parameters: { upscale_factor: 2, n: 1 },
    });
  });

  it.each([
    ["FAILED", "DashScope 任务失败: why"],
    ["CANCELED", "DashScope 任务失败: why"],
    ["UNKNOWN", "DashScope 任务状态异常"],
  ])("gives up on %s", async (state, message) => {
    const { provider } = await taskWith(["PENDING", state]);
    await expect(provider.process(INPUT, 2, "upscale")).rejects.toThrow(message);
  });

  it("collects a paid picture after minutes of waiting, a long failure and a stranger's answer", async () => {
    let queries = 0;
    const { provider } = await cloud("aliyun", ({ body }, url) => {
      if (body) return Response.json({ output: { task_id: "1" } });
      if (++queries === 5) return new Response("<h1>Wi-Fi</h1>");
      // Longer than a request is repeated.
      if (queries > 5 && queries < 80) return new Response("", { status: 502 });
      return Response.json({
        output: { task_status: queries < 100 ? "RUNNING" : "SUCCEEDED", results: [{ url }] },
      });
    });

    await expectBlueWithOwnAlpha(await provider.process(INPUT, 2, "upscale"), 2);
  });

  it("stops asking when the task is cancelled", async () => {
    const { provider } = await taskWith(["RUNNING"]);
    const task = new AbortController();

    const upscaling = runWithSignal(task.signal, () => provider.process(INPUT, 2, "upscale"));
    setTimeout(() => task.abort(new TaskCancelledError()), 50);

    await expect(upscaling).rejects.toThrow(TaskCancelledError);
  });
});
