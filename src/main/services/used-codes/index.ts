export { countUsedCodes } from "./count";
export { rememberFilelessCodes, rememberLastCodes } from "./fileless";
