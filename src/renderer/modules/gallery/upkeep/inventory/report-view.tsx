import { Button, Checkbox, Notice, ShortList } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { isDiskFull } from "@shared/errors";
import type { SyncReport } from "@shared/types";
import { clsx } from "clsx";
import type { ReactNode } from "react";
import { isMostlyMissing, type Resolution, type Ticks } from "./use-resolution";

interface ReportViewProps {
  report: SyncReport;
  focusPaths: string[];
  resolution: Resolution;
}

export function ReportView(props: ReportViewProps) {
  const { report, focusPaths } = props;
  return (
    <>
      {focusPaths.length > 0 && <RestoredFiles {...props} />}
      {report.vectorFailure && <UnrecognisedNotice failure={report.vectorFailure} />}
      {hasDifferences(report) ? (
        <>
          <p className="text-xs text-gray-500">下面勾选的各项，点「执行处理」后才会处理。</p>
          {repairsOf(report).map((repair) => (
            <Notice key={repair} tone="info">
              {repair}
            </Notice>
          ))}
          <Differences {...props} />
        </>
      ) : (
        <Notice tone="success" title="图库和文件夹里的文件一致，没有要处理的。">
          {repairsOf(report)}
        </Notice>
      )}
    </>
  );
}

function UnrecognisedNotice({ failure }: { failure: string }) {
  const [title, advice] = isDiskFull({ message: failure })
    ? ["部分图片还没有识别", "请清理磁盘"]
    : ["识别服务不可用，部分图片还没有识别", "请到「设置 → 智能功能」检查识别组件"];
  return (
    <Notice tone="warning" title={title}>
      {`${failure}。${advice}，之后再盘点一次即可补齐。`}
    </Notice>
  );
}

export function hasDifferences(report: SyncReport): boolean {
  const { missing, unregistered, moved, copies, nonStandard, damaged } = report;
  return [missing, unregistered, moved, copies, nonStandard, damaged].some((rows) => rows.length > 0);
}

/** What the scan has mended by itself. */
function repairsOf({ editedCount, vectorBackfilled, thumbsRepaired }: SyncReport): string[] {
  return [
    editedCount > 0 && `${editedCount} 张图片在文件夹里改过，图库已更新为新内容。`,
    vectorBackfilled > 0 && `已补识别 ${vectorBackfilled} 张图片。`,
    thumbsRepaired > 0 && `已补生成 ${thumbsRepaired} 张缩略图。`,
  ].filter((line) => line !== false);
}

function RestoredFiles({ report, focusPaths, resolution }: ReportViewProps) {
  const unregistered = focusPaths.filter((path) =>
    report.unregistered.some(({ relPath }) => relPath === path),
  );
  const nonStandard = focusPaths.filter((path) => report.nonStandard.includes(path));
  const copies = report.copies.filter(({ relPath }) => focusPaths.includes(relPath));
  const register = unregistered.length > 0 && (
    <Button
      variant="primary"
      disabled={resolution.isApplying}
      onClick={() => resolution.registerOnly(unregistered)}
    >
      {`补录恢复的文件（${unregistered.length}）`}
    </Button>
  );

  return (
    <Notice tone="info" title="回收站恢复的文件" action={register}>
      <p>{`已恢复 ${focusPaths.length} 个文件，补录后才会重新出现在图库。`}</p>
      {nonStandard.length > 0 && (
        <p className="text-warning">以下文件的文件名不是货号，看不出属于哪个分组，需手动改名后补录：</p>
      )}
      {nonStandard.map((path) => (
        <p key={path} className="font-mono">
          {path}
        </p>
      ))}
      {copies.length > 0 && (
        <p>{`其中 ${copies.length} 个与图库里的图片完全相同，无需补录；可在下方「重复副本」里移回回收站。`}</p>
      )}
      {!register && nonStandard.length + copies.length === 0 && (
        <p>刚恢复的文件不在「未登记文件」里，可能已经补录过了。</p>
      )}
    </Notice>
  );
}

const NON_STANDARD_HINT =
  "文件名不是货号，看不出属于哪个分组，仅提示不处理。货号格式：店铺代号_品类代号_6位序号（如 A_T_000001.jpg），或 店铺代号_品类代号_分组代号_6位序号";

