/*
 * Parses packages that are built on disk and compares the issues and records that come out. Most
 * expectations name the complete list in its order, so an additional or misplaced issue fails a
 * test as well. The tables judge manifests, records and limits case by case, and later tests cover
 * file encodings, links and zips. The zip tests also watch the shell's temporary folder, where
 * packages are unpacked.
 */
import { readdirSync, readFileSync, renameSync, symlinkSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeRiskPackage, type PackageRecord, type ZipEntry, zipFolder } from "@kit/risk-package";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import { shell } from "@shell/index";
import { describe, expect, it } from "vitest";
import { discardUnpackedPackages } from "./open";
import { allIssues, parseRiskPackage } from "./parse";

const TEXT = { title: "词", keywords: "a" };
/**
 * Valid only together with `withImage`, which supplies the picture.
 */
const IMAGE = { kind: "image", title: "图", image: "a.png" };

const messagesOf = async (path: string) =>
  allIssues(await parseRiskPackage(path)).map(({ message }) => message);
/**
 * The picture holds plain text, which is enough because parsing checks that it exists and what its
 * hash is, not what it shows.
 */
const withImage = (records: PackageRecord[]) =>
  writeTree(makeRiskPackage(records), { "images/a.png": "pixels" });

// Each row overrides fields of a good manifest. The first one is unusual but valid. "toString"
// would slip through if categories were looked up among an object's inherited names, and the count
// "1" is refused although one record was parsed, because text does not equal a number.
it.each<[Record<string, unknown>, string[]]>([
  [{ schemaVersion: "1.2.3", imageRoot: "", defaults: [] }, []],
  [
    { schema: null, schemaVersion: "01.0", source: "" },
    ["schema 必须为 gravomi-risk-package", "不支持的 schemaVersion：01.0", "source 不在规范值内："],
  ],
  [
    { generatedAt: 1, generatedBy: "me" },
    ["manifest 缺少必填字段 generatedAt", "generatedBy.name 必须是字符串"],
  ],
  [
    { recordFile: "../x", imageRoot: "images/" },
    ["recordFile 必须是包内相对路径", "imageRoot 必须是包内相对目录"],
  ],
  [{ recordFile: "x", recordFormat: "xml" }, ["recordFormat 只能是 jsonl 或 csv：xml", "找不到记录文件 x"]],
  [{ defaults: { category: "toString" } }, ["defaults.category 不在规范值内：toString"]],
  [{ counts: { records: "1" } }, ["manifest.counts.records=1，实际解析 1 条"]],
])("judges a manifest with %j", async (manifest, messages) => {
  expect(await messagesOf(makeRiskPackage([TEXT], manifest))).toEqual(messages);
});

// Pictures are named relative to the image folder, so "images/a.png" is looked for one folder too
// deep and is missing. "../manifest.json" exists but is refused for leaving that folder. A hash of
// 64 letters A is well formed and fails only in the comparison, while "abc" fails for its form.
it.each<[PackageRecord, string[]]>([
  [{ kind: null }, ["E_REQUIRED_FIELD kind", "E_REQUIRED_FIELD title"]],
  [{ ...TEXT, kind: "negative", verdict: null }, ["E_REQUIRED_FIELD verdict", "E_KIND_CONSTRAINT verdict"]],
  [
    { ...TEXT, verdict: "bad", source: "x", category: "y" },
    ["E_ENUM_INVALID verdict", "E_ENUM_INVALID source", "E_ENUM_INVALID category"],
  ],
  [{ ...TEXT, score: 100.5, raw_json: "{" }, ["E_SCORE_RANGE score", "E_RECORD_PARSE raw_json"]],
  [
    { title: "词", image: "a.png", keywords: [" ", 1] },
    ["E_KIND_CONSTRAINT image", "E_KIND_CONSTRAINT keywords"],
  ],
  [{ ...IMAGE, verdict: "normal", image: null }, ["E_KIND_CONSTRAINT verdict", "E_KIND_CONSTRAINT image"]],
  [{ ...IMAGE, title: " ", category: null }, ["W_CATEGORY_MISSING category", "W_TITLE_MISSING title"]],
  [{ ...IMAGE, image: "../manifest.json" }, ["E_IMAGE_PATH_ESCAPE image"]],
  [{ ...IMAGE, image: "C:/a.png" }, ["E_IMAGE_PATH_ESCAPE image"]],
  [{ ...IMAGE, image: "images/a.png" }, ["E_IMAGE_MISSING image"]],
  [{ ...IMAGE, image_sha256: "abc" }, ["E_ENUM_INVALID image_sha256"]],
  [{ ...IMAGE, image_sha256: "A".repeat(64) }, ["E_IMAGE_HASH_MISMATCH image_sha256"]],
])("judges the record %j", async (record, issues) => {
  const { records } = await parseRiskPackage(withImage([record]));

  expect(records[0]!.issues.map(({ code, field }) => `${code} ${field}`)).toEqual(issues);
});

