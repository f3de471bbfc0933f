/*
 * Renders the whole examples page and fails when a shared widget is named in no example heading,
 * so a new widget needs an example or a place in the list of exceptions.
 */
import { installFakeApi } from "@kit/fake-api";
import { act, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { ExamplesPage } from "./examples-page";

const SHARED = import.meta.glob<object>(
  ["../components/*/index.ts", "../components/{folder-picker,notification-center,module-icon,top-bar}.tsx"],
  { eager: true },
);

it("names every shared widget", async () => {
  installFakeApi();
  await act(async () => render(<ExamplesPage />));

  // One heading may name several widgets, so "Badge, CountBadge" counts as two. The separator has
  // to be exactly a comma and a space.
  const shown = screen.getAllByRole("heading", { level: 3 }).flatMap((name) => name.textContent.split(", "));
  // The pattern wants a capital followed by a small letter, which keeps `ModuleIcon` but drops
  // hooks such as `useFileDrop` and constants such as `MODULE_ICONS`.
  const widgets = Object.values(SHARED)
    .flatMap(Object.keys)
    .filter((name) => /^[A-Z][a-z]/.test(name));

  // Guards against a glob that matches nothing: with no widgets at all, the comparison below would
  // no longer be testing the examples.
  expect(widgets).toContain("ConfirmDialog");
  // Compared with `toEqual`, so order counts, and a widget that gains an example has to leave this
  // list.
  const shownByTheRootAlone = ["ScanNotice", "UnsignedTrustGuide", "UpdateDialog"];
  expect(widgets.filter((name) => !shown.includes(name))).toEqual(shownByTheRootAlone);
});
