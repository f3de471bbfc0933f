import { runWithSignal } from "@main/services/task";
import { expect, it, vi } from "vitest";
import { AliyunGreenClient } from "./client";
import { cloudToFindings, mapCloudLabel, toModerationResult } from "./findings";
import { signAcs3Rpc, signOssPutV4 } from "./signatures";

vi.mock("node:timers/promises", () => ({ setTimeout: async () => {} }));

const HOST = "green-cip.cn-shanghai.aliyuncs.com";
const CONFIG = {
  accessKeyId: "AKID",
  accessKeySecret: "hush",
  endpoint: HOST,
  region: "elsewhere",
  services: [],
};
const CREDENTIAL = {
  AccessKeyId: "STS.id",
  AccessKeySecret: "sts-secret",
  SecurityToken: "sts-token",
  BucketName: "bucket",
  FileNamePrefix: "上传/",
  OssInternetEndPoint: "HTTPS://oss-cn-beijing-internal.aliyuncs.com/",
};

const answer = (Data: object) => Response.json({ Code: 200, Data });
const networkError = (code: string) => new TypeError("fetch failed", { cause: { code } });

const refusal = () => new Response("signed sts-token", { status: 403 });

/** Takes every upload, and says this of every picture. */
function replyAfterUpload(action: string | null, said: object): Response {
  if (action === "ImageModeration") return Response.json(said);
  return action ? answer(CREDENTIAL) : new Response();
}

/** The client gets the replies in their order. */
function moderate(replies: (Response | Error)[], requests: Request[] = []) {
  const client = new AliyunGreenClient(CONFIG, async (url, init) => {
    const reply = replies[requests.push(new Request(url, init)) - 1]!;
    if (reply instanceof Error) throw reply;
    return reply;
  });
  return client.moderateLocalFile({ bytes: Buffer.from("pixels"), extension: ".PNG" }, ["a", "b"]);
}

it("signs a call as the vendor's own library does", () => {
  const call = { accessKeyId: "AKID", accessKeySecret: "secret", host: HOST, version: "2022-03-02" };

  const headers = signAcs3Rpc(
    { ...call, action: "ImageModeration", body: "Service=advertisingCheck&ServiceParameters=%7B%7D" },
    new Date("2024-01-01Z"),
    "nonce",
  );

  expect(headers.authorization).toBe(
    "ACS3-HMAC-SHA256 Credential=AKID,SignedHeaders=content-type;host;x-acs-action;x-acs-content-sha256;x-acs-date;" +
      "x-acs-signature-nonce;x-acs-version,Signature=c9f1df5938e8881f0e79301d419ead0fa3aa141f2eece5666ff79b5947657af3",
  );
});

it("signs an upload as the vendor's own library does", () => {
  const upload = {
    accessKeyId: "AKID",
    accessKeySecret: "SECRET",
    securityToken: "TOKEN",
    bucket: "kapkap-common",
    region: "ap-southeast-1",
    objectName: "skill_upload/abc d",
    contentType: "video/mp4",
  };

  expect(signOssPutV4(upload, new Date("2026-11-17T08:00:00Z")).authorization).toBe(
    "OSS4-HMAC-SHA256 Credential=AKID/20261117/ap-southeast-1/oss/aliyun_v4_request,Signature=b7ce8c5fcc0a09201ceadca5a16c72ca2f6a68b56a90c96551576112a2ac6097",
  );
});

it("uploads with the newer signature where the older is refused", async () => {
  const requests: Request[] = [];
  const clean = { RiskLevel: "none" };

  await moderate([answer(CREDENTIAL), refusal(), new Response(), answer(clean), answer(clean)], requests);

  const signatures = requests
    .slice(1, 3)
    .map(({ headers }) => headers.get("authorization")?.split(/[ :]/)[0]);
  expect(signatures).toEqual(["OSS", "OSS4-HMAC-SHA256"]);
});