// Ties the manual to the parser: a change to either that breaks the published example fails here.
it("accepts the package that the manual describes", async () => {
  // The path is relative, so the tests have to run from the root of the project.
  const manual = readFileSync("web/manual/infringement.md", "utf8");
  const example = (language: string) => manual.split("```").find((block) => block.startsWith(language))!;
  const root = writeTree(tempDir(), {
    "manifest.json": example("json").slice("json".length),
    "records.csv": example("csv").replace("csv", "").replace(/^\s+/gm, ""),
    "images/小熊.png": "pixels",
  });

  expect([await messagesOf(root), (await parseRiskPackage(root)).records]).toMatchObject([
    [],
    [{ kind: "image", verdict: "violation", title: "下架过的小熊" }],
  ]);
});

// The accented letter is one code point in the record and a letter plus a combining accent in the
// file name. A plain comparison would find them different.
it("finds a picture that a Mac has packed under a decomposed name", async () => {
  const root = writeTree(makeRiskPackage([{ ...IMAGE, image: "é.png".normalize("NFC") }]), {
    ["images/é.png".normalize("NFD")]: "pixels",
  });

  expect(await messagesOf(root)).toEqual([]);
});

it("lists every problem of a record file at once, each with its line", async () => {
  const line = JSON.stringify({
    ...TEXT,
    kind: "text",
    verdict: "suspect",
    category: "text",
    external_ref: "R",
  });
  const root = writeTree(withImage([]), {
    "records.jsonl": `\r\n${line}\r\n[1]\n${line}`,
    "images/.hidden.png": "",
  });

  // The unreferenced picture is the one from `withImage`; the hidden file is not counted. Issues
  // of single records follow those of the package.
  expect(allIssues(await parseRiskPackage(root))).toMatchObject([
    { line: 3, message: "JSONL 解析失败：每行必须是 JSON 对象" },
    { severity: "warning", message: "包内有 1 张图片未被任何记录引用" },
    { line: 4, value: "R", message: "external_ref 在包内重复（首次出现在第 2 行）" },
  ]);
});

it("reads a table as a spreadsheet saves it", async () => {
  const manifest = {
    recordFile: "a.csv",
    recordFormat: "csv",
    defaults: { category: "font", platform: "Temu" },
  };
  // A byte order mark, a capital in a heading, a nameless last column, and a title with a comma, a
  // line break and doubled quotes. The keywords mix two separators and leave an empty part between
  // them.
  const table =
    '\uFEFFKind,verdict,title,keywords,score,\r\ntext,suspect,"甲,\n""乙""",a| b |、c, 96\r\n,,\r\nimage';

  const { issues, records } = await parseRiskPackage(
    writeTree(makeRiskPackage([], manifest), { "a.csv": table }),
  );

  expect(issues.map(({ code }) => code)).toEqual(["W_HEADER_CASE", "W_UNKNOWN_COLUMN"]);
  expect(records).toMatchObject([
    {
      line: 2,
      title: '甲,\n"乙"',
      keywords: ["a", "b", "c"],
      score: 96,
      category: "font",
      platform: "Temu",
      issues: [],
    },
    { line: 4, kind: "image" },
  ]);
});

it("reads the keywords of a table that a Chinese Excel saved as GBK", async () => {
  const root = makeRiskPackage([], { recordFile: "a.csv", recordFormat: "csv" });
  // Latin-1 writes each character as one byte, which puts exactly these GBK bytes into the file.
  writeFileSync(join(root, "a.csv"), "keywords\r\n\xb5\xcf\xca\xbf\xc4\xe1", "latin1");

  expect((await parseRiskPackage(root)).records).toMatchObject([{ keywords: ["迪士尼"] }]);
});

// The sizes lie just above their limits where the message names one: 2 ** 20 + 1 bytes against
// 1MB, or 100,001 line breaks against 100,000 lines. The last row shows that JSONL, unlike a
// table, must be UTF-8.
it.each([
  ["manifest.json 解析失败：文件超过 1MB 上限", "manifest.json", "\n", 2 ** 20 + 1],
  ["无法读取记录文件：文件超过 64MB 上限", "records.jsonl", "\n", 2 ** 26 + 1],
  ["记录文件超过 100000 行上限", "records.jsonl", "\n", 100_001],
  ["记录文件超过 100000 行上限", "records.csv", "\n", 100_001],
  ["记录文件的第 1 行过长", "records.jsonl", "[", 2_000_000],
  ["记录文件的第 1 行过长", "records.csv", ",", 2_000_000],
  ["CSV 超过 1000 列上限", "records.csv", ",", 2000],
  ["问题超过 1000 个", "records.jsonl", "x\n", 90_000],
  ["问题超过 1000 个", "records.csv", "x\n", 90_000],
  ["记录文件不是 UTF-8 编码", "records.jsonl", "\xb5\xcf", 1],
])("stops with %s at %s", async (message, name, text, times) => {
  const root = makeRiskPackage([], name.endsWith("csv") ? { recordFile: name, recordFormat: "csv" } : {});
  // One byte per character makes the repeat count a byte count, and keeps the last row invalid as
  // UTF-8.
  writeFileSync(join(root, name), text.repeat(times), "latin1");

  const messages = await messagesOf(root);

  expect(messages[0]).toContain(message);
  // The 90,000 bad lines would otherwise bring an issue each.
  expect(messages.length).toBeLessThan(2000);
});

