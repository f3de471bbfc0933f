/*
 * Guides a new user through the first steps of a library and offers demo data as a shortcut.
 * Whether a library folder is chosen decides how many steps there are, how they are numbered and
 * whether the demo can be started. Steps that come with an action can be taken here, and the later
 * ones are drawn as a preview with a disabled button.
 */
import { chooseLibraryFolder } from "@renderer/components/folder-picker";
import { Button } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { useLacksLibraryFolder } from "@renderer/stores/library-folder-store";
import { toastInfo } from "@renderer/stores/toast-store";
import { refreshGallery } from "../store/gallery-store";

/** Shown while the library has no store, so only the first step can be taken from here. */
export function GalleryOnboarding({ onCreateStore }: { onCreateStore: () => void }) {
  const lacksFolder = useLacksLibraryFolder();
  // Pending lasts until the gallery has been read again, because seedDemo awaits that too. The
  // button stays disabled for as long, which prevents a second seeding by a double click.
  const seeding = usePending(() => attempt(seedDemo));
  // The number of the store step. Without a folder the choice of one is step 1, so store, category
  // and pictures are 2, 3 and 4; with a folder they are 1, 2 and 3.
  const firstNumber = lacksFolder ? 2 : 1;

  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center-safe overflow-y-auto p-4">
      <div className="flex w-full max-w-xl flex-col gap-3">
        <h2 className="text-center text-lg font-semibold">{`${lacksFolder ? "四" : "三"}步开始整理你的图案`}</h2>
        <p className="-mt-2 text-center text-xs text-gray-400">
          {"归档结构是 店铺 → 品类 → 分组 三层：店铺是你的店或品牌，品类是商品类型，分组是更细的归类。"}
          {"图片会自动编好货号、归到对应文件夹。"}
        </p>
        <ol className="card divide-y">
          {lacksFolder && (
            <Step number={1} title="选一个图库文件夹" action="选择文件夹" onAction={chooseLibraryFolder}>
              图片都归档在这个文件夹里，没有它就不能入库。建议放在空间充足、不会移动的位置。
            </Step>
          )}
          <Step number={firstNumber} title="建一个店铺" action="创建店铺" onAction={onCreateStore}>
            你的店或品牌，比如「萌趣生活馆」。代号会自动生成（货号开头那个字母），创建前可以改。
          </Step>
          <Step number={firstNumber + 1} title="在店铺下建一个品类" action="去创建">
            商品类型，比如「抱枕」「T恤」。每个品类可以有自己的目标尺寸。
          </Step>
          <Step number={firstNumber + 2} title="把图片放进来" action="去入库">
            点右下角的圆形按钮，或直接把图片拖进窗口，再选好分组——货号、文件夹、缩略图全部自动完成。
          </Step>
        </ol>
        <div className="flex flex-col gap-2 rounded-lg border border-dashed border-gray-700 p-3 text-xs">
          <p className="text-gray-400">还不想动手？先看看效果：</p>
          <Button disabled={seeding.isPending || lacksFolder} onClick={seeding.start}>
            {seeding.isPending ? "生成中…" : "一键生成示例数据（店铺 + 品类 + 4 张演示图案）"}
          </Button>
          <p className="text-gray-500">
            {lacksFolder
              ? "请先在第 1 步选择图库文件夹。"
              : "示例数据走真实入库流程，看完先删除图片，再到设置里删除店铺即可。"}
          </p>
        </div>
      </div>
    </div>
  );
}

/**
 * The toast comes after the request, so a refused request announces nothing. It speaks of data
 * still to come, since the demo pictures are imported after the reply.
 */
async function seedDemo(): Promise<void> {
  await invoke("gallery:seed-demo");
  toastInfo("示例数据生成中：稍后会自动创建 示例店铺/品类/分组，并入库 4 张演示图案");
  await refreshGallery();
}

interface StepProps {
  number: number;
  title: string;
  action: string;
  /** Without it the step waits for the first one. */
  onAction?: () => void;
  children: string;
}

/**
 * A missing onAction alone makes a step a waiting one: it turns the button secondary, disables it
 * and gives it the title that asks for the previous step.
 */
function Step({ number, title, action, onAction, children }: StepProps) {
  return (
    <li className="flex items-center gap-3 p-3">
      <span className="flex size-6 shrink-0 items-center justify-center rounded-full bg-accent-soft text-xs font-semibold text-accent">
        {number}
      </span>
      <div className="min-w-0 flex-1">
        <h3 className="font-medium">{title}</h3>
        <p className="text-xs text-gray-500">{children}</p>
      </div>
      <Button
        variant={onAction ? "primary" : "secondary"}
        className="w-22"
        title={onAction ? undefined : "先完成上一步"}
        disabled={!onAction}
        onClick={onAction}
      >
        {action}
      </Button>
    </li>
  );
}
