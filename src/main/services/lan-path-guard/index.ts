export { isPathInside, resolveRealPath } from "./containment";
