import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import type { IpcChannel } from "@shared/ipc";
import { beforeEach, expect, it } from "vitest";
import { configureLanPathGuard, withLanPathGuard } from "./index";

let base: string;

beforeEach(() => {
  base = writeTree(tempDir(), { "lib/sub/a.png": "", "lib-evil/a.png": "" });
  symlinkSync(join(base, "lib"), join(base, "root"));
  symlinkSync(join(base, "lib/sub"), join(base, "lib/inward"));
  symlinkSync(join(base, "lib-evil"), join(base, "lib/outward"));
  symlinkSync(join(base, "gone"), join(base, "lib/dangling"));
  configureLanPathGuard(
    () => [join(base, "root")],
    (realPath) => realPath.endsWith("sub/own.db"),
  );
});

/** What reaches the handler. "~" stands for the test's folder, both ways. */
async function pass(channel: IpcChannel, args: unknown): Promise<unknown> {
  const handler = withLanPathGuard({ [channel]: (received: unknown) => received })[channel]!;
  const received = await handler(JSON.parse(JSON.stringify(args).replaceAll("~", base)));
  return JSON.parse(JSON.stringify(received).replaceAll(base, "~"));
}

it.each<[IpcChannel, unknown, unknown?]>([
  ["import:scan-folder", { folder: "~/lib" }],
  ["dedupe:thumb-batch", { paths: ["~/lib/inward/a.png"] }],
  ["dedupe:export", { outputDir: "~/root/x/../inward/new" }, { outputDir: "~/lib/sub/new" }],
  ["dedupe:export", { outputDir: " \t" }, { outputDir: "" }],
  ["images:export", { ids: [1] }],
  ["convert:update-session", { items: [{ srcPath: "~/lib/sub/a.png", proxyPath: "" }, null] }],
  ["images:detail", { id: "/etc/passwd" }],
])("lets %s %j through", async (channel, args, received = args) => {
  expect(await pass(channel, args)).toEqual(received);
});

it.each<[IpcChannel, unknown, string]>([
  ["dedupe:thumb", { path: "~/lib/../lib-evil/a.png" }, "路径超出远程允许范围"],
  ["dedupe:thumb", { path: "~/lib/outward/a.png" }, "路径超出远程允许范围"],
  ["dedupe:thumb", { path: "\\\\stranger\\share\\a.png" }, "路径超出远程允许范围"],
  ["dedupe:thumb", { path: `~/lib/${"a/".repeat(20_000)}` }, "路径过长"],
  ["import:stage-files", { filePaths: ["~/lib/sub/a.png", "/etc/passwd"] }, "路径超出远程允许范围"],
  ["convert:update-session", { items: [{}, { proxyPath: "/etc/passwd" }] }, "路径超出远程允许范围"],
  ["convert:export", { outputDir: "~/lib/outward/new" }, "路径超出远程允许范围"],
  ["convert:export", { outputDir: "~/lib/dangling" }, "路径无法解析"],
  ["import:cleanup-stage", { dir: "~/lib/sub/.." }, "已拒绝写入/删除允许根目录本身"],
  ["images:export", { outputDir: "~/lib/inward/own.db" }, "已拒绝写入/删除主机的应用数据"],
  ["import:cleanup-stage", { dir: "~/lib/sub/own.db" }, "已拒绝写入/删除主机的应用数据"],
  ["import:scan-folder", null, "缺少路径参数：folder"],
  ["import:run", { folder: "" }, "缺少路径参数：folder"],
  ["images:export", { outputDir: ["/etc"] }, "非法路径参数：outputDir"],
  ["dedupe:thumb-batch", { paths: ["~/lib", 7] }, "非法路径参数：paths[][1]"],
  ["convert:update-session", { items: { 0: { srcPath: "/etc" } } }, "路径参数应为数组：items[].srcPath"],
])("refuses %s %j", async (channel, args, message) => {
  await expect(pass(channel, args)).rejects.toThrow(
    expect.objectContaining({ code: "E_REMOTE_PATH_NOT_ALLOWED", message: expect.stringContaining(message) }),
  );
});
