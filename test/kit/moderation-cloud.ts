import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { ALIYUN_GREEN } from "@shared/constants";
import type { AliyunGreenConfig } from "@shared/types";
import type { TestApp } from "./app";
import { afterTest } from "./cleanup";
import { type ServedRequest, startHttpServer } from "./http-server";
import { redirectFetch } from "./redirect-fetch";

export const [AIGC, ADVERTISING] = ["aigcViolationDetection", "advertisingCheck"] as const;

export interface CloudFlag {
  /** Its words decide the category: "logo_brand" is a trademark, "cartoon_character" a character. */
  label: string;
  level?: "high" | "medium" | "low";
  /** The first of the two unless given. */
  service?: string;
}

const DOMAIN = ".aliyuncs.com";

const UPLOAD_CREDENTIAL = {
  AccessKeyId: "STS.temporary-id",
  AccessKeySecret: "temporary-secret",
  SecurityToken: "temporary-token",
  BucketName: "oss-cip-shanghai",
  FileNamePrefix: "upload/",
  OssInternetEndPoint: `https://oss-cn-shanghai${DOMAIN}`,
};

/**
 * The cloud moderation on this machine: it finds every picture clean but those given to `flag`.
 *
 *     const cloud = await startModerationCloud();
 *     await cloud.connect(app);
 *     cloud.flag(path, { label: "logo_brand" });
 */
export async function startModerationCloud(): Promise<ModerationCloud> {
  const { origin } = await startHttpServer((request) => cloud.answer(request));
  const cloud: ModerationCloud = new ModerationCloud(origin);
  return cloud;
}

export class ModerationCloud {
  /** For the setting `infringementCloudConfig`. Any other key id is refused. */
  readonly config: AliyunGreenConfig = {
    accessKeyId: "test-key-id",
    accessKeySecret: "test-key-secret",
    endpoint: ALIYUN_GREEN.defaultEndpoint,
    region: ALIYUN_GREEN.defaultRegion,
    services: [AIGC, ADVERTISING],
  };
  /** What the seller would be billed for. */
  readonly paidCalls: { service: string; sha256: string }[] = [];
  /** These services answer with an error. */
  readonly failing = new Set<string>();
  /** The pictures as they arrived. */
  readonly uploads: Buffer[] = [];

  private readonly flagsByContent = new Map<string, CloudFlag[]>();
  private readonly contentByObject = new Map<string, string>();

  constructor(private readonly origin: string) {}

  /** Leads the application's requests here, and enters the key unless the test wants to do that itself. */
  async connect(app: TestApp, { enterKey = true } = {}): Promise<void> {
    await app.call("redirectFetch", DOMAIN, this.origin);
    if (enterKey) await app.request("settings:set", { infringementCloudConfig: this.config });
  }

  /** For unit tests: leads the requests of the test's own process here. */
  connectThisProcess(): void {
    afterTest(redirectFetch(DOMAIN, this.origin));
  }

  /** Replaces what the services say about this file's content. */
  flag(path: string, ...flags: CloudFlag[]): void {
    this.flagsByContent.set(digest(readFileSync(path)), flags);
  }

  answer({ url, headers, body, bytes }: ServedRequest): Response {
    if (headers["x-oss-security-token"] === UPLOAD_CREDENTIAL.SecurityToken) {
      this.contentByObject.set(decodeURIComponent(url.slice(1)), digest(bytes));
      this.uploads.push(bytes);
      return new Response();
    }
    if (!headers.authorization?.includes(`Credential=${this.config.accessKeyId},`)) {
      const refusal = { Code: "InvalidAccessKeyId.NotFound", Message: "Specified access key is not found." };
      return Response.json(refusal, { status: 404 });
    }
    if (headers["x-acs-action"] === "DescribeUploadToken")
      return Response.json({ Code: 200, Data: UPLOAD_CREDENTIAL });

    const form = new URLSearchParams(body);
    const { ossObjectName } = JSON.parse(form.get("ServiceParameters")!);
    return Response.json(this.moderate(form.get("Service")!, ossObjectName));
  }

  private moderate(service: string, objectName: string): object {
    const sha256 = this.contentByObject.get(objectName);
    if (!sha256) return { Code: 404, Msg: "image download failed" };
    if (this.failing.has(service)) return { Code: 588, Msg: "exceed quota", RequestId: "R-1" };

    this.paidCalls.push({ service, sha256 });
    const hits = (this.flagsByContent.get(sha256) ?? [])
      .filter((flag) => (flag.service ?? AIGC) === service)
      .map(({ label, level = "high" }) => ({ Label: label, RiskLevel: level, Confidence: 87.5 }));
    const Result = hits.length > 0 ? hits : [{ Label: "nonLabel" }];
    return { Code: 200, Data: { RiskLevel: hits[0]?.RiskLevel ?? "none", Result } };
  }
}

function digest(bytes: Buffer): string {
  return createHash("sha256").update(bytes).digest("hex");
}
