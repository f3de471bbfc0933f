export { countUsedCodes } from "./count";
export { rememberFilelessCodes } from "./fileless";
