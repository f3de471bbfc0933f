// Reduces the answers of the moderation services to our own categories and levels.

import { isRecord } from "@shared/is-record";
import type { InfringementFinding, InfringementSignal, RiskCategory, RiskLevel } from "@shared/types";

interface CloudLabelHit {
  service: string;
  /** The vendor's own. */
  label: string;
  category: RiskCategory;
  confidence: number | null;
  description: string | null;
  riskLevel: Exclude<RiskLevel, "none">;
}

export interface CloudModerationResult {
  /** The gravest that any service or hit reported. */
  riskLevel: RiskLevel;
  hits: CloudLabelHit[];
  raw: ServiceAnswers;
}

/** What each service returned as its data, by the service's id. */
export type ServiceAnswers = Record<string, Record<string, unknown>>;

const LEVELS_GRAVEST_FIRST = ["high", "medium", "low", "none"] as const;

/** A clean picture is answered with an item too. */
const CLEAN_LABEL = /^nonLabel/i;

/** The vendor does not publish all its labels, so they are told by their words. The first rule that fits holds. */
const LABEL_RULES: [RegExp, RiskCategory][] = [
  [/^tm[_-]|trademark|brand|logo/i, "trademark"],
  [/watermark|qr_?code|barcode/i, "watermark"],
  [/celebrity|star|famous|personage|cartoon|anime|comic|character|figure|doll|mascot/i, "character"],
  [/patent|industrial[_-]?design/i, "patent"],
  [/font|typeface|wordcraft/i, "font"],
  [/porn|sexy|nudity|erotic|sexual|adult/i, "taboo"],
  [/politic|terror|violence|bloody|gore|bomb|knife|gun|weapon/i, "taboo"],
  [/gamble|drug|contraband|cult|religion|lgbt|rainbow/i, "taboo"],
  [/text|ocr|slogan|wording|advertis/i, "text"],
  [/pattern|copyright|infringe|piracy/i, "pattern"],
];

/** A reply that says nothing about the picture does not say that it is clean. */
export function isAnswer(data: unknown): data is ServiceAnswers[string] {
  return isRecord(data) && (Array.isArray(data.Result) || statedLevel(data.RiskLevel) !== undefined);
}

export function toModerationResult(raw: ServiceAnswers): CloudModerationResult {
  const hits = Object.entries(raw).flatMap(([service, data]) => hitsOf(service, data));
  const overall = Object.values(raw).map((data) => normalizeRiskLevel(data.RiskLevel));
  return { riskLevel: maxRiskLevel([...overall, ...hits.map((hit) => hit.riskLevel)]), hits, raw };
}

/** A low hit is too weak for a finding and becomes a hint. */
export function cloudToFindings({ hits }: CloudModerationResult) {
  const findings: InfringementFinding[] = [];
  const signals: InfringementSignal[] = [];
  for (const { service, label, category, confidence, description, riskLevel } of hits) {
    const detail = `${detailPrefix(service)}${description ?? "云端审核命中"}`;
    const common = { category, entryId: null, entryTitle: null };
    if (riskLevel === "low") {
      signals.push({ type: "meta", label: `云端提示：${label}`, ...common, entryImage: null, detail });
    } else {
      const evidence = { label, service, description: detail, confidence, similarity: null };
      findings.push({ source: "cloud", riskLevel, ...common, ...evidence });
    }
  }
  return { findings, signals };
}

/** A signal has no field for its service, which only its detail names. */
export function isHintOf(signal: InfringementSignal, service: string): boolean {
  return signal.detail?.startsWith(detailPrefix(service)) ?? false;
}

export function mapCloudLabel(label: string): RiskCategory {
  return LABEL_RULES.find(([words]) => words.test(label.trim()))?.[1] ?? "other";
}

export function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

/** Some answers state only an overall level. It then holds for their items, or for the picture as a whole. */
function hitsOf(service: string, { Result, RiskLevel }: ServiceAnswers[string]): CloudLabelHit[] {
  const overall = normalizeRiskLevel(RiskLevel);
  const hits = (Array.isArray(Result) ? Result : []).filter(isRecord).flatMap((item) => {
    const inherited = CLEAN_LABEL.test(textOf(item.Label)) ? "none" : overall;
    return hitOf(service, item, statedLevel(item.RiskLevel) ?? inherited);
  });
  return hits.length > 0 ? hits : hitOf(service, {}, overall);
}

function hitOf(service: string, item: Record<string, unknown>, riskLevel: RiskLevel): CloudLabelHit[] {
  if (riskLevel === "none") return [];
  return [
    {
      service,
      label: textOf(item.Label) || service,
      category: mapCloudLabel(textOf(item.Label)),
      confidence: typeof item.Confidence === "number" ? item.Confidence : null,
      description: textOf(item.Description) || null,
      riskLevel,
    },
  ];
}

function normalizeRiskLevel(level: unknown): RiskLevel {
  return statedLevel(level) ?? "none";
}

function statedLevel(level: unknown): RiskLevel | undefined {
  return LEVELS_GRAVEST_FIRST.find((known) => known === textOf(level).trim().toLowerCase());
}

function maxRiskLevel(levels: RiskLevel[]): RiskLevel {
  return LEVELS_GRAVEST_FIRST.find((level) => levels.includes(level)) ?? "none";
}

function detailPrefix(service: string): string {
  return `[${service}] `;
}
