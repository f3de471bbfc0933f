import type { IconComponent } from "@renderer/components/icons";
import { clsx } from "clsx";
import type { ComponentProps } from "react";

interface ButtonLook {
  /** One "primary" to a view. A "link" has no box and takes the size of the text around it. */
  variant?: "primary" | "secondary" | "ghost" | "danger" | "link";
  size?: "sm" | "md" | "lg";
  pill?: boolean;
}

export type ButtonProps = ComponentProps<"button"> & ButtonLook;

/**
 * `className` wins over the look. `aria-pressed` shows it switched on; `title` also shows while disabled.
 * A double click presses it once, unless it is a switch or has `data-repeats`.
 */
export function Button({ variant, size, pill, className, ...props }: ButtonProps) {
  return (
    <button type="button" className={clsx(buttonClass({ variant, size, pill }), className)} {...props} />
  );
}

/** The classes stand in `buttons.css`. */
function buttonClass({ variant = "secondary", size = "md", pill = false }: ButtonLook = {}): string {
  return clsx("button", `button-${variant}`, variant !== "link" && `button-${size}`, pill && "rounded-full");
}

const ICON_BUTTON_SIZES = { xs: "size-6", sm: "size-7", md: "size-8" };

interface IconButtonProps extends Omit<ComponentProps<"button">, "children"> {
  icon: IconComponent;
  /** Read out in place of the icon, and the hover text unless `title` gives another. */
  label: string;
  size?: keyof typeof ICON_BUTTON_SIZES;
}

export function IconButton({ icon: Icon, label, size = "sm", className, ...props }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      className={clsx("button button-ghost", ICON_BUTTON_SIZES[size], className)}
      {...props}
    >
      <Icon className={size === "xs" ? "size-3.5" : "size-4"} strokeWidth={1.7} />
    </button>
  );
}
