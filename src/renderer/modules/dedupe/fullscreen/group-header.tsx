/*
 * Draws the bar above a full-screen group, with its position, its type, whatever controls the view
 * passes as children, and the way out. It also holds the props that such a view takes, of which
 * the header itself needs only two.
 */
import { IconButton } from "@renderer/components/ui";
import type { DuplicateGroup } from "@shared/types";
import { X } from "lucide-react";
import type { ReactNode } from "react";
import { TypeLabel } from "../review/type-label";
import { leaveFullscreen } from "../review/use-review-navigation";

export interface GroupViewProps {
  group: DuplicateGroup;
  /** Such as "第 2 / 14 组". */
  position: string;
  goPrev: () => void;
  advance: () => void;
}

interface GroupHeaderProps extends Pick<GroupViewProps, "group" | "position"> {
  /**
   * Help text for the shortcuts. It is cut off when the bar is narrow, so the tooltip repeats it
   * whole. Nothing is bound from it.
   */
  keys: string;
  children?: ReactNode;
}

export function GroupHeader({ group, position, keys, children }: GroupHeaderProps) {
  return (
    <header className="flex h-12 shrink-0 items-center gap-3 border-b pr-3 pl-6 whitespace-nowrap">
      <h2 className="font-semibold tabular-nums">{position}</h2>
      <TypeLabel type={group.type} />
      {children}
      <p title={keys} className="ml-auto truncate text-2xs text-gray-500">
        {keys}
      </p>
      <IconButton icon={X} size="md" label="退出全屏" title="返回列表（Esc）" onClick={leaveFullscreen} />
    </header>
  );
}
