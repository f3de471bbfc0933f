import { type FakeHandlers, installFakeApi, toastsShown } from "@kit/fake-api";
import type { EmbeddingModelStatus } from "@shared/types";
import { act, renderHook } from "@testing-library/react";
import { describe, expect, it } from "vitest";
import { resumeDownloads } from "./resume-downloads";
import { useComponentDownload } from "./use-component-download";

/** The second of two tiers is the active one and has none of its files, unless `fields` says otherwise. */
function tiers(fields: Partial<EmbeddingModelStatus> = {}) {
  return [
    { id: "small", active: false },
    { id: "large", active: true, ...fields },
  ];
}

function openPage(handlers: FakeHandlers = {}) {
  const api = installFakeApi({
    "embedding:models": () => tiers(),
    "embedding:download-model-file": () => ({}),
    "embedding:select-model": () => ({ available: true }),
    "superres:download-model": () => ({ path: "/models/enlarge.onnx" }),
    "removebg:download-model": () => ({ path: "/models/cut.onnx" }),
    "settings:set": (patch) => patch,
    ...handlers,
  });
  const changes = () =>
    api.calls
      .filter(({ channel }) => channel !== "embedding:models")
      .map(({ channel, args }) => [channel, args[0]]);
  return { api, changes, ...renderHook(() => useComponentDownload()) };
}

const fileRequest = (modelId: string, kind: string) => ["embedding:download-model-file", { modelId, kind }];

describe("components", () => {
  it("are downloaded one after the other and put into service", async () => {
    const { result, changes } = openPage();

    await act(() => result.current.downloadAll(["embedding", "superres", "removebg"]));

    expect(changes()).toEqual([
      fileRequest("large", "vision"),
      ["embedding:select-model", { modelId: "large" }],
      ["superres:download-model", { modelId: "real-esrgan-x4plus-onnx" }],
      ["settings:set", { superresProvider: "local-onnx", superresModelPath: "/models/enlarge.onnx" }],
      ["removebg:download-model", { modelId: "rmbg14-onnx" }],
      ["settings:set", { removebgModelPath: "/models/cut.onnx" }],
    ]);
    expect(toastsShown()).toEqual([
      "success: 识别组件已就绪",
      "success: 放大组件下载完成",
      "success: 一键抠图组件下载完成",
    ]);
  });

  it("are not tried after a failure, which leaves the page idle", async () => {
    const { api, result } = openPage({
      "superres:download-model": () => Promise.reject(new Error("网络中断")),
    });

    await act(() => result.current.downloadAll(["superres", "removebg"]));

    expect([toastsShown(), api.calls.length]).toEqual([["error: 下载失败：网络中断"], 1]);
    expect(result.current.busyKind).toBeNull();
  });

  it("include no vision file that is already there, and are not called ready when it does not load", async () => {
    const { result, changes } = openPage({
      "embedding:models": () => tiers({ visionReady: true }),
      "embedding:select-model": () => ({ available: false, reason: "模型加载失败：文件损坏" }),
    });

    await act(() => result.current.download("embedding"));

    expect(changes()).toEqual([["embedding:select-model", { modelId: "large" }]]);
    expect(toastsShown()).toEqual(["error: 下载失败：模型加载失败：文件损坏"]);
  });
});

describe("a running download", () => {
  function openPageWithSlowDownload() {
    let finish = () => {};
    const reply = new Promise((resolve) => (finish = () => resolve({ path: "/models/cut.onnx" })));
    return { finish, ...openPage({ "removebg:download-model": () => reply }) };
  }

  it("shows its progress and shuts out further calls until it has ended", async () => {
    const { api, result, finish } = openPageWithSlowDownload();
    const { download, downloadZeroShot } = result.current;
    act(() => void Promise.all([download("removebg"), download("removebg"), downloadZeroShot()]));
    expect([api.calls.length, result.current]).toMatchObject([1, { busyKind: "removebg", progress: null }]);

    act(() => api.emit("removebg:download-progress", { done: 1, total: 4 }));
    act(() => api.emit("superres:download-progress", { done: 9, total: 9 }));
    const openedLater = renderHook(() => useComponentDownload("removebg")).result;
    expect([result.current.progress, openedLater.current.progress]).toEqual(
      Array(2).fill({ done: 1, total: 4 }),
    );

    await act(async () => finish());
    expect(result.current).toMatchObject({ busyKind: null, progress: null });
    await act(() => download("superres"));
    expect(toastsShown()).toHaveLength(2);
  });

  it("is put into service after its page is gone", async () => {
    const { api, result, finish, unmount } = openPageWithSlowDownload();
    act(() => void result.current.download("removebg"));

    unmount();
    await act(async () => finish());

    expect(api.sent("settings:set")).toEqual([{ removebgModelPath: "/models/cut.onnx" }]);
    expect(toastsShown()).toEqual(["success: 一键抠图组件下载完成"]);
  });
});

it("is found again by a reloaded window, which shows its end and puts the model into service", async () => {
  let finish = () => {};
  const end = new Promise((resolve) => (finish = () => resolve({ path: "/models/cut.onnx" })));
  const { api, result } = openPage({ "downloads:running": () => ["removebg"], "downloads:wait": () => end });

  await act(async () => void resumeDownloads());
  act(() => api.emit("removebg:download-progress", { done: 1, total: 4 }));
  expect(result.current).toMatchObject({ busyKind: "removebg", progress: { done: 1, total: 4 } });

  await act(async () => finish());
  expect(result.current.busyKind).toBeNull();
  expect(api.sent("settings:set")).toEqual([{ removebgModelPath: "/models/cut.onnx" }]);
  expect(toastsShown()).toEqual(["success: 组件下载完成"]);
});

describe("the text files", () => {
  const reload = ["settings:set", { embeddingProvider: "local-clip-onnx" }];
  const files = (modelId: string, ...kinds: string[]) => kinds.map((kind) => fileRequest(modelId, kind));
  const enabled = "success: 一句话描述已启用（到标签页给标签写一句画面描述即可）";

  it.each([
    [{}, [...files("large", "vocab", "merges", "text"), reload], enabled],
    [{ tokenizerReady: true }, [...files("large", "text"), reload], enabled],
    [{ textReady: true }, [...files("large", "vocab", "merges"), reload], enabled],
    [{ tokenizerReady: true, textReady: true }, [], "success: 一句话打标组件已就绪"],
    [{ active: false }, files("small", "vocab", "merges", "text"), enabled],
  ])("that a tier with %j lacks are fetched, and loaded if it is in use", async (fields, expected, toast) => {
    const { result, changes } = openPage({ "embedding:models": () => tiers(fields) });

    await act(() => result.current.downloadZeroShot());

    expect([changes(), toastsShown()]).toEqual([expected, [toast]]);
  });

  it("do not take the user back from a cloud service chosen during their download", async () => {
    let active = true;
    const { api, result } = openPage({
      "embedding:models": () => tiers({ active }),
      "embedding:download-model-file": () => (active = false),
    });

    await act(() => result.current.downloadZeroShot());

    expect([api.sent("settings:set"), toastsShown()]).toEqual([[], [enabled]]);
  });
});
