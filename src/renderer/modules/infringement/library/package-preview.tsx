import { Badge, type Column, Folded, Notice, Table } from "@renderer/components/ui";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import { CATEGORY_LABELS } from "@shared/infringement-groups";
import type {
  RiskPackageIssue,
  RiskPackageManifest,
  RiskPackagePreview,
  RiskPackageRecordPreview,
  RiskPackageSummary,
} from "@shared/types";
import { joinPresent } from "../format";
import { Thumb } from "../thumb";
import { Chip, type ChipLook, KIND_LABELS, SOURCE_LABELS, shownTitle, VERDICT_CHIPS } from "./labels";

const SHOWN = { errors: 100, warnings: 200, records: 200 };

const STATUS_CHIPS: Record<RiskPackageRecordPreview["status"], ChipLook> = {
  new: { label: "新增", tone: "success" },
  existing: { label: "已存在", tone: "neutral" },
  merged: { label: "合并", tone: "info" },
  blocked: { label: "有错误", tone: "danger" },
};

const COLUMNS: Column<RiskPackageRecordPreview>[] = [
  { header: "行", widthPx: 52, cell: ({ line }) => line },
  { header: "图片", widthPx: 52, cell: ({ imagePath }) => <Thumb path={imagePath} size={36} /> },
  { header: "类型", widthPx: 68, cell: ({ kind }) => known(KIND_LABELS, kind) ?? invalid(kind) },
  {
    header: "结论",
    widthPx: 64,
    cell: ({ verdict }) => {
      const look = known(VERDICT_CHIPS, verdict);
      return look ? <Chip {...look} /> : invalid(verdict);
    },
  },
  { header: "类别", widthPx: 68, cell: ({ category }) => CATEGORY_LABELS[category] },
  { header: "标题", cell: shownTitle },
  { header: "状态", widthPx: 64, cell: ({ status }) => <Chip {...STATUS_CHIPS[status]} /> },
  { header: "问题", cell: ({ errors, warnings }) => [...errors, ...warnings].join("；") },
];

export function PackagePreview({
  preview: { summary, manifest, issues, records },
}: {
  preview: RiskPackagePreview;
}) {
  const errors = issues.filter(({ severity }) => severity === "error");
  const warnings = issues.filter(({ severity }) => severity === "warning");

  return (
    <>
      <Counters {...summary} />
      <ManifestLine {...manifest} />
      {errors.length > 0 && (
        <Notice tone="danger" title={`错误（${errors.length}）：改好后点「重新校验」`}>
          <Lines texts={errors.slice(0, SHOWN.errors).map((issue) => issueText(issue) + valueText(issue))} />
        </Notice>
      )}
      {warnings.length > 0 && (
        <Folded summary={`提醒（${summary.warnings}）`}>
          <Lines texts={warnings.slice(0, SHOWN.warnings).map(issueText)} />
        </Folded>
      )}
      {records.length > 0 && (
        <Table
          label="风险数据包记录"
          columns={COLUMNS}
          rows={records.slice(0, SHOWN.records)}
          rowKey={({ line }) => line}
          rowHeightPx={44}
          className="max-h-64"
        />
      )}
      {records.length > SHOWN.records && (
        <p className="text-gray-500">{`仅展示前 ${SHOWN.records} 条 / 共 ${summary.records} 条`}</p>
      )}
    </>
  );
}

export function Lines({ texts }: { texts: string[] }) {
  return (
    <ul className="max-h-32 overflow-y-auto wrap-anywhere">
      {texts.map((text, index) => (
        <li key={index}>{text}</li>
      ))}
    </ul>
  );
}

function Counters(summary: RiskPackageSummary) {
  return (
    <div className="flex flex-wrap gap-1.5">
      <Badge>{`记录 ${summary.records}`}</Badge>
      <Badge tone="success">{`可导入 ${summary.importable}`}</Badge>
      <Badge tone="danger">{`有错误 ${summary.blocked}`}</Badge>
      <Badge>{`提醒 ${summary.warnings}`}</Badge>
      <Badge tone="info">{`新增 ${summary.new}`}</Badge>
      <Badge>{`已存在 ${summary.existing}`}</Badge>
      <Badge>{`合并 ${summary.merged}`}</Badge>
      <Badge>{`图片 ${summary.images}`}</Badge>
      {summary.missingImages > 0 && <Badge tone="danger">{`缺图 ${summary.missingImages}`}</Badge>}
      {summary.looseImages > 0 && <Badge tone="warning">{`散图 ${summary.looseImages}`}</Badge>}
    </div>
  );
}

function ManifestLine({ source, generatedAt, defaults }: RiskPackageManifest) {
  const defaultTexts = [
    defaults?.category && `类别 ${CATEGORY_LABELS[defaults.category]}`,
    defaults?.platform && `平台 ${defaults.platform}`,
  ];
  return (
    <p className="flex flex-wrap gap-x-4 text-gray-400 wrap-anywhere">
      <span>{`默认来源：${SOURCE_LABELS[source]}`}</span>
      <span>{`生成时间：${utcToLocalTime(generatedAt)}`}</span>
      {defaultTexts.some(Boolean) && (
        <span className="text-warning">{`默认值：${joinPresent(defaultTexts, " · ")}`}</span>
      )}
    </p>
  );
}

/** A record with errors holds its kind and its verdict as they were written. */
function known<Value>(table: Record<string, Value>, written: string): Value | undefined {
  return Object.hasOwn(table, written) ? table[written] : undefined;
}

function invalid(written: string) {
  return <Chip label="无效" tone="danger" title={written} />;
}

function issueText({ line, code, message }: RiskPackageIssue): string {
  return `${line === null ? "" : `第 ${line} 行 · `}[${code}] ${message}`;
}

function valueText({ field, value }: RiskPackageIssue): string {
  return value ? `（${field ?? "值"}：${value}）` : "";
}
