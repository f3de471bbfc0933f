// The keys as hints name them. On a Mac "mod" is ⌘ (see `Shortcuts`), and Ctrl with a click opens a menu.

const isMac = /^Mac/.test(navigator.platform);

export const MOD_KEY = isMac ? "⌘" : "Ctrl";
export const UNDO_KEYS = isMac ? "⌘Z" : "Ctrl+Z";
export const REDO_KEYS = isMac ? "⌘⇧Z" : "Ctrl+Shift+Z";
