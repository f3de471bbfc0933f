import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { ImageDetail } from "@shared/types";
import { useState } from "react";
import { deleteImages } from "../delete-images";
import { type ExportOutcome, exportCopies } from "../export-copies";
import { scopeQuery } from "../store/filters";
import { useGalleryStore } from "../store/gallery-store";
import type { Write } from "./use-detail";

type Question = { about: "replace"; filePath: string } | { about: "unavailable" } | { about: "delete" };

/** `question` is the confirmation that is open. It closes with its answer: a request under way can't be called off. */
export function useDetailActions(
  { id, unavailable }: ImageDetail,
  code: string,
  write: Write,
  onDeleted: () => void,
) {
  const [question, ask] = useState<Question | null>(null);

  const reveal = () => attempt(() => invoke("images:reveal", { id }));

  const exportCopy = () =>
    attempt(async () => {
      const title = `导出 ${code}.* 到…`;
      const outcome = await exportCopies({
        images: { ids: [id], scope: scopeQuery(useGalleryStore.getState().nav) },
        title,
        folderSetting: "lastGalleryExportDir",
      });
      if (outcome?.copied) toastSuccess(`已导出到：${outcome.folder}`);
      else if (outcome) toastError(describeFailedExport(outcome));
    });

  const pickReplacement = () =>
    attempt(async () => {
      const filePath = await invoke("dialog:pick-image", { title: "选择替换图片" });
      if (filePath) ask({ about: "replace", filePath });
    });

  const replacement = usePending(async () => {
    if (question?.about !== "replace") return;
    ask(null);
    const isReplaced = await write(() => invoke("images:replace", { id, filePath: question.filePath }));
    if (isReplaced) toastSuccess("图片已替换，原文件已移入回收站");
  });

  const availability = usePending(async () => {
    ask(null);
    await write(() => invoke("images:set-unavailable", { ids: [id], unavailable: !unavailable }));
  });

  const deletion = usePending(() =>
    attempt(async () => {
      ask(null);
      const { skipped } = await deleteImages([id]);
      if (skipped.length === 0) onDeleted();
    }),
  );

  return { question, ask, reveal, exportCopy, pickReplacement, replacement, availability, deletion };
}

function describeFailedExport({ notFound, failed, notFetched }: ExportOutcome): string {
  if (failed[0]) return `导出失败：${failed[0].error}`;
  if (notFetched > 0) return "从主机取回导出文件失败";
  return isPartnerMachine() ? "导出失败（主机上未找到文件）" : `导出失败（${notFound[0] ?? "未知原因"}）`;
}
