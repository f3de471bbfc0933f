import { join } from "node:path";
import { runOrFail } from "./lib/project.mjs";

/**
 * Signs the macOS bundle ad hoc, without a certificate. macOS then says that a download comes from an
 * unidentified developer, which the user can overrule, and not that it is damaged.
 * @param {{ platform: string, outDir: string, productName: string }} context
 * @param {(command: string, args: string[]) => Promise<void>} [run]
 */
export async function afterPack({ platform, outDir, productName }, run = runOrFail) {
  if (platform !== "darwin") return;

  const bundle = join(outDir, `${productName}.app`);
  console.log(`[afterPack] ad-hoc signing: ${bundle}`);
  try {
    await run("codesign", ["--force", "--deep", "--sign", "-", bundle]);
  } catch (error) {
    if (Object(error).code !== "ENOENT") throw error;
    console.warn("[afterPack] ⚠ 未签名：codesign 只在 macOS 上有。要发布的 macOS 安装包请在 Mac 上打包");
    return;
  }
  console.log("[afterPack] verifying signature:");
  await run("codesign", ["-dv", "--verbose=2", bundle]);
}
