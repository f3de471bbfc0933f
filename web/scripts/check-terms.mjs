// The manual speaks the sellers' language. A word from the program's inside may stand only within a text
// that the window really shows, so that the reader can find it there. Run from the site's folder.

import { readdirSync, readFileSync } from "node:fs";

/** Each term, with the window's texts that contain it. @type {Record<string, string[]>} */
const RULES = {
  向量: ["多模态向量", "重新生成向量"],
  嵌入: [],
  零样本: [],
  CLIP: [],
  pHash: [],
  "SHA-256": [],
  sqlite: [],
  置信度: [],
  文本塔: [],
  负例: [],
  工作流: [],
  流水线: [],
};

const findings = [...manualPages(), "index.md"].flatMap(findingsIn);
if (findings.length === 0) {
  console.log("term check OK");
} else {
  console.log(`${findings.join("\n")}\n`);
  console.log(`共 ${findings.length} 处。改用「识别 / 一句话描述 / 严格程度」等人话；界面原词请放进「」。`);
  process.exitCode = 1;
}

function manualPages() {
  return readdirSync("manual", { withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name.endsWith(".md") && !entry.name.startsWith("_"))
    .map(({ name }) => `manual/${name}`);
}

/** @param {string} file */
function findingsIn(file) {
  return readFileSync(file, "utf8")
    .split("\n")
    .flatMap((line, index) =>
      Object.entries(RULES)
        .filter(([term, allowed]) => line.includes(term) && !allowed.some((text) => line.includes(text)))
        .map(([term]) => `${file}:${index + 1} 机制名词「${term}」→ ${line.trim().slice(0, 70)}`),
    );
}