it.each([
  ["manifest.json", "包根目录缺少 manifest.json"],
  ["records.jsonl", "找不到记录文件 records.jsonl"],
  ["images/a.png", "包内找不到图片：a.png"],
  ["images", "包内找不到图片：a.png"],
])("does not follow a link from %s out of the package", async (name, message) => {
  // The file or folder is moved outside and a link takes its place, so its content could still be
  // read through the link. It must be reported as missing all the same.
  const root = withImage([IMAGE]);
  const outside = join(tempDir(), "outside");
  renameSync(join(root, name), outside);
  symlinkSync(outside, join(root, name));

  expect(await messagesOf(root)).toEqual([message]);
});

describe("a zip", () => {
  // The packages themselves are built elsewhere, so what is listed here comes from unpacking.
  const unpackedFolders = () => readdirSync(shell.info.tempDir);

  it("is unpacked once, again when it has been repaired, and leaves nothing behind", async () => {
    const zip = zipFolder(makeRiskPackage([IMAGE]));
    expect(await messagesOf(zip)).toEqual(["包内找不到图片：a.png"]);
    const first = unpackedFolders();
    await messagesOf(zip);
    // A second unpacking would have made a folder with another name.
    expect(unpackedFolders()).toEqual(first);

    zipFolder(withImage([IMAGE]), zip);
    expect(await messagesOf(zip)).toEqual([]);
    // The folder of the earlier version was deleted when the repaired zip was unpacked.
    expect(unpackedFolders()).toHaveLength(1);

    await discardUnpackedPackages();
    expect(unpackedFolders()).toEqual([]);
  });

  // The two bytes of the first name are "猫" in GBK but also valid UTF-8 for "è", so the bytes
  // alone cannot settle it and the mark of a Windows zip has to. Its backslash must work as a
  // folder separator.
  it("keeps the Chinese names of Windows and macOS, and makes no link", async () => {
    const zip = zipFolder(
      makeRiskPackage(["猫.png", "狗.png", "link.png"].map((image) => ({ ...IMAGE, image }))),
      undefined,
      [
        { name: Buffer.from("images\\\xc3\xa8.png", "latin1"), content: "gbk", isFromWindows: true },
        { name: Buffer.from("images/狗.png"), content: "utf-8" },
        { name: "images/link.png", content: "/etc/passwd", isLink: true },
      ],
    );

    // Both Chinese names were found, and the link was left out instead of being followed or
    // created.
    expect(await messagesOf(zip)).toEqual(["包内找不到图片：link.png"]);
  });

  // `claims` makes the zip's own entries lie about their content. Three files of one character
  // claim 4 GB each, and 12 GB is above the limit, so that refusal goes by the claimed sizes. The
  // first row climbs two folders up from "images" and so leaves the package.
  it.each<[string, ZipEntry[]]>([
    ["路径超出风险数据包", [{ name: "images\\..\\..\\x", content: "x" }]],
    ["文件已损坏：x", [{ name: "x", content: "x", claims: { checksum: 1 } }]],
    ["文件不完整或已损坏", [{ name: "x", content: "x".repeat(9999), claims: { sizeBytes: 1 } }]],
    [
      "解压后超过 10GB 上限",
      ["x", "y", "z"].map((name) => ({ name, content: "x", claims: { sizeBytes: 4e9 } })),
    ],
  ])("is refused with %s", async (reason, entries) => {
    const messages = await messagesOf(zipFolder(makeRiskPackage([TEXT]), undefined, entries));

    expect(messages).toEqual([expect.stringContaining(`zip 解压失败：${reason}`)]);
    // A failed unpacking must clean up after itself, since its folder is not remembered for the
    // shutdown.
    expect(listFiles(shell.info.tempDir)).toEqual([]);
  });

  it("is called incomplete when its download broke off", async () => {
    const zip = zipFolder(withImage([IMAGE]));
    // A zip keeps its table of contents at the end, so cutting the file off loses it. The user
    // gets advice instead of the library's own message.
    truncateSync(zip, 200);

    expect(await messagesOf(zip)).toEqual(["zip 解压失败：文件不完整或已损坏，请重新下载后再试"]);
  });
});
