/*
 * Shows the last named part of a path on a button and sends the full path to `app:open-path` on a
 * click, wrapped in `attempt` so that a refusal ends as an error toast.
 */
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { ArrowUpRight, Folder } from "lucide-react";

/** A folder's name, which opens it in the file manager. */
export function PathChip({ path, prefix }: { path: string; prefix?: string }) {
  // `D:\a\b\` splits into "D:", "a", "b" and "", of which "b" is the last that is not empty; "/"
  // yields only empty parts and stays whole.
  const name = path.split(/[/\\]/).findLast(Boolean) ?? path;
  const open = () => attempt(() => invoke("app:open-path", { path }));

  return (
    <button
      type="button"
      title={`在文件夹中打开：${path}`}
      aria-label={`在文件夹中打开：${name}`}
      onClick={open}
      className="inline-flex h-7 max-w-64 min-w-0 items-center gap-1.5 rounded-md bg-hover px-2.5 text-xs text-gray-500 transition-colors hover:bg-accent-soft hover:text-accent"
    >
      {prefix && <span className="shrink-0">{prefix}</span>}
      <Folder className="size-3.5 shrink-0" />
      <span className="truncate text-gray-200">{name}</span>
      <ArrowUpRight className="size-3 shrink-0" />
    </button>
  );
}
