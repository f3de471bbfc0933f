/*
 * Feeds short CSV texts to `parseMetaCsv` and compares the entries, the count of records used and
 * the messages. The function keeps no state, so a case is just a text and its expected result.
 */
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
  ["quoted commas, quotes and breaks", 'name,title\na,"x, ""y""\r\nz"', { a: { title: 'x, "y"\nz' } }],
  [
    "inch marks",
    'name,title\na,12" 圆形\nb,"3" 方形"',
    { a: { title: '12" 圆形' }, b: { title: '3" 方形' } },
  ],
  ["an empty quoted field", 'name,title,note\na,"",n', { a: { note: "n" } }],
  ["every kind of line end", "name\r\na\rb\nc", { a: {}, b: {}, c: {} }],
  ["headers in any case", " Product_ID ,x,FILENAME\n 7 ,y, a.png ", { a: { productId: "7" } }],
  ["the gallery's own spelling", "文件名,产品 ID\na,7", { a: { productId: "7" } }],
  ["the first of two like columns", "文件名,filename,标题,title\na,b,,d", { a: {} }],
  [
    "only a picture's ending as one",
    "name\n1.1\n1.2.PNG\n.png\nx.",
    { "1.1": {}, "1.2": {}, "": {}, "x.": {} },
  ],
])("reads %s", (_, text, metaMap) => {
  // `toStrictEqual` also fails on a key that is present but undefined, so an empty cell must leave
  // its field out.
  expect(parseMetaCsv(text).metaMap).toStrictEqual(metaMap);
});

it("keeps the later of two records whole and says so, and numbers faults without the blank lines", () => {
  // The header is row 1 and blank rows go before the numbering, so "short" is row 3 and "new,a"
  // row 4. The last record repeats the same data for "a": it counts in `rowCount` but raises no
  // message.
  expect(
    parseMetaCsv("title,name,note\r\n\r\nold,a.png,n\r\n , ,\r\nshort\r\nnew,a\r\nnew,a.jpg\r\n"),
  ).toStrictEqual({
    metaMap: { a: { title: "new" } },
    rowCount: 3,
    errors: ["第 3 行：文件名为空，已跳过", "第 4 行：「a」在前面已有一行，内容不同，以这一行为准"],
  });
});

it("names a quote that has swallowed lines, and uses nothing of that row", () => {
  expect(parseMetaCsv('name,title\na,x\nb,"y\nc,z\nd,w')).toStrictEqual({
    metaMap: { a: { title: "x" } },
    rowCount: 1,
    errors: [expect.stringMatching(/^第 3 行：引号没有成对/)],
  });
});

it("keeps the entry of a file named like an object's prototype", () => {
  // Compared as text, since `__proto__` in an object literal would set the prototype instead of a
  // key.
  expect(JSON.stringify(parseMetaCsv("name,title\n__proto__.png,x").metaMap)).toBe(
    '{"__proto__":{"title":"x"}}',
  );
});

it.each([
  ["\uFEFF \n,,", ["CSV 为空"]],
  ["title\nx", ["缺少「文件名」一列"]],
  ["filename\n", []],
])("finds no entry in %j", (text, errors) => {
  expect(parseMetaCsv(text)).toEqual({ metaMap: {}, rowCount: 0, errors });
});
