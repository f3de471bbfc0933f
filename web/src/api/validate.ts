/**
 * Sets the rules for a piece of feedback, which the form in the browser and the endpoint share.
 * The check turns unknown JSON into either a typed payload or the code of the first failing field.
 * Categories, labels and limits are exported so that the form, the reader of the page's query and
 * the chat card agree with that check.
 */
export const CATEGORIES = ["bug", "feature", "usage", "other"] as const;
export type Category = (typeof CATEGORIES)[number];

/**
 * The Record type makes the compiler demand a label for each category that is added.
 */
export const CATEGORY_LABEL: Record<Category, string> = {
  bug: "问题/缺陷",
  feature: "功能建议",
  usage: "使用咨询",
  other: "其他",
};

/** In UTF-16 code units, as the form's fields count them. `origin` is for the version and the platform. */
export const MAX_LENGTH = { name: 50, contact: 100, content: 2000, origin: 20 };
export const MIN_CONTENT_LENGTH = 5;

/** An e-mail address, or a mobile number of mainland China. */
const CONTACT_RE = /^(?:[^\s@]+@[^\s@]+\.[^\s@]{2,}|1[3-9]\d{9})$/;

export interface FeedbackPayload {
  name: string;
  contact: string;
  category: Category;
  content: string;
  version?: string;
  platform?: string;
  turnstileToken: string;
}

export type ValidateResult =
  | { ok: true; payload: FeedbackPayload }
  | { ok: false; code: "bad_json" | "name" | "contact" | "category" | "content" | "token" };

/** Takes any parsed JSON, and names the first field at fault. */
export function validateFeedback(raw: unknown): ValidateResult {
  if (typeof raw !== "object" || raw === null) return { ok: false, code: "bad_json" };
  // An array passes the test above as well; [] then has no name and is refused with "name".
  const body: Record<string, unknown> = { ...raw };
  const name = textOf(body.name).trim();
  const contact = textOf(body.contact).trim();
  const category = textOf(body.category).trim();
  const content = textOf(body.content).trim();
  const turnstileToken = textOf(body.turnstileToken);

  if (!name || name.length > MAX_LENGTH.name) return { ok: false, code: "name" };
  if (contact.length > MAX_LENGTH.contact || !CONTACT_RE.test(contact)) return { ok: false, code: "contact" };
  if (!isCategory(category)) return { ok: false, code: "category" };
  // Measured after trimming, so " 四个字呀 " counts four and is too short.
  if (content.length < MIN_CONTENT_LENGTH || content.length > MAX_LENGTH.content) {
    return { ok: false, code: "content" };
  }
  if (!turnstileToken) return { ok: false, code: "token" };

  const payload: FeedbackPayload = { name, contact, category, content, turnstileToken };
  // The optional fields are cut to 20 instead of refused. An empty one leaves its key out of the
  // payload.
  if (body.version) payload.version = textOf(body.version).slice(0, MAX_LENGTH.origin);
  if (body.platform) payload.platform = textOf(body.platform).slice(0, MAX_LENGTH.origin);
  return { ok: true, payload };
}

export function isCategory(text: string): text is Category {
  return CATEGORIES.some((category) => category === text);
}

function textOf(value: unknown): string {
  if (value === undefined || value === null) return "";
  // A contact sent as the number 13800138000 becomes the text "13800138000" and can still pass.
  return typeof value === "string" ? value : JSON.stringify(value);
}
