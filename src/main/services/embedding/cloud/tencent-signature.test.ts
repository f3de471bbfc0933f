import { expect, it, onTestFinished, vi } from "vitest";
import { signTencentTC3 } from "./tencent-signature";

// The signatures were computed apart from this code, with Python's hmac and hashlib.
it.each([
  [1704067199, "2023-12-31", "7de9a8d380297f5174f305b837ebe0e62694843ffc1869d8f4a5d89acc601ee7"],
  [1704067200, "2024-01-01", "42ab38bca3e3f64c253d82aab5a4387ab5812144b00fb31ceb609a4e6632ce2b"],
])("signs at %i with the UTC date %s", async (timestamp, date, signature) => {
  vi.setSystemTime(timestamp * 1000 + 999);
  onTestFinished(() => void vi.useRealTimers());

  const headers = await signTencentTC3({
    secretId: "AKID",
    secretKey: "secret",
    host: "hunyuan.tencentcloudapi.com",
    service: "hunyuan",
    payload: '{"Input":"狗"}',
    action: "GetEmbedding",
    version: "2023-09-01",
  });

  expect(headers).toEqual({
    Host: "hunyuan.tencentcloudapi.com",
    "X-TC-Action": "GetEmbedding",
    "X-TC-Version": "2023-09-01",
    "X-TC-Timestamp": String(timestamp),
    "X-TC-Region": "ap-beijing",
    "X-TC-Language": "zh-CN",
    Authorization: `TC3-HMAC-SHA256 Credential=AKID/${date}/hunyuan/tc3_request, SignedHeaders=content-type;host, Signature=${signature}`,
  });
});
