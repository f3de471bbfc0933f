import type {
  InfringementFinding,
  InfringementGroup,
  InfringementResultItem,
  InfringementSignal,
} from "@shared/types";

type Evidence = Pick<InfringementResultItem, "findings" | "signals">;
/** `key` is stored with group reviews and finds them again for an undo, so its form is fixed. */
type Reason = Pick<
  InfringementGroup,
  "key" | "kind" | "title" | "reason" | "category" | "entryId" | "entryImage"
>;

const SEPARATOR = "；";
const LEVELS_GRAVEST_FIRST = ["high", "medium"];
const SOURCES_STRONGEST_FIRST = ["sha256", "phash", "vector", "cloud"];

/** One group per reason, gravest first. An image joins that of its main reason, if it has any. */
export function buildGroups(
  items: readonly (Evidence & Pick<InfringementResultItem, "sha256" | "conclusion">)[],
): InfringementGroup[] {
  const groups = new Map<string, InfringementGroup>();
  for (const item of items) {
    const reason = mainReason(item);
    if (!reason) continue;

    const group = groups.get(reason.key) ?? emptyGroup(reason, item.sha256);
    groups.set(reason.key, group);
    group.reason = sharedPart(group.reason, reason.reason);
    group.shas.push(item.sha256);
    group.count++;
    if (item.conclusion === "high") group.high++;
    if (item.conclusion === "medium") group.medium++;
  }
  return [...groups.values()].sort((a, b) => b.high - a.high || b.medium - a.medium || b.count - a.count);
}

/** One image may be the same as an entry and the next only like it: a group says what holds for all of its images. */
function sharedPart(reason: string, other: string): string {
  const parts = other.split(SEPARATOR);
  return reason
    .split(SEPARATOR)
    .filter((part) => parts.includes(part))
    .join(SEPARATOR);
}

export function groupKeyOf(item: Evidence): string | null {
  return mainReason(item)?.key ?? null;
}

/** The gravest finding; among equally grave ones, that with the strongest evidence. */
export function primaryFinding({ findings }: Pick<Evidence, "findings">): InfringementFinding | null {
  const ordered = findings.toSorted(
    (a, b) =>
      rank(LEVELS_GRAVEST_FIRST, a.riskLevel) - rank(LEVELS_GRAVEST_FIRST, b.riskLevel) ||
      rank(SOURCES_STRONGEST_FIRST, a.source) - rank(SOURCES_STRONGEST_FIRST, b.source),
  );
  return ordered[0] ?? null;
}

/** Stored results may hold values that this version does not know; they come last. */
function rank(order: string[], value: string): number {
  return order.includes(value) ? order.indexOf(value) : order.length;
}

function mainReason(item: Evidence): Reason | null {
  const finding = primaryFinding(item);
  if (finding) return reasonOfFinding(finding);
  const [signal] = item.signals;
  return signal ? reasonOfSignal(signal) : null;
}

function reasonOfFinding(finding: InfringementFinding): Reason {
  const { entryId = null, label } = finding;
  const details = {
    reason: [finding.entryDesc, finding.description, label].filter(Boolean).join(SEPARATOR),
    category: finding.category ?? "other",
    entryId,
    entryImage: finding.entryImage ?? null,
  };
  if (entryId === null) {
    return { key: `cloud:${finding.service ?? ""}:${label}`, kind: "cloud", title: label, ...details };
  }
  const title = finding.entryTitle ?? `风险库条目 #${entryId}`;
  return { key: `entry:${entryId}`, kind: "entry", title, ...details };
}

function reasonOfSignal(signal: InfringementSignal): Reason {
  return {
    key: `signal:${signal.type}:${signal.entryId ?? signal.label}`,
    kind: "signal",
    title: signal.entryTitle ?? (signal.label || "提示项"),
    reason: signal.detail ?? signal.label ?? "",
    category: signal.category ?? "other",
    entryId: null,
    entryImage: signal.entryImage ?? null,
  };
}

function emptyGroup(reason: Reason, sampleSha256: string): InfringementGroup {
  return { ...reason, count: 0, high: 0, medium: 0, sampleSha256, shas: [] };
}
