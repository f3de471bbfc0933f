// What is wrong with a package is reported, not thrown, so that one preview lists all of it.

import type { RiskPackageIssue } from "@shared/types";

type IssueCode = `${"E" | "W"}_${string}`;

export type Report = (code: IssueCode, message: string, field?: string) => void;

/** More would help nobody to repair a package, and a hostile one may have millions. */
export const MAX_REPORTED = 1000;
/** A message may quote a value of any length. */
const MAX_MESSAGE_LENGTH = 500;

/** The first letter of the code tells an error, which blocks the import, from a warning. */
export function issue(
  code: IssueCode,
  message: string,
  {
    line = null,
    field = null,
    value = null,
  }: Partial<Pick<RiskPackageIssue, "line" | "field" | "value">> = {},
): RiskPackageIssue {
  const severity = code.startsWith("E") ? "error" : "warning";
  return {
    severity,
    code,
    line,
    field,
    value,
    message: message.slice(0, MAX_MESSAGE_LENGTH),
    requiresConfirmation: false,
  };
}

export function reportTo(issues: RiskPackageIssue[], line: number | null = null): Report {
  return (code, message, field) => issues.push(issue(code, message, { line, field }));
}

export function isError({ severity }: RiskPackageIssue): boolean {
  return severity === "error";
}

export function hasError(issues: readonly RiskPackageIssue[]): boolean {
  return issues.some(isError);
}

export function issueText({ code, message }: RiskPackageIssue): string {
  return `${code}: ${message}`;
}

/** A value from a package, as a message quotes it. */
export function asWritten(value: unknown): string {
  return typeof value === "string" ? value : JSON.stringify(value);
}
