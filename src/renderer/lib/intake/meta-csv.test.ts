import { expect, it } from "vitest";
import { META_CSV_TEMPLATE, parseMetaCsv } from "./meta-csv";

it("reads its own template", () => {
  expect(parseMetaCsv(META_CSV_TEMPLATE)).toEqual({
    metaMap: {
      示例图01: { productId: "SKU-123", title: "夏季T恤", elementDesc: "胸前印花图案", note: "主图用" },
    },
    rowCount: 1,
    errors: [],
  });
});

it.each([
  ["quoted commas, quotes and breaks", 'name,title\na,"x, ""y""\r\nz"', { a: { title: 'x, "y"\r\nz' } }],
  ["a quote inside a field", 'name,title\na,x"y,z"w', { a: { title: "xy,zw" } }],
  ["an empty quoted field", 'name,title,note\na,"",n', { a: { note: "n" } }],
  ["a quote left open", 'name,title\na,"x\nb,y', { a: { title: "x\nb,y" } }],
  ["every kind of line end", "name\r\na\rb\nc", { a: {}, b: {}, c: {} }],
  ["headers in any case", " Product_ID ,x,FILENAME\n 7 ,y, a.png ", { a: { productId: "7" } }],
  ["the first of two like columns", "文件名,filename,标题,title\na,b,,d", { a: {} }],
  ["only the last extension as one", "name\na.b.png\n.png\nx.", { "a.b": {}, "": {}, "x.": {} }],
])("reads %s", (_, text, metaMap) => {
  expect(parseMetaCsv(text).metaMap).toStrictEqual(metaMap);
});

it("keeps the later of two records whole, and numbers faults without the blank lines", () => {
  expect(parseMetaCsv("title,name,note\r\n\r\nold,a.png,n\r\n , ,\r\nshort\r\nnew,a\r\n")).toStrictEqual({
    metaMap: { a: { title: "new" } },
    rowCount: 2,
    errors: ["第 3 行：文件名为空，已跳过"],
  });
});

it("keeps the entry of a file named like an object's prototype", () => {
  expect(JSON.stringify(parseMetaCsv("name,title\n__proto__.png,x").metaMap)).toBe(
    '{"__proto__":{"title":"x"}}',
  );
});

it.each([
  ["\uFEFF \n,,", ["CSV 为空"]],
  ["title\nx", ["缺少 filename 列（表头需包含 filename 或 文件名）"]],
  ["filename\n", []],
])("finds no entry in %j", (text, errors) => {
  expect(parseMetaCsv(text)).toEqual({ metaMap: {}, rowCount: 0, errors });
});
