import type { IconComponent } from "@renderer/components/icons";
import { clsx } from "clsx";
import type { ComponentProps } from "react";

const VARIANTS = {
  primary:
    "bg-accent text-gray-950 shadow-control hover:bg-accent-hover disabled:bg-selected disabled:text-gray-500 disabled:shadow-none",
  secondary:
    "border border-gray-700/80 bg-raised text-gray-200 shadow-control hover:border-gray-600 hover:text-gray-100 aria-expanded:border-accent aria-expanded:text-accent",
  ghost:
    "text-gray-400 hover:bg-hover hover:text-gray-100 aria-expanded:bg-selected aria-expanded:text-gray-100",
  danger: "bg-danger text-white shadow-control hover:bg-danger/85 dark:bg-danger/85 dark:hover:bg-danger",
  link: "text-accent underline-offset-4 hover:text-accent-hover hover:underline",
};

const SIZES = {
  sm: "h-7 gap-1 px-2.5 text-xs",
  md: "h-8 gap-1.5 px-3 text-sm",
  lg: "h-9 gap-2 px-4 text-sm",
};

interface ButtonLook {
  /** One "primary" to a view. A "link" has no box and takes the size of the text around it. */
  variant?: keyof typeof VARIANTS;
  size?: keyof typeof SIZES;
  pill?: boolean;
}

export type ButtonProps = ComponentProps<"button"> & ButtonLook;

export function Button({ variant, size, pill, className, ...props }: ButtonProps) {
  return (
    <button type="button" className={clsx(buttonClass({ variant, size, pill }), className)} {...props} />
  );
}

export function buttonClass({ variant = "secondary", size = "md", pill = false }: ButtonLook = {}): string {
  return clsx(
    "inline-flex shrink-0 items-center justify-center font-medium whitespace-nowrap transition-colors",
    "disabled:pointer-events-none",
    // A disabled primary button often says what is going on, which could not be read if it were faded.
    variant !== "primary" && "disabled:opacity-45",
    pill ? "rounded-full" : "rounded-md",
    VARIANTS[variant],
    variant === "link" ? "gap-1" : SIZES[size],
  );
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
      className={clsx(
        "inline-flex shrink-0 items-center justify-center rounded-md transition-colors",
        "disabled:pointer-events-none disabled:opacity-45",
        VARIANTS.ghost,
        ICON_BUTTON_SIZES[size],
        className,
      )}
      {...props}
    >
      <Icon className={size === "xs" ? "size-3.5" : "size-4"} strokeWidth={1.7} />
    </button>
  );
}
