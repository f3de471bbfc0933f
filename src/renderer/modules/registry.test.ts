import type { AppModuleDefinition } from "@shared/module";
import { expect, it } from "vitest";
import { ModuleRegistry } from "./registry";

it("refuses a second module of the same id and keeps the first", () => {
  const registry = new ModuleRegistry();
  const first = { id: "gallery", title: "归档图库" } as AppModuleDefinition;
  registry.register(first);

  expect(() => registry.register({ ...first, title: "另一个" })).toThrow("模块重复注册: gallery");
  expect(registry.list()).toEqual([first]);
});
