export { isForeignShare, isPathInside, isReallyInside, resolveRealPath } from "./containment";
export { configureLanPathGuard, withLanPathGuard } from "./invoke-args";
