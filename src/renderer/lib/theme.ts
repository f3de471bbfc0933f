import type { AppSettings } from "@shared/types";

/** Shows the theme. The returned function ends the following of the system's colour scheme. */
export function applyTheme(theme: AppSettings["theme"] | undefined): () => void {
  const showDark = (dark: boolean) => document.documentElement.classList.toggle("dark", dark);
  if (theme === "dark" || theme === "light") {
    showDark(theme === "dark");
    return () => {};
  }

  const systemDark = window.matchMedia("(prefers-color-scheme: dark)");
  const follow = () => showDark(systemDark.matches);
  follow();
  systemDark.addEventListener("change", follow);
  return () => systemDark.removeEventListener("change", follow);
}
