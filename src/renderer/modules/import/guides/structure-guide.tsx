import { Badge, Notice } from "@renderer/components/ui";
import { FileSpreadsheet, Folder, Image } from "lucide-react";

const INDENT_PX = 16;

type Tree = [depth: number, name: string][];

const SAME_LEVEL: Tree = [
  [0, "选中文件夹/"],
  [1, "001.png"],
  [1, "002.png"],
  [1, "meta.csv"],
];
const IN_SUBFOLDER: Tree = [
  [0, "选中文件夹/"],
  [1, "images/"],
  [2, "001.png"],
  [2, "002.png"],
  [1, "meta.csv"],
];

/** The two folder layouts that a scan understands, and the header of the CSV. */
export function StructureGuide() {
  return (
    <div className="flex flex-col gap-2 px-5 text-xs">
      <p className="text-gray-400">只支持以下两种目录结构；其余放法可能漏掉图片或 CSV。</p>
      <div className="grid gap-2 sm:grid-cols-2">
        <Layout label="结构 A" description="图片与 CSV 同一层" tree={SAME_LEVEL} />
        <Layout label="结构 B" description="图片在子文件夹，CSV 与它同级" tree={IN_SUBFOLDER} />
      </div>
      <CsvHeader />
      <Notice tone="warning">
        {
          "CSV 放进结构 B 的子文件夹里不会自动载入；图片和子文件夹混在同一层时，子文件夹被忽略；有多个子文件夹时只取第一个有图片的。"
        }
      </Notice>
    </div>
  );
}

function Layout({ label, description, tree }: { label: string; description: string; tree: Tree }) {
  return (
    <section className="card p-3">
      <h3 className="mb-2 flex items-center gap-2">
        <Badge tone="success">{label}</Badge>
        {description}
      </h3>
      <ul className="font-mono text-gray-300">
        {tree.map(([depth, name]) => (
          <li key={name} className="flex items-center gap-1.5" style={{ paddingLeft: depth * INDENT_PX }}>
            <EntryIcon name={name} />
            {name}
          </li>
        ))}
      </ul>
    </section>
  );
}

function EntryIcon({ name }: { name: string }) {
  if (name.endsWith("/")) return <Folder className="size-3.5 text-warning" />;
  return name.endsWith(".csv") ? (
    <FileSpreadsheet className="size-3.5 text-success" />
  ) : (
    <Image className="size-3.5 text-accent" />
  );
}

function CsvHeader() {
  return (
    <section className="card flex flex-col gap-2 p-3">
      <h3 className="flex items-center gap-2">
        <Badge tone="accent">CSV 表头</Badge>
        第一行表头；只有「文件名」列必填，其余可选、顺序任意
      </h3>
      <table className="w-full table-fixed text-left [&_:is(th,td)]:border [&_:is(th,td)]:px-2 [&_:is(th,td)]:py-0.5">
        <thead className="bg-sunken">
          <tr className="*:font-medium">
            <th>
              文件名<span className="text-warning">*</span>
            </th>
            <th>产品ID</th>
            <th>标题</th>
            <th>元素描述</th>
            <th>备注</th>
          </tr>
        </thead>
        <tbody className="text-gray-400">
          <tr>
            <td>示例图01</td>
            <td>SKU-123</td>
            <td>夏季T恤</td>
            <td>胸前印花图案</td>
            <td>主图用</td>
          </tr>
        </tbody>
      </table>
      <p className="text-gray-500">
        {
          "「文件名」填图片名（含或不含扩展名均可），按它逐张匹配元信息；也兼容英文表头 filename / product_id / title / element_desc / note。"
        }
      </p>
    </section>
  );
}
