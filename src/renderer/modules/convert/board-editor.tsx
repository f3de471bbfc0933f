/*
 * Joins the tools of one conversion session into a work area: toolbar, banner, board grid and
 * export bar. The boards' state is made first, because the background, shape, point pick, cutout
 * and export hooks take it or its actions and change boards through it. The grid draws the
 * background hook's items, which may carry a colour on trial, while selection and keys work on the
 * boards themselves.
 */
import type { ConvertSession } from "@shared/types";
import { useCallback } from "react";
import { PointPickBanner } from "./assist/point-pick-banner";
import { useConvertRemoveBg } from "./assist/use-cutout";
import { usePointPick } from "./assist/use-point-pick";
import { ConvertBoardGrid } from "./boards/board-grid";
import { useBackground } from "./boards/use-background";
import { useBoards } from "./boards/use-boards";
import { BusyCover } from "./busy-cover";
import { ExportBar } from "./export/export-bar";
import { useConvertExport } from "./export/use-export";
import { useConvertShape } from "./shapes/use-shape";
import { ConvertToolbar } from "./toolbar/toolbar";
import type { SessionBleed } from "./use-session-bleed";
import type { Tools } from "./use-tools";

interface BoardEditorProps {
  session: ConvertSession;
  bleed: SessionBleed;
  tools: Tools;
  stage: () => Promise<string>;
  onExit: () => void;
}

/** Lives as long as its session, so that no board, history, mark or late answer can reach the next one. */
export function BoardEditor({ session, bleed, tools, stage, onExit }: BoardEditorProps) {
  const { target } = session;
  // `useBoards` reads the items on the first render and ignores later ones, so another session
  // needs a fresh mount of this component, for example by a new key.
  const boards = useBoards(session.items);
  const background = useBackground(boards, tools);
  const shape = useConvertShape(session, boards, tools);
  const pick = usePointPick(target, boards.actions);
  const cutout = useConvertRemoveBg(boards);
  const exporter = useConvertExport({ session, boards, bleed, tools, stage });

  // `boards` is a new object at each render, but its `actions` stay the same. With `boards` as a
  // dependency, `select` would change at each render too, and with it the `onSelect` of the cards.
  const { actions } = boards;
  const { remember } = tools;
  const select = useCallback(
    (id: string, additive: boolean) => {
      actions.select(id, additive);
      // The toolbar takes over the colour of the clicked board, even when an additive click has
      // just deselected it. A board without a colour leaves the remembered one as it is.
      const toolbarBg = actions.find(id)?.bgColor;
      if (toolbarBg) remember({ toolbarBg });
    },
    [actions, remember],
  );

  return (
    <>
      <ConvertToolbar
        {...{ target, boards, tools, background, shape, pick, cutout, onExit }}
        canExit={!exporter.task.isRunning}
      />
      <PointPickBanner pick={pick} />
      <div className="relative isolate min-h-0 flex-1">
        <ConvertBoardGrid
          {...{ target, boards, pick }}
          items={background.shownItems}
          bleed={bleed.exported}
          format={tools.prefs.format}
          cols={tools.prefs.cols}
          templates={shape.templates.list}
          onSelect={select}
        />
        {cutout.isBusy && <BusyCover>正在抠图，请稍候…</BusyCover>}
      </div>
      <ExportBar {...{ target, bleed, tools, exporter }} />
    </>
  );
}
