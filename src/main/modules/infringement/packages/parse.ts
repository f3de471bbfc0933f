/*
 * Turns a package folder into checked records plus a list of what is wrong with it. The root is
 * resolved first, then the manifest is parsed, and the records are read with the settings that the
 * manifest gives; when one of these steps fails, the later ones are skipped. Two arrays are filled
 * along the way: `issues` for the package as a whole, and `records`, each with issues of its own.
 * Pictures without a record are looked for last, because that needs the complete list of records.
 */
import { join } from "node:path";
import { readFolder } from "@main/lib/folder";
import { TimeSlice } from "@main/lib/time-slice";
import { composed } from "@shared/compare-text";
import { errorMessage } from "@shared/errors";
import type { RiskPackageIssue, RiskPackageManifest } from "@shared/types";
import { asWritten, isError, issue, MAX_REPORTED, reportTo } from "./issues";
import { emptyManifest, parseManifest } from "./manifest";
import { resolveRoot } from "./open";
import { findInPackage, readUpTo } from "./paths";
import { normalizeRecord, type ParsedRiskRecord } from "./record";
import { RecordFileError, readCsv, readJsonl } from "./record-file";

export interface ParsedRiskPackage {
  /**
   * The empty manifest when the package has none that can be used.
   */
  manifest: RiskPackageManifest;
  /**
   * Those read before a stop stay here, so a filled list does not prove that the file was read to
   * its end.
   */
  records: ParsedRiskRecord[];
  /** Of the package as a whole; each record has its own. */
  issues: RiskPackageIssue[];
  /** Pictures that no record names, below the image folder. */
  looseImages: string[];
}

const MAX_RECORD_FILE_MB = 64;
const IMAGE_NAME = /\.(jpe?g|png|webp|bmp|tiff?|heic|avif)$/i;

/** Reads and checks a whole package. It fails only where the disk does; the rest comes back as issues. */
export async function parseRiskPackage(packagePath: string): Promise<ParsedRiskPackage> {
  const issues: RiskPackageIssue[] = [];
  const report = reportTo(issues);
  const root = await resolveRoot(packagePath, report);
  const manifest = root && (await parseManifest(root, issues));
  const records: ParsedRiskRecord[] = [];
  // False or empty as soon as the root, the manifest or the record file fails. Loose pictures and
  // the declared count are then left unchecked, since the unread records would make both come out
  // wrong.
  const isWhole = manifest && (await readRecords(root, manifest, records, issues));
  if (!isWhole) return { manifest: manifest || emptyManifest, records, issues, looseImages: [] };

  const looseImages = await findLooseImages(root, manifest, records);
  if (looseImages.length > 0) report("W_LOOSE_IMAGES", `包内有 ${looseImages.length} 张图片未被任何记录引用`);
  // A line that could not be parsed gives no record: with 10 declared and one broken line, 9 are
  // counted and the warning appears.
  const declared = manifest.counts?.records;
  if (declared !== undefined && declared !== records.length) {
    report(
      "W_COUNT_MISMATCH",
      `manifest.counts.records=${asWritten(declared)}，实际解析 ${records.length} 条`,
    );
  }
  return { manifest, records, issues, looseImages };
}

/**
 * Package issues come first, then those of the records in file order.
 */
export function allIssues({ issues, records }: ParsedRiskPackage): RiskPackageIssue[] {
  return [...issues, ...records.flatMap((record) => record.issues)];
}

/** Adds to `records`, and answers whether it came to the end of the file. If not, an error says why. */
async function readRecords(
  root: string,
  manifest: RiskPackageManifest,
  records: ParsedRiskRecord[],
  issues: RiskPackageIssue[],
): Promise<boolean> {
  const report = reportTo(issues);
  // A failed read becomes an issue instead of an exception, so what arrives here need not be a
  // Buffer.
  const bytes = await readUpTo(join(root, manifest.recordFile), MAX_RECORD_FILE_MB).catch((error) =>
    report("E_RECORD_FILE_MISSING", `无法读取记录文件：${errorMessage(error)}`),
  );
  if (!(bytes instanceof Buffer)) return false;

  const read = manifest.recordFormat === "csv" ? readCsv : readJsonl;
  const firstLines = new Map<string, number>();
  const slice = new TimeSlice();
  let errorCount = 0;
  try {
    // The readers are generators: what they throw for an unreadable file surfaces in this loop,
    // and so inside the `try`.
    for (const raw of read(bytes, issues)) {
      if (raw) {
        const record = await normalizeRecord(raw, root, manifest);
        refuseRepeatedReference(record, firstLines);
        records.push(record);
        errorCount += record.issues.filter(isError).length;
      }
      // Warnings of single records do not count here, but package issues of either severity do.
      // The record that passes the limit has already been added.
      if (errorCount + issues.length > MAX_REPORTED)
        throw new RecordFileError(`问题超过 ${MAX_REPORTED} 个，其余记录未校验`);
      await slice.yieldIfSpent();
    }
    return true;
  } catch (error) {
    // A disk error while a picture is looked up or hashed is no fault of the record file, and goes
    // on to the caller.
    if (!(error instanceof RecordFileError)) throw error;
    // In front, because the page shows only the first errors.
    issues.unshift(issue("E_RECORD_PARSE", error.message));
    return false;
  }
}

function refuseRepeatedReference(
  { externalRef: value, line, issues }: ParsedRiskRecord,
  firstLines: Map<string, number>,
): void {
  if (!value) return;
  const first = firstLines.get(value);
  const place = { line, field: "external_ref", value };
  if (first)
    issues.push(issue("E_DUPLICATE_REF", `external_ref 在包内重复（首次出现在第 ${first} 行）`, place));
  else firstLines.set(value, line);
}

async function findLooseImages(root: string, manifest: RiskPackageManifest, records: ParsedRiskRecord[]) {
  const folder = await findInPackage(root, manifest.imageRoot);
  // Both sides are composed, or an accented name packed on a Mac would count as loose although a
  // record names it.
  const referenced = new Set(records.map(({ imageRelative }) => composed(imageRelative ?? "")));
  return folder ? (await listImages(folder)).filter((path) => !referenced.has(composed(path))) : [];
}

/** Hidden entries are passed over, and links are not followed. */
async function listImages(folder: string, prefix = ""): Promise<string[]> {
  const isVisible = (name: string) => !name.startsWith(".");
  const { files, folders } = await readFolder(folder);
  // The prefix is built with "/" on every platform, as records write their paths: "b.png" in
  // folder "a" becomes "a/b.png".
  const paths = [
    files.filter((name) => isVisible(name) && IMAGE_NAME.test(name)).map((name) => prefix + name),
  ];
  for (const name of folders.filter(isVisible)) {
    paths.push(await listImages(join(folder, name), `${prefix}${name}/`));
  }
  return paths.flat();
}
