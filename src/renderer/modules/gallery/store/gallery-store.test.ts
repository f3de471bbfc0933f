import { type FakeHandlers, installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { refreshGallery, SEARCH_DEBOUNCE_MS, useGalleryStore } from "./gallery-store";

const gallery = useGalleryStore.getState;
const pageOf = (id: number, total = 1) => ({ items: [{ id }], total });
const settle = () => vi.advanceTimersByTimeAsync(SEARCH_DEBOUNCE_MS);
const start = (handlers: FakeHandlers = {}) =>
  installFakeApi({ "images:list": () => pageOf(1, 500), "labels:counts": () => [], ...handlers });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("asks for the page under every condition, and counts labels under all but their own", async () => {
  const api = start();
  gallery().setNav({ storeId: 1 });
  gallery().setLabelFilter([7, 8], false);
  gallery().setAvailability("available");
  gallery().setImportedRange("2025-03-01 00:00:00", "");
  gallery().setFacetScope({ type: "category", ids: [2] });
  gallery().setSearch("狗");
  gallery().setSort("size", "desc");
  gallery().setPageSize(60);
  gallery().setPage(3);
  await settle();

  const shared = {
    storeId: 1,
    unavailable: false,
    importedFrom: "2025-03-01 00:00:00",
    facetScope: { type: "category", ids: [2] },
    search: "狗",
  };
  const paging = { sortBy: "size", sortOrder: "desc", limit: 60, offset: 120 };
  expect(api.sent("images:list").at(-1)).toEqual({ ...shared, ...paging, labelIds: [7, 8] });
  expect(api.sent("labels:counts").at(-1)).toEqual(shared);

  gallery().setNav({ categoryId: 2, groupId: 3 });
  expect(gallery()).toMatchObject({ search: "", facetScope: null, labelIds: [7, 8], pageNum: 1 });
  gallery().setNav({ storeId: null });
  expect(gallery().nav).toEqual({ storeId: null, categoryId: null, groupId: null });
});

describe("the filter history", () => {
  it("takes a burst of typing as one step and one query", async () => {
    const api = start();
    for (const text of ["d", "do", "dog"]) gallery().setSearch(text);
    await settle();
    gallery().undoFilter();
    expect(gallery().filterHistory).toEqual({ canUndo: false, canRedo: true });
    gallery().redoFilter();
    gallery().redoFilter();

    expect(api.sent("images:list")).toMatchObject([
      { search: "dog" },
      { search: undefined },
      { search: "dog" },
    ]);
  });

  it("keeps twenty steps, and forgets what was undone once something else changes", () => {
    start();
    for (let id = 1; id <= 21; id++) gallery().setLabelFilter([id], false);
    gallery().setLabelFilter([21], false);
    while (gallery().filterHistory.canUndo) gallery().undoFilter();
    expect(gallery().labelIds).toEqual([1]);

    gallery().setEntityFilter("store", "萌");
    expect(gallery().filterHistory).toEqual({ canUndo: true, canRedo: false });
    gallery().clearFilters();
    gallery().undoFilter();
    expect(gallery()).toMatchObject({ labelIds: [1], entityFilters: { store: "萌" } });
  });
});

it("undoes no filter of another place", () => {
  start();
  gallery().setLabelFilter([7], false);
  gallery().clearFilters();

  gallery().setNav({ storeId: 1, categoryId: 2, groupId: 3 });
  gallery().undoFilter();

  expect(gallery()).toMatchObject({ labelIds: [], filterHistory: { canUndo: false, canRedo: false } });
});

describe("loading", () => {
  it("shows the old page until the newest answer arrives, whatever older ones do", async () => {
    const lists = holdReplies();
    start({ "images:list": lists.handler });
    void gallery().loadImages();
    await lists.answer(0, pageOf(1));
    for (const id of [1, 2, 3]) gallery().setLabelFilter([id], false);

    await lists.answer(1, new Error("过时的错误"));
    expect(gallery()).toMatchObject({ page: pageOf(1), loading: true });
    await lists.answer(3, pageOf(4));
    await lists.answer(2, pageOf(3));

    expect(gallery()).toMatchObject({ page: pageOf(4), loading: false });
    expect(toastsShown()).toEqual([]);
  });

  it("falls back to the last page when the current one was deleted, without counts if need be", async () => {
    const api = start({ "labels:counts": () => [{ labelId: 7, count: 2 }] });
    gallery().setPage(3);
    await settle();
    const { listNonce } = gallery();

    api.handlers["images:list"] = ({ offset }) => (offset < 240 ? pageOf(2, 240) : { items: [], total: 240 });
    api.handlers["labels:counts"] = () => Promise.reject(new Error("不行"));
    await refreshGallery();

    expect(gallery()).toMatchObject({ pageNum: 2, page: pageOf(2, 240), listNonce });
    expect([gallery().labelCounts?.get(7), toastsShown()]).toEqual([2, []]);
  });

  it("starts afresh on connecting to a host, but not on losing it for a while", async () => {
    const lists = holdReplies();
    start({ "images:list": lists.handler, "remote:invoke": () => ({ ok: true, data: pageOf(9) }) });
    gallery().setNav({ storeId: 1 });
    gallery().setLabelFilter([7], false);

    useRemoteStore.setState({ status: remoteStatus("remote") });
    await lists.answer(1, pageOf(1));
    expect(gallery()).toEqual(useGalleryStore.getInitialState());

    gallery().setNav({ storeId: 5 });
    useRemoteStore.setState({ status: remoteStatus("disconnected") });
    expect(gallery().nav.storeId).toBe(5);
  });
});
