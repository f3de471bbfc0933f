/*
 * Before each test, registers cleanup first, then opens one window in a fresh shell.
 */
import "./setup-cleanup";
import { beforeEach } from "vitest";
import { installTestShell } from "./shell";

const size = { width: 1280, height: 800 };

beforeEach(async () => {
  await installTestShell().windows.open({ size, minSize: size });
});
