type KeyPress = Partial<Record<"ctrlKey" | "metaKey" | "altKey" | "shiftKey", boolean>> & { key?: string };

/** With Ctrl: editing text, closing the window and quitting. */
const KEPT_LETTERS = /^[acvxyzwq]$/;
/** With ⌘ also hiding and minimising the window; ⌘Y is no redo but the browser's history. */
const KEPT_MAC_LETTERS = /^[acvxzwqhm]$/;
const KEPT_LETTERS_WITH_SHIFT = /^[vz]$/;
const EDITING_KEYS = /^(Arrow|Home$|End$|Backspace$|Delete$|Insert$|Enter$)/;
/** Ctrl with the mouse wheel zooms the page, and the browser remembers that: there must be a way back. */
const ZOOM_KEYS = /^[-+=0]$/;
/** Help, search, reload, address bar, caret browsing, menu, developer tools. */
const BROWSER_FUNCTION_KEYS = /^F([135-7]|10|12)$/;

/** Whether the keys would call up something of the browser that an application's window does not have. */
export function isBrowserShortcut(press: KeyPress, isMac: boolean): boolean {
  const { key = "", ctrlKey, metaKey, altKey, shiftKey } = press;
  if (BROWSER_FUNCTION_KEYS.test(key)) return true;
  // On a Mac, Ctrl and Option belong to the system: they type, move the caret or fill the screen.
  if (isMac && (ctrlKey || altKey)) return false;
  // Ctrl with Alt is AltGr, which types characters.
  if (altKey) return !ctrlKey && /^(Arrow(Left|Right)|Home|[a-z])$/.test(key);
  if (!ctrlKey && !metaKey) return false;
  if (key === "Delete" && shiftKey) return true;

  const keptLetters = shiftKey ? KEPT_LETTERS_WITH_SHIFT : isMac ? KEPT_MAC_LETTERS : KEPT_LETTERS;
  return !keptLetters.test(key.toLowerCase()) && !EDITING_KEYS.test(key) && !ZOOM_KEYS.test(key);
}
