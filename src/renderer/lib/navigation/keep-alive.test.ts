import { installFakeApi } from "@kit/fake-api";
import "@renderer/modules";
import { useImportWorkbench } from "@renderer/modules/import";
import { setPageDirty } from "@renderer/stores/page-dirty-store";
import { newRunningTask } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { expect, it } from "vitest";
import { isPageDirty, selectKeepAlive } from "./keep-alive";

it.each([
  { kept: "ab", visit: "x", dirty: "", after: "abx" },
  { kept: "abcd", visit: "x", dirty: "", after: "bcdx" },
  { kept: "abcd", visit: "x", dirty: "a", after: "acdx" },
  { kept: "abcde", visit: "x", dirty: "ab", after: "abex" },
  { kept: "abcde", visit: "x", dirty: "abcde", after: "abcdex" },
  { kept: "abcde", visit: "a", dirty: "", after: "cdea" },
])("keeps $after of $kept on visiting $visit, with $dirty dirty", ({ kept, visit, dirty, after }) => {
  expect(selectKeepAlive([...kept], visit, 4, (id) => dirty.includes(id))).toEqual([...after]);
});

it("spares a page with unsaved work or a running task of its own", () => {
  installFakeApi();
  setPageDirty("convert", true);
  useTaskStore.setState({
    tasks: {
      a: newRunningTask("a", "sync", 0),
      b: { ...newRunningTask("b", "dedupe", 0), status: "finished" },
    },
  });

  const pages = ["home", "gallery", "dedupe", "convert"] as const;
  expect(pages.filter(isPageDirty)).toEqual(["gallery", "convert"]);
});

it("spares the gallery while it holds an import's draft", () => {
  installFakeApi();
  useImportWorkbench.getState().setItems([{ path: "/in/a.png", filename: "a.png", sizeBytes: 1 }]);

  expect([isPageDirty("gallery"), isPageDirty("labels")]).toEqual([true, false]);
});
