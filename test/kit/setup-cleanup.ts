import { beforeEach } from "vitest";
import { cleanUp } from "./cleanup";

// Registered first, so it runs after the test's own hooks.
beforeEach(({ onTestFinished }) => onTestFinished(cleanUp));
