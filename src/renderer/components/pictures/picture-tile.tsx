import { clsx } from "clsx";
import { Check } from "lucide-react";
import type { ComponentProps, MouseEvent, ReactNode } from "react";

interface PictureTileProps extends Omit<ComponentProps<"div">, "onClick"> {
  /** Names the tile's button. */
  label: string;
  /** A `Picture` or `FilePicture` with the class "size-full". It is square unless the tile has a height. */
  picture: ReactNode;
  /** Given, the tile shows a tick, empty or filled. */
  ticked?: boolean;
  /** The one whose details are shown. */
  current?: boolean;
  dimmed?: boolean;
  /** Badges. Those on the left follow the tick, those on the right stack, and none covers another. */
  topLeft?: ReactNode;
  topRight?: ReactNode;
  /** For the whole tile, by pointer or keyboard. Buttons among the children keep their own clicks. */
  onClick?: (event: MouseEvent) => void;
  /** The caption. */
  children?: ReactNode;
}

export function PictureTile(props: PictureTileProps) {
  const {
    label,
    picture,
    ticked,
    current,
    dimmed,
    topLeft,
    topRight,
    onClick,
    className,
    children,
    ...rest
  } = props;

  return (
    // biome-ignore lint/a11y: the keyboard has the button inside, whose click arrives here too
    <div
      className={clsx(
        "card group/tile relative flex min-w-0 flex-col overflow-hidden select-none",
        "outline-offset-1 has-[[data-tile]:focus-visible]:outline-2",
        ticked ? "border-accent ring-1 ring-accent" : current ? "border-accent" : "hover:border-gray-600",
        onClick && "cursor-pointer",
        className,
      )}
      // A click on the tick or the caption does not pass the button, and switches just the same.
      data-repeats={ticked === undefined ? undefined : true}
      onClick={(event) => isOnTileItself(event) && onClick?.(event)}
      {...rest}
    >
      <div className={clsx("relative aspect-square min-h-0 w-full grow", dimmed && "opacity-40")}>
        <div className="absolute inset-0">{picture}</div>
      </div>
      {onClick && (
        <button
          data-tile
          type="button"
          aria-label={label}
          aria-pressed={ticked}
          aria-current={current || undefined}
          className="absolute inset-0 outline-none"
        />
      )}
      {children && <div className="relative shrink-0 px-2 py-1.5 text-xs">{children}</div>}
      <div className="pointer-events-none absolute inset-x-1.5 top-1.5 flex items-start justify-between gap-1">
        <div className={clsx("min-w-0 flex-wrap items-center", CORNER)}>
          {ticked !== undefined && <Tick ticked={ticked} />}
          {topLeft}
        </div>
        <div className={clsx("flex-col items-end", CORNER)}>{topRight}</div>
      </div>
    </div>
  );
}

const CORNER = "flex gap-1 *:pointer-events-auto";

function isOnTileItself({ target }: MouseEvent): boolean {
  return target instanceof Element && !target.closest("button:not([data-tile]), a, input, label");
}

function Tick({ ticked }: { ticked: boolean }) {
  return (
    <span
      className={clsx(
        "flex size-5 shrink-0 items-center justify-center rounded-full border",
        ticked ? "border-white bg-accent text-white" : "border-white/90 bg-black/35",
      )}
    >
      {ticked && <Check className="size-3" strokeWidth={3} />}
    </span>
  );
}

/** A `Badge` is translucent; on a picture it needs this ground to be readable. */
export function OnPicture({ children }: { children: ReactNode }) {
  return <span className="flex rounded bg-raised shadow-control">{children}</span>;
}
