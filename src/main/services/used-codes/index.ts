export { countUsedCodes } from "./count";
export { rememberFilelessCodes, rememberReuseCodes } from "./fileless";