it("uploads once for all services, and makes findings of grave hits and hints of low ones", async () => {
  const requests: Request[] = [];
  const first = [
    { Label: "tm_auto", RiskLevel: " Medium ", Confidence: 80, Description: "商标" },
    { Label: "none" },
  ];
  const second = { RiskLevel: "HIGH", Result: [{ RiskLevel: "low" }] };

  const result = await moderate(
    [answer(CREDENTIAL), new Response(), answer({ Result: first }), answer(second)],
    requests,
  );

  const [token, upload, , call] = requests;
  expect([token!.body, token!.headers.get("content-type")]).toEqual([null, null]);
  const { Service, ServiceParameters } = Object.fromEntries(await call!.formData()) as Record<string, string>;
  const { ossObjectName, ...place } = JSON.parse(ServiceParameters!);
  expect(ossObjectName).toMatch(/^上传\/[0-9a-f]{32}\.png$/);
  expect([Service, place]).toEqual(["b", { ossBucketName: "bucket", ossRegionId: "cn-beijing" }]);
  expect([upload!.url, upload!.headers.get("content-type"), await upload!.text()]).toEqual([
    `https://bucket.oss-cn-beijing-internal.aliyuncs.com/${encodeURI(ossObjectName)}`,
    "image/png",
    "pixels",
  ]);
  expect(result).toMatchObject({ riskLevel: "high", raw: { b: second } });
  expect(cloudToFindings(result)).toMatchObject({
    findings: [
      { riskLevel: "medium", category: "trademark", service: "a", description: "[a] 商标", confidence: 80 },
    ],
    signals: [{ label: "云端提示：b", category: "other", detail: "[b] 云端审核命中" }],
  });
});

it.each<[string, object[] | undefined, string[]]>([
  [
    "high",
    [{ Label: "logo" }, { Label: "nonLabel" }, { Label: "gun", RiskLevel: "medium" }],
    ["logo high", "gun medium"],
  ],
  ["medium", [{ Label: "logo", RiskLevel: "none" }, { Label: "gun" }], ["gun medium"]],
  ["high", [{ Label: "nonLabel" }], ["a high"]],
  ["high", undefined, ["a high"]],
  ["none", [{ Label: "logo" }], []],
])("lets the overall level %s speak for %j", (RiskLevel, Result, expected) => {
  const { findings } = cloudToFindings(toModerationResult({ a: { RiskLevel, Result } }));

  expect(findings.map(({ label, riskLevel }) => `${label} ${riskLevel}`)).toEqual(expected);
});

it.each<[string, () => (Response | Error)[]]>([
  [`无法连接阿里云内容安全（${HOST}）：ENOTFOUND`, () => [networkError("ENOTFOUND")]],
  [
    "DescribeUploadToken 失败（502）：未知错误",
    () => Array.from({ length: 20 }, () => new Response("", { status: 502 })),
  ],
  ["DescribeUploadToken 失败（200）：<p>请登录", () => [new Response("<p>请登录")]],
  ["失败（408）：no *** RequestId=R", () => [Response.json({ Code: 408, Msg: "no hush", RequestId: "R" })]],
  ["缺少上传凭证字段（实际字段：BucketName）", () => [answer({ BucketName: "b" })]],
  ["没有返回检测结论（a）", () => [answer(CREDENTIAL), new Response(), Response.json({ Code: 200 })]],
  ["没有返回检测结论（b）", () => [answer(CREDENTIAL), new Response(), answer({ Result: [] }), answer({})]],
  ["aliyuncs.com）：ECONNRESET。", () => [answer(CREDENTIAL), networkError("ECONNRESET")]],
  ["OSS 直传失败 HTTP 403：signed ***", () => [answer(CREDENTIAL), refusal(), refusal()]],
])("fails with %s", async (message, replies) => {
  await expect(moderate(replies())).rejects.toThrow(message);
});

it.each<[string, (action: string | null) => Response, number]>([
  ["a refused key", () => new Response("", { status: 404 }), 3],
  ["an exhausted quota", (action) => replyAfterUpload(action, { Code: 588, Msg: "EXCEED_QUOTA" }), 9],
  ["answers without a verdict", (action) => replyAfterUpload(action, { Code: 200, Data: {} }), 9],
  [
    "pictures that the service can't take",
    (action) => replyAfterUpload(action, { Code: 480, Msg: "DOWNLOAD_FAILED" }),
    15,
  ],
])("with %s sends no more of five pictures than may help", async (_, reply, requestCount) => {
  const fetch = vi.fn(async (_url: string, { headers }: RequestInit) =>
    reply(new Headers(headers).get("x-acs-action")),
  );
  const client = new AliyunGreenClient(CONFIG, fetch);

  await runWithSignal(new AbortController().signal, async () => {
    for (const picture of "12345") {
      const file = { bytes: Buffer.from(picture), extension: ".png" };
      await expect(client.moderateLocalFile(file, ["a"])).rejects.toThrow();
    }
  });

  expect(fetch).toHaveBeenCalledTimes(requestCount);
});

it.each([
  [" TM-x", "trademark"],
  ["atm_x", "other"],
  ["qrcode_text", "watermark"],
  ["public_figure", "character"],
  ["industrial_design", "patent"],
  ["political_sensitive", "taboo"],
  ["copyright", "pattern"],
])("takes the label %s for %s", (label, category) => {
  expect(mapCloudLabel(label)).toBe(category);
});
