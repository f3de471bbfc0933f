import { AppError } from "@shared/errors";

/** A page names an output, never a path. A name that the run gave out itself may well hold two dots. */
export function assertOutputName(name: string, givenOut: readonly { outputName: string }[]): void {
  const isGivenOut = givenOut.some(({ outputName }) => outputName === name);
  if (/[/\\]/.test(name) || (name.includes("..") && !isGivenOut)) throw new AppError("E_PARAM", "非法文件名");
}
