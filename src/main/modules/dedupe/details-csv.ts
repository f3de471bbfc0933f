import { toCsv } from "@main/lib/csv";
import { fileTimeStamp } from "@main/lib/local-time";
import { formatSimilarity } from "@shared/dedupe";
import type {
  DedupeResultV2,
  DuplicateGroup,
  DuplicateType,
  GroupDecisions,
  ReviewDecisions,
} from "@shared/types";

const COLUMNS = [
  "组ID",
  "重复类型",
  "文件",
  "相似度",
  "推荐",
  "状态",
  "对方店铺",
  "对方品类",
  "对方文件",
  "备注",
] as const;

const REMARKS: Record<DuplicateType, string> = {
  EXACT: "SHA-256 完全相同",
  NEAR_DUPLICATE: "高度相似，像素核对一致",
  VISUAL_SIMILAR: "视觉相似，人工审核",
  GALLERY_CONFLICT: "与图库已有图片冲突",
};

type DetailRow = Partial<Record<(typeof COLUMNS)[number], string>>;

export function listDetailRows(
  { groups, available, failed }: DedupeResultV2,
  decisions: ReviewDecisions,
): DetailRow[] {
  return [
    ...groups.flatMap((group) => rowsOfGroup(group, decisions[group.id] ?? {})),
    ...available.map(({ file }) => ({ 重复类型: "可用", 文件: file })),
    ...failed.map(({ file, error }) => ({ 重复类型: "无法比对", 文件: file, 备注: error })),
  ];
}

export function toDetailsCsv(rows: DetailRow[]): string {
  return toCsv([COLUMNS, ...rows.map((row) => COLUMNS.map((column) => row[column] ?? ""))]);
}

export function detailsFilename(now: Date): string {
  return `去重明细_${fileTimeStamp(now)}.csv`;
}

function rowsOfGroup(group: DuplicateGroup, decisions: GroupDecisions): DetailRow[] {
  const [hit] = group.galleryHits ?? [];
  return group.items.map(({ id, filename, similarity, decision }) => ({
    组ID: group.id,
    重复类型: group.type,
    文件: filename,
    相似度: similarity ? formatSimilarity(similarity) : "",
    推荐: id === group.recommendation?.keepItemId ? "推荐保留" : "",
    状态: decisions[id] ?? decision,
    对方店铺: hit?.storeName,
    对方品类: hit?.categoryName,
    对方文件: hit?.name,
    备注: REMARKS[group.type],
  }));
}
