import { installFakeApi, remoteStatus } from "@kit/fake-api";
import { parseMetaCsv } from "@renderer/lib/intake/meta-csv";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { beforeEach, expect, it } from "vitest";
import { groupByFolder } from "./intake/folder-csv";
import { hasImportDraft, useImportWorkbench } from "./workbench-store";

const draft = useImportWorkbench.getState;
const item = (name: string) => ({ path: `/in/${name}`, filename: name, sizeBytes: 1 });
const TARGET = { storeId: 1, categoryId: 2, groupId: 3 };

beforeEach(() => void installFakeApi());

it.each<[string, () => void, boolean]>([
  ["an image", () => draft().setItems([item("a.png")]), true],
  ["a tick", () => draft().setChecked((checked) => new Set(checked).add("/in/a.png")), true],
  [
    "a CSV without entries",
    () => draft().setCsv(groupByFolder([{ filename: "m.csv", result: parseMetaCsv("") }], [])),
    true,
  ],
  ["a target", () => draft().setPicker(TARGET), false],
])("knows whether %s alone is a draft, and clears it", (_, arrange, isDraft) => {
  arrange();
  expect(hasImportDraft()).toBe(isDraft);

  draft().clearDraft();
  expect(draft()).toEqual(useImportWorkbench.getInitialState());
});

it("delivers the same files again, and keeps a waiting drop when the draft is cleared", () => {
  const files = [new File([], "a.png")];
  draft().ingestFiles(files);
  const first = draft().dropTicket!;
  draft().ingestFiles(files);
  draft().clearDraft();

  expect(draft()).toMatchObject({ open: true, dropTicket: { id: first.id + 1, files } });
});

it("keeps the images but forgets the target when the machine connects to a host", () => {
  draft().setItems([item("a.png")]);
  draft().setItems((items) => [...items, item("b.png")]);
  draft().setPicker(TARGET);

  useRemoteStore.setState({ status: remoteStatus("remote") });

  expect(draft()).toMatchObject({
    draftCount: 2,
    picker: { storeId: null, categoryId: null, groupId: null },
  });
});
