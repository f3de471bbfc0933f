import { Button, Checkbox, Notice, ShortList } from "@renderer/components/ui";
import type { SyncReport } from "@shared/types";
import { clsx } from "clsx";
import type { ReactNode } from "react";
import type { Resolution, Ticks } from "./use-resolution";

interface ReportViewProps {
  report: SyncReport;
  focusPaths: string[];
  resolution: Resolution;
}

export function ReportView(props: ReportViewProps) {
  const { report, focusPaths } = props;
  const { vectorBackfilled, thumbsRepaired } = report;
  const vectorNote = vectorBackfilled > 0 && `已为 ${vectorBackfilled} 张未向量化的图片补充向量。`;

  return (
    <>
      <p className="text-xs text-gray-500">
        盘点本身不增删图库记录；需要点击「执行处理」或下方「重新入库恢复的文件」后才会入库。
      </p>
      {focusPaths.length > 0 && <RestoredFiles {...props} />}
      {hasDifferences(report) ? (
        <>
          {vectorNote && <Notice tone="info">{vectorNote}</Notice>}
          {thumbsRepaired > 0 && (
            <Notice tone="info">{`已补生成 ${thumbsRepaired} 张缩略图（WebP 新规格，支持透明底）。`}</Notice>
          )}
          <Differences {...props} />
        </>
      ) : (
        <Notice tone="success" title="数据库与文件系统一致，无差异。">
          {vectorNote}
          {thumbsRepaired > 0 && `已补生成 ${thumbsRepaired} 张缩略图（WebP 新规格）。`}
        </Notice>
      )}
    </>
  );
}

export function hasDifferences({ missing, unregistered, moved, nonStandard }: SyncReport): boolean {
  return [missing, unregistered, moved, nonStandard].some((rows) => rows.length > 0);
}

function RestoredFiles({ report, focusPaths, resolution }: ReportViewProps) {
  const unregistered = focusPaths.filter((path) =>
    report.unregistered.some(({ relPath }) => relPath === path),
  );
  const nonStandard = focusPaths.filter((path) => report.nonStandard.includes(path));
  const register = unregistered.length > 0 && (
    <Button
      variant="primary"
      disabled={resolution.isApplying}
      onClick={() => resolution.registerOnly(unregistered)}
    >
      {`重新入库恢复的文件（${unregistered.length}）`}
    </Button>
  );

  return (
    <Notice tone="info" title="回收站恢复的文件" action={register}>
      <p>{`已恢复 ${focusPaths.length} 个文件，需重新入库后才会重新出现在图库。`}</p>
      {nonStandard.length > 0 && (
        <p className="text-warning">以下恢复文件无法识别归属（文件名不符合命名规范），需手动改名后入库：</p>
      )}
      {nonStandard.map((path) => (
        <p key={path} className="font-mono">
          {path}
        </p>
      ))}
      {!register && nonStandard.length === 0 && (
        <p>本次恢复的文件未出现在未登记列表，可能已入库或文件名不可识别。</p>
      )}
    </Notice>
  );
}

const NON_STANDARD_HINT =
  "货号不符合归档格式，无法识别归属，仅提示不处理。货号格式：店铺代号_品类代号_6位序号（如 A_T_000001.jpg），或 店铺代号_品类代号_分组代号_6位序号";

function Differences({ report, resolution: { remove, register, move } }: ReportViewProps) {
  return (
    <>
      <Section
        title="文件丢失"
        hint="数据库有记录但磁盘上找不到文件"
        color="text-danger"
        className="rounded-lg border border-danger/40 bg-danger/6 p-3"
        rows={report.missing}
        textOf={({ name, filePath }) => `${name} ${filePath}`}
        line={({ imageId, name, filePath }) => (
          <Line ticks={remove} id={imageId} name={name} path={filePath} />
        )}
        footer={
          <p className="mt-1 font-medium text-danger">
            勾选项将从数据库移除（元信息、标签和复用一并移除）；未勾选项保留记录。
          </p>
        }
      />
      <Section
        title="未登记文件"
        hint="磁盘上存在但数据库无记录，可补录；勾选后需点下方「执行处理」才会入库"
        color="text-warning"
        rows={report.unregistered}
        textOf={({ relPath }) => relPath}
        line={({ relPath }) => <Line ticks={register} id={relPath} path={relPath} />}
      />
      <Section
        title="路径变更"
        hint="文件哈希相同但位置变化，更新数据库路径"
        color="text-accent"
        rows={report.moved}
        textOf={({ oldRelPath, newRelPath }) => `${oldRelPath} → ${newRelPath}`}
        line={({ imageId, name, oldRelPath, newRelPath }) => (
          <Line ticks={move} id={imageId} name={name} path={`${oldRelPath} → ${newRelPath}`} />
        )}
      />
      <Section
        title="非规范文件"
        hint={NON_STANDARD_HINT}
        color="text-gray-400"
        rows={report.nonStandard}
        textOf={(path) => path}
      />
    </>
  );
}

interface SectionProps<Row> {
  title: string;
  hint: string;
  color: string;
  className?: string;
  rows: Row[];
  textOf: (row: Row) => string;
  line?: (row: Row) => ReactNode;
  footer?: ReactNode;
}

function Section<Row>({ title, hint, color, className, rows, textOf, line, footer }: SectionProps<Row>) {
  if (rows.length === 0) return null;
  return (
    <section className={clsx("text-xs", className)}>
      <h3 className={clsx("text-sm font-semibold", color)}>{`${title}（${rows.length}）`}</h3>
      <p className="mb-1 text-gray-500">{hint}</p>
      <ShortList label={title} rows={rows} textOf={textOf}>
        {line}
      </ShortList>
      {footer}
    </section>
  );
}

function Line<Key>({ ticks, id, name, path }: { ticks: Ticks<Key>; id: Key; name?: string; path: string }) {
  return (
    <Checkbox checked={ticks.keys.has(id)} onChange={() => ticks.toggle(id)}>
      <span className="block truncate">
        {name && <span className="mr-3 font-mono">{name}</span>}
        <span className={clsx(name && "text-gray-500")}>{path}</span>
      </span>
    </Checkbox>
  );
}
