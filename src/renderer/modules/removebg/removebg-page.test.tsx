import { type FakeHandlers, installFakeApi, toastsShown } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { PageVisibleContext } from "@renderer/lib/navigation/page-visibility";
import { useTaskStore } from "@renderer/stores/task-store";
import type { RemoveBgSummary } from "@shared/types";
import { act, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { RemoveBgPage } from "./removebg-page";

const scanOf = (path: string) => ({
  files: [{ path, filename: path, relPath: path, sizeBytes: 1 }],
  skippedUnsupported: 0,
  skippedFiles: [],
});

afterEach(() => vi.useRealTimers());

/** The page, with one image, after its batch has been started. */
async function startBatch(handlers: FakeHandlers = {}, beforeStart = () => {}) {
  const api = installFakeApi({
    "removebg:capability": () => ({ available: true }),
    "settings:get": () => ({ lastRemoveBgOutputDir: "/out" }),
    "settings:set": () => ({}),
    "dialog:pick-folder": () => "/in",
    "removebg:scan-folder": () => scanOf("a.png"),
    "fs:read-data-uri": () => "data:source",
    "removebg:run": () => ({ taskId: "t" }),
    "removebg:retune-preview": ({ tune }) => `data:${tune.alphaCutoff}`,
    ...handlers,
  });
  const page = (isVisible: boolean) => (
    <PageVisibleContext value={isVisible}>
      <RemoveBgPage />
    </PageVisibleContext>
  );
  const { rerender } = render(page(true));
  fireEvent.click(await screen.findByText("选择整个文件夹"));
  await screen.findByText("外部导入 1 张");
  beforeStart();
  fireEvent.click(screen.getByText("开始去背景（1）"));
  fireEvent.click(screen.getByText("开始处理（1 张）"));
  await waitFor(() => expect(toastsShown()).toContain("success: 去背景任务已开始"));
  return { api, setVisible: (isVisible: boolean) => rerender(page(isVisible)) };
}

async function finishBatch(count: number): Promise<void> {
  const items = Array.from({ length: count }, (_, maskIndex) => ({
    file: `${maskIndex}.png`,
    outputName: `${maskIndex}_cutout.png`,
    srcPath: `/in/${maskIndex}.png`,
    maskIndex,
  }));
  const summary: RemoveBgSummary = { total: count, succeeded: count, outputDir: "/out", items, failed: [] };
  act(() =>
    useTaskStore.setState(({ tasks }) => ({
      tasks: { t: { ...tasks.t!, status: "finished" } },
      results: { t: summary },
    })),
  );
  await screen.findByText("本次去背景结果");
}

const choose = (control: HTMLElement, value: string) => fireEvent.change(control, { target: { value } });

it("sends PNG for a transparent background, and takes in nothing while the batch runs", async () => {
  const { api } = await startBatch({}, () => {
    const [background, format] = screen.getAllByRole("combobox");
    choose(background!, "solid");
    choose(format!, "jpg");
    choose(background!, "transparent");
  });

  fireEvent.drop(screen.getByText("外部导入 1 张"), {
    dataTransfer: { types: ["Files"], files: [new File([], "b.png")] },
  });

  expect(api.sent("removebg:run")).toEqual([
    {
      paths: ["a.png"],
      outputDir: "/out",
      filenameTemplate: "{name}_cutout",
      alphaCutoff: 0,
      featherPx: 0.5,
      background: { kind: "transparent" },
      format: "png",
      jpgQuality: 90,
    },
  ]);
  expect(toastsShown().at(-1)).toBe("error: 去背景任务进行中，暂不能更改图片来源");
});

it("shows a cancellation at once, and offers it again if the request fails", async () => {
  const cancellations = holdReplies();
  await startBatch({ "tasks:cancel": cancellations.handler });

  fireEvent.click(await screen.findByText("取消"));
  expect(screen.getByText<HTMLButtonElement>("正在取消…").disabled).toBe(true);

  await cancellations.answer(0, new Error("连接中断"));
  expect((await screen.findByText<HTMLButtonElement>("取消")).disabled).toBe(false);
});

it("asks for no preview while hidden, and then only for the cards in view", async () => {
  const { api, setVisible } = await startBatch();
  setVisible(false);
  await finishBatch(500);
  expect(api.sent("removebg:retune-preview")).toEqual([]);

  setVisible(true);

  await waitFor(() => expect(screen.queryByText("预览生成中…")).toBeNull());
  expect(api.sent("removebg:retune-preview")).toHaveLength(screen.getAllByTitle(/点开再调/).length);
  expect(api.sent("removebg:retune-preview").length).toBeLessThan(50);
});

it("opens a cut-out with the settings that made it, whatever the bar says by then", async () => {
  const { api } = await startBatch({}, () => {
    choose(screen.getAllByRole("slider")[0]!, "40");
    choose(screen.getAllByRole("combobox")[0]!, "solid");
  });
  choose(screen.getAllByRole("slider")[0]!, "80");
  await finishBatch(1);

  fireEvent.click(screen.getByRole("button", { name: "0_cutout.png" }));
  const save = screen.getByText<HTMLButtonElement>("保存到输出目录");
  await waitFor(() => expect(save.disabled).toBe(false));
  fireEvent.click(save);

  expect(api.sent("removebg:retune-save")).toMatchObject([
    { tune: { alphaCutoff: 40, featherPx: 0.5, background: { kind: "solid", color: "#ffffff" } } },
  ]);
});

it("previews a drag once, and never shows an answer that a newer one has overtaken", async () => {
  const { api } = await startBatch();
  await finishBatch(1);
  await waitFor(() => expect(screen.queryByText("预览生成中…")).toBeNull());
  const answers: ((src: string) => void)[] = [];
  api.handlers["removebg:retune-preview"] = () => new Promise((answer) => answers.push(answer));
  vi.useFakeTimers();
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  fireEvent.click(screen.getByRole("button", { name: "0_cutout.png" }));
  const tuner = within(screen.getByRole("dialog"));
  await wait(0);
  expect(answers).toHaveLength(1);

  for (const cutoff of ["40", "80", "120"]) {
    choose(tuner.getAllByRole("slider")[0]!, cutoff);
    await wait(200);
  }
  await wait(50);
  expect(answers).toHaveLength(2);
  expect(api.sent("removebg:retune-preview").at(-1)).toMatchObject({
    tune: { alphaCutoff: 120 },
    maxEdge: 1080,
  });
  expect(tuner.getByText<HTMLButtonElement>("保存到输出目录").disabled).toBe(true);

  await act(async () => answers[1]!("data:new"));
  await act(async () => answers[0]!("data:old"));
  expect(tuner.getByAltText("抠图（实时预览）").getAttribute("src")).toBe("data:new");
});
