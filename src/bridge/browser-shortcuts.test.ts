/*
 * Checks isBrowserShortcut on key presses written as words, with one table row for each system.
 */
import { expect, it } from "vitest";
import { isBrowserShortcut } from "./browser-shortcuts";

function toKeyPress(keys: string) {
  const names = keys.split(" ");
  const [ctrlKey, metaKey, altKey, shiftKey] = ["Ctrl", "⌘", "Alt", "Shift"].map((name) =>
    names.includes(name),
  );
  // The last word is the key and the words before it are modifiers: "Ctrl Shift C" gives key "C"
  // with ctrlKey and shiftKey true.
  return { key: names.at(-1), ctrlKey, metaKey, altKey, shiftKey };
}

it.each([
  {
    system: "Windows",
    cancelled: ["F5", "Ctrl n", "Ctrl h", "Ctrl u", "Ctrl Shift C", "Ctrl Shift Delete", "Alt ArrowLeft"],
    kept: ["n", "Ctrl c", "Ctrl y", "Ctrl Shift Z", "Ctrl Backspace", "Ctrl 0", "Ctrl -", "Ctrl Alt e"],
  },
  {
    system: "macOS",
    cancelled: ["⌘ n", "⌘ y", "⌘ Shift j"],
    kept: ["⌘ c", "⌘ m", "⌘ h", "⌘ 0", "Ctrl e", "Ctrl ⌘ f", "Alt ArrowLeft"],
  },
])("cancels the browser's shortcuts on $system and keeps the system's", ({ system, cancelled, kept }) => {
  const isCancelled = (keys: string) => isBrowserShortcut(toKeyPress(keys), system === "macOS");

  // Filtering keeps the order, so one comparison covers both lists.
  expect([...cancelled, ...kept].filter(isCancelled)).toEqual(cancelled);
});
