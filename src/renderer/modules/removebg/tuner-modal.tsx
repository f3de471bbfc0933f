import { Picture } from "@renderer/components/pictures";
import { Button, Dialog, Spinner } from "@renderer/components/ui";
import { useThumbnailSrc } from "@renderer/lib/pictures/thumbnails";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import { type ComponentProps, useState } from "react";
import { type CutoutResult, normalizeTune } from "./rules";
import { TuneFields } from "./tune-fields";
import { MODAL_PREVIEW_EDGE, useLivePreview } from "./use-live-preview";

interface TunerModalProps {
  result: CutoutResult;
  onSaved: (saved: Pick<CutoutResult, "outputName" | "choice" | "preview">) => void;
  onClose: () => void;
}

/** Composes one cut-out anew from its kept mask, and saves it over its output. */
export function TunerModal({ result, onSaved, onClose }: TunerModalProps) {
  const { file, srcPath, maskIndex, outputName } = result;
  const [choice, setChoice] = useState(result.choice);
  const original = useThumbnailSrc(srcPath, MODAL_PREVIEW_EDGE);
  const { shown, isPending } = useLivePreview(result, choice);

  async function save(): Promise<void> {
    const saved = await invoke("removebg:retune-save", {
      srcPath,
      maskIndex,
      tune: normalizeTune(choice),
      outputName,
    });
    toastSuccess(`已保存 ${saved.outputName}`);
    // Saved right after a change, the preview is still of the choice before; the card then asks for its own.
    onSaved({ ...saved, choice, preview: shown?.choice === choice ? shown.src : undefined });
    onClose();
  }
  const saving = usePending(() => attempt(save));
  const canSave = !saving.isPending && !isPending;

  const footer = (
    <>
      <p className="mr-auto text-xs text-gray-500">
        调整马上见效，不用重新抠图；保存后替换输出文件夹里的对应文件（换了格式则另存一份）。
      </p>
      <Button onClick={() => attempt(() => invoke("removebg:reveal-item", { name: outputName }))}>
        在文件夹中显示
      </Button>
      <Button variant="primary" className="min-w-32" disabled={!canSave} onClick={saving.start}>
        {saving.isPending ? "保存中…" : "保存到输出目录"}
      </Button>
    </>
  );
  const title = (
    <span title={file} className="block truncate">
      {file}
    </span>
  );
  const headerActions = (
    <>
      <span
        title={outputName}
        className="mr-2 max-w-80 truncate text-xs text-gray-500"
      >{`输出：${outputName}`}</span>
      <Button size="sm" onClick={onClose}>
        关闭
      </Button>
    </>
  );

  return (
    <Dialog
      open
      title={title}
      headerActions={headerActions}
      footer={footer}
      widthPx={1120}
      onSubmit={canSave ? saving.start : undefined}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-3 px-5">
        <Panel title="原图" {...original} />
        <Panel
          title="抠图（实时预览）"
          isBusy={isPending}
          src={shown?.src}
          placeholder={isPending ? "合成中…" : "无预览"}
        />
      </div>
      <div className="flex flex-wrap items-center gap-x-5 gap-y-2 px-5 pt-3 pb-1">
        <TuneFields place="tuner" choice={choice} onChange={setChoice} />
      </div>
    </Dialog>
  );
}

function Panel({
  title,
  isBusy,
  ...picture
}: ComponentProps<typeof Picture> & { title: string; isBusy?: boolean }) {
  return (
    <figure aria-busy={isBusy}>
      <figcaption className="mb-1 flex h-5 items-center gap-2 text-xs text-gray-400">
        {title}
        {isBusy && <Spinner />}
      </figcaption>
      <Picture {...picture} alt={title} className="h-[min(34rem,100vh-19rem)] rounded-lg" />
    </figure>
  );
}
