import { useTinyModel } from "@kit/models";
import { usePartner } from "@kit/partner";
import { request } from "@kit/shell";
import { serveStandIn } from "@kit/stand-in-host";
import { expect, it } from "vitest";
import { assertModelFitsHost, embeddingService, type VectorSpace } from "./index";

it.each<[Partial<VectorSpace> | undefined, string]>([
  [undefined, "allowed"],
  [{}, "allowed"],
  [{ modelIdentity: "" }, "allowed"],
  [{ modelIdentity: "another file" }, "本机的「省电档」与主机的不是同一个模型"],
  [{ specVersion: "v3:cloud-aliyun" }, "选用「阿里云（云端）」"],
  [{ specVersion: "v9:unheard-of" }, "请更新到与主机相同的版本"],
  [{ specVersion: "" }, "主机的图库需要重新识别"],
])("a host whose vectors differ by %j: %s", async (difference, outcome) => {
  usePartner();
  await useTinyModel();
  const own = (await embeddingService.loadedSpace())!;
  const { address } = await serveStandIn({
    getVectorSpace: async () => difference && { ...own, ...difference },
  });
  await request("remote:connect", address);

  expect(await assertModelFitsHost().then(() => "allowed", String)).toContain(outcome);
});
