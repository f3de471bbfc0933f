import type { AppSettings } from "@shared/types";
import { useLayoutEffect } from "react";

type Theme = AppSettings["theme"];

const LAST_THEME_KEY = "app.lastTheme";

/** The window is drawn before the setting arrives. Until then the last one counts, so that no other flashes. */
export function useTheme(setting: Theme | undefined): void {
  useLayoutEffect(() => {
    if (setting) localStorage.setItem(LAST_THEME_KEY, setting);
    return applyTheme(setting ?? (localStorage.getItem(LAST_THEME_KEY) as Theme | null));
  }, [setting]);
}

/** Shows the theme. The returned function ends the following of the system's colour scheme. */
function applyTheme(theme?: Theme | null): () => void {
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
