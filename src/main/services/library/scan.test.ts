/*
 * Runs the folder scan and the drop scan against real temporary folders and compares whole
 * results: files taken, files skipped with their reasons, CSV contents and the trace. Small trees
 * are written first, then some files are stretched or linked to reach the limits. Several tests
 * scan the same tree twice, with other options or another way of handing it over, to show what
 * depends on them.
 */
import { symlinkSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import { MAX_CSV_SIZE_BYTES, MAX_IMAGE_SIZE_BYTES } from "@shared/constants";
import type { ScanFolderResult } from "@shared/types";
import { describe, expect, it } from "vitest";
import { libraryService } from "./index";

const FOR_IMPORT = { collectCsv: true, firstSubdirFallback: true };

/**
 * Each file holds the two characters "12", which is where the `sizeBytes` of 2 and the CSV content
 * "12" in the expectations come from.
 */
const folderWith = (...files: string[]) =>
  writeTree(tempDir(), Object.fromEntries(files.map((file) => [file, "12"])));
const relPaths = ({ files }: ScanFolderResult) => files.map((file) => file.relPath);

describe("scanning a folder", () => {
  it("takes the first level in natural order and names what it left out", async () => {
    const folder = folderWith(
      "img10.png",
      "img2.JPG",
      "meta.CSV",
      "b/1.png",
      "a10/1.png",
      "a2/1.png",
      "_w/1.png",
    );

    // Two images on the first level are enough to stay there, although the subfolders hold some
    // too. The CSV is read and not counted as skipped, and `_w` is missing from the ignored
    // subfolders because names that begin with a dot or an underscore are filtered out.
    expect(await libraryService.scanImages(folder, FOR_IMPORT)).toEqual({
      files: ["img2.JPG", "img10.png"].map((filename) => ({
        path: join(folder, filename),
        filename,
        relPath: filename,
        sizeBytes: 2,
      })),
      skippedUnsupported: 0,
      skippedFiles: [],
      csvFiles: [{ path: join(folder, "meta.CSV"), filename: "meta.CSV", content: "12" }],
      trace: {
        collectedFrom: "root",
        rootImageCount: 2,
        ignoredSubdirs: ["a2", "a10", "b"],
        nestedCsvPaths: [],
      },
    });
  });

  it("goes down into the first subfolder with images only for an import", async () => {
    const folder = folderWith(
      "_w/a.png",
      "8/a.psd",
      ".c/a.png",
      "10/a.png",
      "9/a.png",
      "9/m.csv",
      "9/b.psd",
      "9/x/a.png",
    );

    // Without the fallback the subfolder is named but not read. "8" comes first in natural order
    // but holds no supported image, so the answer is "9", ahead of "10".
    expect(await libraryService.scanImages(folder)).toEqual({
      files: [],
      folderWithImages: "9",
      skippedUnsupported: 0,
      skippedFiles: [],
      csvFiles: [],
    });
    // The descent goes one level deep, so `9/x/a.png` stays out. A CSV found there is listed in
    // the trace by its path and not read.
    expect(await libraryService.scanImages(folder, FOR_IMPORT)).toMatchObject({
      files: [{ relPath: "9/a.png", path: join(folder, "9", "a.png") }],
      skippedFiles: [{ filename: "9/b.psd" }],
      csvFiles: [],
      trace: {
        collectedFrom: "subdir",
        subdirName: "9",
        ignoredSubdirs: ["8", "10"],
        nestedCsvPaths: [join(folder, "9", "m.csv")],
      },
    });
  });

  it("judges by extension, then by size, and passes over links", async () => {
    const folder = folderWith("._a.jpg", ".DS_Store", "big.PSD", "big.png", "limit.png", "png");
    // Truncating to a greater length fills the file with zeros, so the size is reached without
    // real picture data. Exactly the maximum is still accepted; one byte more is not.
    truncateSync(join(folder, "limit.png"), MAX_IMAGE_SIZE_BYTES);
    for (const name of ["big.png", "big.PSD"]) truncateSync(join(folder, name), MAX_IMAGE_SIZE_BYTES + 1);
    symlinkSync(join(folder, "limit.png"), join(folder, "link.png"));

    const result = await libraryService.scanImages(folder);

    expect(relPaths(result)).toEqual(["limit.png"]);
    const all = await libraryService.scanImages(folder, { anySize: true });
    expect(relPaths(all)).toEqual(["big.png", "limit.png"]);
    // `big.PSD` breaks both rules and is reported as unsupported, because the extension is judged
    // first. The link and `._a.jpg` appear nowhere, not even among the skipped.
    expect(Object.fromEntries(result.skippedFiles.map((file) => [file.filename, file.reason]))).toEqual({
      ".DS_Store": "unsupported",
      "big.PSD": "unsupported",
      "big.png": "oversize",
      png: "unsupported",
    });
  });

  it("takes no group from a drive's own folders", async () => {
    const drive = folderWith("$RECYCLE.BIN/a.png", "System Volume Information/a.png", "小狗/a.png");

    expect(await libraryService.scanImages(drive, FOR_IMPORT)).toMatchObject({
      files: [{ relPath: "小狗/a.png" }],
      trace: { subdirName: "小狗", ignoredSubdirs: [] },
    });
  });

  it("fails for a folder that is not there", async () => {
    const gone = join(tempDir(), "gone");

    await expect(libraryService.scanImages(gone)).rejects.toMatchObject({
      code: "E_FS_NOT_FOUND",
      message: `文件夹不存在: ${gone}`,
    });
  });
});

describe("scanning a drop", () => {
  it("joins files and folders, and merges their traces", async () => {
    const loose = folderWith("c.png", "meta.csv");
    symlinkSync(join(loose, "c.png"), join(loose, "link.png"));
    const [first, second] = [folderWith("c.png", "z/1.png"), folderWith("a/1.png", "y/1.png", "z/1.png")];
    const dropped = ["c.png", "link.png", "meta.csv", "gone"].map((name) => join(loose, name));

    // The first folder has an image of its own and gives a root trace; the second has none and
    // descends into "a". One descent makes the merged trace a "subdir" one, and the ignored "z" of
    // both folders appears once. The root count is 1, since the loose `c.png` belongs to no trace.
    // The two files called `c.png` compare as equal and keep the order of the drop.
    expect(await libraryService.scanDropped([first, ...dropped, second], FOR_IMPORT)).toMatchObject({
      files: [
        { relPath: "a/1.png" },
        { path: join(first, "c.png") },
        { path: join(loose, "c.png") },
        { relPath: "link.png" },
      ],
      skippedFiles: [{ filename: "gone", reason: "missing" }],
      csvFiles: [{ filename: "meta.csv" }],
      trace: { collectedFrom: "subdir", subdirName: "a", rootImageCount: 1, ignoredSubdirs: ["y", "z"] },
    });
    // Only folders leave a trace, so for loose files the key is absent altogether.
    expect(await libraryService.scanDropped(dropped, FOR_IMPORT)).not.toHaveProperty("trace");
  });

  it("names a CSV that is too large to read, and passes over the companions that macOS leaves", async () => {
    const folder = folderWith("a.png", "._a.png", "huge.csv", "meta.csv");
    truncateSync(join(folder, "huge.csv"), MAX_CSV_SIZE_BYTES + 1);
    const names = ["a.png", "._a.png", "huge.csv", "meta.csv"];

    // The same files arrive once through their folder and once one by one. These take different
    // branches of the scan, and both must give the same result.
    for (const dropped of [[folder], names.map((name) => join(folder, name))]) {
      expect(await libraryService.scanDropped(dropped, FOR_IMPORT)).toMatchObject({
        files: [{ filename: "a.png" }],
        skippedFiles: [{ filename: "huge.csv", reason: "oversize" }],
        csvFiles: [{ filename: "meta.csv" }],
      });
    }
  });

  it("counts every skipped file and details the first fifty", async () => {
    const names = Array.from({ length: 30 }, (_, index) => `${index}.txt`);

    const result = await libraryService.scanDropped([folderWith(...names), folderWith(...names)]);

    // Both folders share one collection of findings, so 30 and 30 add up to 60, and the limit of
    // 50 holds for the whole drop, not for each folder.
    expect([result.skippedUnsupported, result.skippedFiles.length]).toEqual([60, 50]);
  });
});
