/*
 * Drives an export from the click to the closing toast. Starting it hands the edited boards to the
 * session, notes in two refs what the end will need, and then submits the task with the selected
 * boards' ids. When the task finishes, its result is reported directly, or, on a partner machine,
 * its files are fetched from the host first. The refs are needed because the folder and the bleed
 * can change while the export runs. The hook also gives the page what it needs before a start: the
 * refusal, the foretold names and the usable scales.
 */
import { setNavGuard } from "@renderer/lib/navigation/nav-guard";
import { invoke } from "@renderer/lib/requests/invoke";
import { rememberFolder } from "@renderer/lib/requests/remembered-folder";
import { useTask } from "@renderer/lib/tasks/use-task";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { isPartnerMachine, useIsPartnerMachine } from "@renderer/stores/remote-store";
import { useToastStore } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { ConvertExportTaskResult, ConvertSession, SuperResScale } from "@shared/types";
import { useEffect, useRef } from "react";
import type { Boards } from "../boards/use-boards";
import type { SessionBleed } from "../use-session-bleed";
import type { Tools } from "../use-tools";
import {
  exportOptions,
  exportRefusal,
  foretellOutputs,
  hasClipShapeNonSquare,
  localReport,
  partnerReport,
  type Report,
} from "./rules";
import { useSessionSync } from "./use-session-sync";

const LEAVE_QUESTION =
  "图片正在处理中，离开当前页面后处理会在后台继续（可在侧边栏查看任务进度）。确定离开吗？";

/**
 * Taken from the hook's return value, so the option components follow any change to it.
 */
export type Exporter = ReturnType<typeof useConvertExport>;

interface ExportOptions {
  session: ConvertSession;
  boards: Boards;
  bleed: SessionBleed;
  tools: Tools;
  /** Copies the session's images again, and answers their folder. */
  stage: () => Promise<string>;
}

export function useConvertExport({ session, boards, bleed, tools, stage }: ExportOptions) {
  const { prefs, outputDir } = tools;
  const syncBoards = useSessionSync(session, stage);
  const superRes = useSuperRes(prefs.srScale);
  /** On a partner machine, the folder into which the running export's files will be fetched. */
  const receivingDir = useRef<string | null>(null);
  // Noted at submission, since the closing message must speak of the bleed as it was then.
  const leftOutBleed = useRef(false);

  const task = useTask<ConvertExportTaskResult | undefined>("export", {
    announcesFinish: true,
    async onFinished(result) {
      // This is false when no bleed was left out. The filter below drops it, together with a
      // missing `passError`, before the notes are joined.
      const bleedNote = leftOutBleed.current && "只导出了成品尺寸，不含设定的出血";
      const { kind, message } = await finish(result, receivingDir.current);
      const notes = [message, bleedNote, result?.passError].filter(Boolean);
      useToastStore.getState().push(kind, notes.join("。"));
    },
  });

  // The guard stands only while the task runs. The cleanup removes it when the run ends and when
  // the page unmounts; without it, the question would go on being asked.
  useEffect(() => {
    if (!task.isRunning) return;
    setNavGuard("convert", () => LEAVE_QUESTION);
    return () => setNavGuard("convert", null);
  }, [task.isRunning]);

  async function submit(): Promise<{ taskId: string }> {
    // All boards are handed over, though only the selected ones are exported. This comes first
    // because the session may have to be opened again, so the id to submit can differ from
    // `session.id`.
    const sessionId = await syncBoards(boards.items);
    // Both refs are set before the request goes out, so they are ready however soon the task
    // finishes.
    receivingDir.current = isPartnerMachine() ? outputDir : null;
    leftOutBleed.current = bleed.isLeftOut;
    // The scale that was fitted to the model replaces the preferred one, so the task gets the
    // value that the select shows.
    const submitted = await invoke("convert:export", {
      ...exportOptions({ ...prefs, srScale: superRes.scale }),
      sessionId,
      itemIds: boards.selectedItems.map(({ id }) => id),
      // A folder of this machine means nothing to a host, which then writes into one of its own.
      outputDir: receivingDir.current === null ? outputDir : "",
      bleed: bleed.exported,
    });
    // Reached only once the task has been accepted. It is not awaited, so the start does not wait
    // for it.
    void rememberFolder("lastConvertOutputDir", outputDir);
    return submitted;
  }

  return {
    task,
    start: () => task.start(submit),
    // Uses the same selection, in the same order, as the ids that submit sends.
    foretell: () => foretellOutputs(session, boards.selectedItems, prefs),
    count: boards.selected.size,
    /** Whether a selected board is cut to a shape, which only PNG can hold. */
    hasShapes: hasClipShapeNonSquare(boards.selectedItems, session.target),
    refusal: exportRefusal(boards.selectedItems, session.target, bleed.exported, prefs.format),
    superRes,
  };
}

/** A preferred scale that the model lacks gives way to the model's first. A partner knows nothing of its host's. */
function useSuperRes(preferred: SuperResScale) {
  const isOnHost = useIsPartnerMachine();
  const capability = useCapabilityStore(({ status }) => (isOnHost ? undefined : status?.superRes));
  // Without a usable capability, as on a partner machine, 2, 3 and 4 are offered.
  const scales: SuperResScale[] = capability?.available ? capability.scales : [2, 3, 4];
  // A preferred 3 with scales 2 and 4 becomes 2. An empty list leaves the preferred scale as it
  // is.
  return {
    isOnHost,
    capability,
    scales,
    scale: scales.includes(preferred) ? preferred : (scales[0] ?? preferred),
  };
}

/**
 * A null `destDir` means that the files were written by this machine, so nothing has to be
 * fetched. A task that ended without a result gets a plain success message.
 */
async function finish(result: ConvertExportTaskResult | undefined, destDir: string | null): Promise<Report> {
  if (!result) return { kind: "success", message: "导出任务已完成" };
  if (destDir === null) return localReport(result);
  try {
    const fetched = await invoke("remote:download-files", { paths: result.paths ?? [], destDir });
    return partnerReport(result, fetched, destDir);
  } catch (error) {
    // A failed fetch becomes a report instead of an exception, so onFinished still reaches its
    // toast.
    return { kind: "error", message: `从主机取回导出文件失败：${errorMessage(error) || "未知错误"}` };
  }
}