function Differences({ report, resolution: { remove, register, move, trash } }: ReportViewProps) {
  return (
    <>
      {isMostlyMissing(report) && (
        <Notice
          tone="danger"
          title={`图库的 ${formatCount(report.archivedCount)} 张图片中，有 ${formatCount(report.missing.length)} 张不在这个文件夹里`}
        >
          {
            "可能选错了图库文件夹，或者图片没有复制完整。请先到「设置 → 图库 → 图库位置」检查，不要急着移除记录。"
          }
        </Notice>
      )}
      <Section
        title="文件丢失"
        hint="图库里有记录，但文件夹里找不到文件"
        color="text-danger"
        className="rounded-lg border border-danger/40 bg-danger/6 p-3"
        rows={report.missing}
        ticks={remove}
        keyOf={({ imageId }) => imageId}
        textOf={({ name, filePath }) => `${name} ${filePath}`}
        line={({ name, filePath }) => <Line name={name} path={filePath} />}
        footer={
          <p className="mt-1 font-medium text-danger">
            勾选的会从图库移除，元信息、标签和复用一并移除；没勾选的保留。
          </p>
        }
      />
      <Section
        title="未登记文件"
        hint="文件夹里有文件，但图库里没有记录；处理后会补录进图库"
        color="text-warning"
        rows={report.unregistered}
        ticks={register}
        keyOf={({ relPath }) => relPath}
        textOf={({ relPath }) => relPath}
      />
      <Section
        title="路径变更"
        hint="图片没变，只是换了位置；处理后会更新图库记录"
        color="text-accent"
        rows={report.moved}
        ticks={move}
        keyOf={({ imageId }) => imageId}
        textOf={({ oldRelPath, newRelPath }) => `${oldRelPath} → ${newRelPath}`}
        line={({ name, oldRelPath, newRelPath }) => (
          <Line name={name} path={`${oldRelPath} → ${newRelPath}`} />
        )}
      />
      <Section
        title="重复副本"
        hint="与图库里的图片完全相同，无需补录；不需要的可以勾选，移入回收站"
        color="text-warning"
        rows={report.copies}
        ticks={trash}
        keyOf={({ relPath }) => relPath}
        textOf={({ relPath, name }) => `${relPath} 与 ${name} 相同`}
        line={({ relPath, name }) => <Line name={name} path={relPath} />}
      />
      <Section
        title="文件损坏"
        hint="文件打不开，图库记录和缩略图保留；请找回原图，在图库里用「替换图片」换上"
        color="text-danger"
        rows={report.damaged}
        textOf={(path) => path}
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

interface SectionProps<Row, Key> {
  title: string;
  hint: string;
  color: string;
  className?: string;
  rows: Row[];
  textOf: (row: Row) => string;
  /** Draws the line in place of its plain text. */
  line?: (row: Row) => ReactNode;
  /** Without them there is nothing to choose. */
  ticks?: Ticks<Key>;
  keyOf?: (row: Row) => Key;
  footer?: ReactNode;
}

function Section<Row, Key>(props: SectionProps<Row, Key>) {
  const { title, hint, color, className, rows, textOf, line = textOf, ticks, keyOf, footer } = props;
  if (rows.length === 0) return null;
  const tickable =
    ticks &&
    keyOf &&
    ((row: Row) => (
      <Checkbox checked={ticks.keys.has(keyOf(row))} onChange={() => ticks.toggle(keyOf(row))}>
        {line(row)}
      </Checkbox>
    ));
  return (
    <section className={clsx("text-xs", className)}>
      <header className="flex items-center justify-between">
        <h3 className={clsx("text-sm font-semibold", color)}>{`${title}（${formatCount(rows.length)}）`}</h3>
        {ticks && keyOf && rows.length > 1 && (
          <Button size="sm" variant="ghost" onClick={() => ticks.toggleAll(rows.map(keyOf))}>
            {ticks.keys.size === rows.length ? "全不选" : "全选"}
          </Button>
        )}
      </header>
      <p className="mb-1 text-gray-500">{hint}</p>
      <ShortList label={title} rows={rows} textOf={textOf}>
        {tickable ?? line}
      </ShortList>
      {footer}
    </section>
  );
}

function Line({ name, path }: { name: string; path: string }) {
  return (
    <span className="block truncate">
      <span className="mr-3 font-mono">{name}</span>
      <span className="text-gray-500">{path}</span>
    </span>
  );
}
