import type { Page } from "playwright-core";

/** The smallest window and a large one, in both themes; each is an argument for `openPage`. */
export const WINDOWS = (["light", "dark"] as const).flatMap((colorScheme) => [
  { colorScheme, size: { width: 1024, height: 640 } },
  { colorScheme, size: { width: 1920, height: 1080 } },
]);

/**
 * What looks broken on the page as it stands, one sentence each: text that is cut off or spills out of its
 * box, texts and controls that overlap, an area that scrolls sideways. Text that ends in an ellipsis passes
 * if a hover text gives it whole, and dialogs, menus and toasts may cover what lies below them.
 */
export async function layoutFaults(page: Page): Promise<string[]> {
  const { pieces, faults } = await page.evaluate(measurePage);
  const overlaps = pieces.flatMap((piece, index) =>
    pieces
      .slice(index + 1)
      .filter((other) => collide(piece, other))
      .map((other) => `"${piece.name}" overlaps "${other.name}"`),
  );
  return [...new Set([...faults, ...overlaps])];
}

interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** A control, or one line of text. */
interface Piece {
  name: string;
  isControl: boolean;
  /** The number of its element. The browser reports a line that ends in an ellipsis twice. */
  owner: number;
  /** The number of the area in which it floats or scrolls. Only pieces of one area are compared. */
  area: number;
  box: Box;
}

/** A line's box is a little higher than its letters, so neighbours may touch by this much. */
const TOUCH_PX = 3;

function collide(a: Piece, b: Piece): boolean {
  if (a.area !== b.area || a.owner === b.owner || holds(a, b) || holds(b, a)) return false;
  const width = Math.min(a.box.right, b.box.right) - Math.max(a.box.left, b.box.left);
  const height = Math.min(a.box.bottom, b.box.bottom) - Math.max(a.box.top, b.box.top);
  return width > TOUCH_PX && height > TOUCH_PX;
}

/** A control's own label, or a small button laid on a large one. */
function holds({ isControl, box: outer }: Piece, { box: inner }: Piece): boolean {
  const excess = [
    outer.left - inner.left,
    outer.top - inner.top,
    inner.right - outer.right,
    inner.bottom - outer.bottom,
  ];
  return isControl && Math.max(...excess) <= TOUCH_PX;
}

/** Runs in the page, so it can use nothing from outside itself. */
function measurePage(): { pieces: Piece[]; faults: string[] } {
  const pieces: Piece[] = [];
  const faults: string[] = [];
  const elements = [...document.body.querySelectorAll("*")];
  const nameOf = (node: Node) => (node.textContent ?? "").trim().slice(0, 30);
  const scrolls = (element: Element) => /auto|scroll/.test(getComputedStyle(element).overflowY);
  const floats = (element: Element) =>
    element.matches(".floating") || getComputedStyle(element).position === "fixed";

  /** The element and its ancestors, up to the one in which it floats or scrolls. */
  function containersOf(element: Element): Element[] {
    const parent = floats(element) || scrolls(element) ? null : element.parentElement;
    return parent ? [element, ...containersOf(parent)] : [element];
  }

  function measureLine(name: string, line: Box, containers: Element[]): Box {
    const box = { ...line };
    for (const container of containers) {
      const style = getComputedStyle(container);
      const isBoxed = style.borderLeftWidth !== "0px" || style.backgroundColor !== "rgba(0, 0, 0, 0)";
      if (style.display === "inline" || (style.overflowX === "visible" && !isBoxed)) continue;

      const edge = container.getBoundingClientRect();
      const outSideways = box.left < edge.left - 1 || box.right > edge.right + 1;
      const outAtEnds = !scrolls(container) && (box.top < edge.top - 3 || box.bottom > edge.bottom + 3);
      if (!outSideways && !outAtEnds) continue;

      const hasEllipsis = style.textOverflow === "ellipsis" || style.webkitLineClamp !== "none";
      if (!hasEllipsis || !containers[0]?.closest("[title]")) faults.push(`"${name}" does not fit`);
      box.right = Math.min(box.right, edge.right);
      box.bottom = Math.min(box.bottom, edge.bottom);
    }
    return box;
  }

  for (const [owner, element] of elements.entries()) {
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
    // One pixel square: text for screen readers.
    if (element.getBoundingClientRect().width <= 1) continue;

    const containers = containersOf(element);
    const area = elements.indexOf(containers.at(-1) ?? element);
    if (getComputedStyle(element).overflowX === "auto" && element.scrollWidth > element.clientWidth) {
      faults.push(`"${nameOf(element)}" scrolls sideways`);
    }
    if (element.matches("button, input, select, textarea")) {
      const name = element.ariaLabel || nameOf(element) || element.localName;
      pieces.push({ name, isControl: true, owner, area, box: element.getBoundingClientRect().toJSON() });
    }
    for (const text of [...element.childNodes].filter((node) => node instanceof Text && nameOf(node))) {
      const range = new Range();
      range.selectNode(text);
      for (const line of range.getClientRects()) {
        const name = nameOf(text);
        pieces.push({
          name,
          isControl: false,
          owner,
          area,
          box: measureLine(name, line.toJSON(), containers),
        });
      }
    }
  }
  return { pieces, faults };
}
