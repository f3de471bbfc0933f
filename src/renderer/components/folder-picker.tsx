import { Button } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { clsx } from "clsx";
import { Folder } from "lucide-react";

interface FolderPickerProps {
  value: string;
  /** Of the system's dialog. */
  title?: string;
  placeholder?: string;
  buttonText?: string;
  /** Where the dialog opens, if not at `value`. */
  defaultPath?: string;
  onChange: (path: string) => void;
}

export function FolderPicker({
  value,
  title = "选择文件夹",
  placeholder = "未选择",
  buttonText = "选择…",
  defaultPath,
  onChange,
}: FolderPickerProps) {
  const pick = () => pickFolder(title, defaultPath || value, onChange);

  return (
    <div className="flex w-full min-w-0 gap-2">
      {/* biome-ignore lint/a11y: a placeholder may ask for a click here; the keyboard has the button */}
      <div
        title={value || undefined}
        onClick={value ? undefined : pick}
        className={clsx(
          "flex h-8 min-w-0 flex-1 items-center gap-2 rounded-md border border-gray-700/80 bg-sunken px-2.5",
          !value && "cursor-pointer",
        )}
      >
        <Folder className="size-4 shrink-0 text-gray-500" strokeWidth={1.7} />
        <span className={clsx("truncate", !value && "text-gray-500")}>{value || placeholder}</span>
      </div>
      <Button onClick={pick}>{buttonText}</Button>
    </div>
  );
}

/** Asks with the system's dialog, which opens at `current`. Cancelled, it changes nothing. */
export function pickFolder(title: string, current: string, onChange: (path: string) => void) {
  return attempt(async () => {
    const folder = await invoke("dialog:pick-folder", { title, defaultPath: current || undefined });
    if (folder) onChange(folder);
  });
}

/** For a library that has none yet. The settings also ask before they change to another. */
export function chooseLibraryFolder() {
  return pickFolder("选择图库文件夹", "", (libraryRoot) =>
    attempt(() => useSettingsStore.getState().update({ libraryRoot })),
  );
}
