// The shape controls show the first selected board's shape, and every change goes to all selected boards.

import type { BoardClipShape, ConvertSession } from "@shared/types";
import { useLayoutEffect } from "react";
import { templateIdOf } from "../boards/operations";
import type { Boards } from "../boards/use-boards";
import type { Tools } from "../use-tools";
import { buildShape, type DrawnKind, paramsOf, type ShapeParams } from "./rules";
import { useConvertTemplates } from "./use-templates";

export type ShapeTool = ReturnType<typeof useConvertShape>;

export function useConvertShape(session: ConvertSession, boards: Boards, tools: Tools) {
  const { selected, selectedItems, actions } = boards;
  const templates = useConvertTemplates(session);
  const { remembered: params, remember } = tools;
  const shown = selectedItems[0]?.clipShape;
  const kind = shown?.kind ?? "square";
  useLayoutEffect(() => shown && remember(paramsOf(shown)), [shown, remember]);

  function apply(clipShape: BoardClipShape | undefined): void {
    // Only PNG keeps what a shape cuts away transparent.
    if (clipShape) tools.setPrefs({ format: "png" });
    actions.commit(
      (item) => (!selected.has(item.id) || item.clipShape === clipShape ? item : { ...item, clipShape }),
      "shape",
    );
  }
  const applyTemplate = (templateId: number) => apply({ kind: "custom", templateId });

  return {
    kind,
    params,
    /** Other canvases take templates only. */
    targetIsSquare: session.target.width === session.target.height,
    applyKind: (chosen: DrawnKind) => apply(buildShape(chosen, params)),
    tune(change: Partial<ShapeParams>): void {
      if (kind !== "custom") apply(buildShape(kind, { ...params, ...change }));
    },

    templates,
    activeTemplateId: selectedItems[0] && templateIdOf(selectedItems[0]),
    applyTemplate,
    /** For the boards that are selected now, whatever is selected by the time it has arrived. */
    async uploadTemplate(): Promise<void> {
      const template = await templates.upload();
      if (template) applyTemplate(template.id);
    },
    async deleteTemplate(id: number): Promise<void> {
      if (!(await templates.remove(id))) return;
      actions.amendHistory((item) => (templateIdOf(item) === id ? { ...item, clipShape: undefined } : item));
    },
  };
}
