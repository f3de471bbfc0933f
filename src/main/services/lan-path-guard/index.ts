export { isPathInside, isReallyInside, resolveRealPath } from "./containment";
