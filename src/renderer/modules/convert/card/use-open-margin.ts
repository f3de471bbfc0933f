import type Konva from "konva";
import { useEffect } from "react";

/** Where the canvas lies over the neighbouring boards, only its handles catch the pointer. */
export function useOpenMargin(image: Konva.Node | null, pad: number): void {
  useEffect(() => {
    const stage = image?.getStage();
    if (!stage || pad === 0) return;
    const { style } = stage.container();
    style.pointerEvents = "none";
    const board = document.createElement("div");
    Object.assign(board.style, { position: "absolute", inset: `${pad}px`, pointerEvents: "auto" });
    stage.content.append(board);

    const follow = ({ clientX, clientY, buttons, target }: PointerEvent) => {
      if (buttons !== 0) return;
      const { x, y } = stage.content.getBoundingClientRect();
      const isOnHandle = target !== board && stage.getIntersection({ x: clientX - x, y: clientY - y });
      style.pointerEvents = isOnHandle ? "auto" : "none";
    };
    window.addEventListener("pointermove", follow, true);
    return () => {
      window.removeEventListener("pointermove", follow, true);
      board.remove();
      style.pointerEvents = "";
    };
  }, [image, pad]);
}
