// The host runs this file for /api/feedback. Nothing is stored: the chat message is the only record.

import { buildFeishuCard } from "../../src/api/feishu-card";
import { validateFeedback } from "../../src/api/validate";

/**
 * Both are optional, so the handler has to check them; a missing or empty one is answered with 503
 * "config".
 */
export interface Env {
  TURNSTILE_SECRET_KEY?: string;
  FEISHU_WEBHOOK_URL?: string;
}

const VERIFY_URL = "https://challenges.cloudflare.com/turnstile/v0/siteverify";

/** Feishu also refuses with status 200. Its current and its older answer of success. */
const ACCEPTED_RE = /"(?:code|StatusCode)"\s*:\s*0/;

/**
 * Checks the origin, then the body, then the captcha, and posts to the chat last. A body that
 * fails validation therefore never reaches the captcha service, and an unverified one never
 * reaches the chat.
 */
export async function onRequestPost({ request, env }: { request: Request; env: Env }): Promise<Response> {
  // A request without an Origin header passes, but the literal value "null" counts as present and
  // is refused.
  if (request.headers.has("origin") && !isFromOwnOrigin(request)) return refuse(403, "origin");

  // A body that cannot be parsed becomes null, which validateFeedback answers with "bad_json".
  const result = validateFeedback(await request.json().catch(() => null));
  if (!result.ok) return refuse(400, result.code);

  // Without an address, remoteip is undefined and JSON.stringify drops it from the verification;
  // the card then says "unknown".
  const ip = request.headers.get("cf-connecting-ip") || undefined;
  if (!env.TURNSTILE_SECRET_KEY) return refuse(503, "config");
  const isHuman = await verifyTurnstile(env.TURNSTILE_SECRET_KEY, result.payload.turnstileToken, ip);
  if (!isHuman) return refuse(502, "turnstile");

  if (!env.FEISHU_WEBHOOK_URL) return refuse(503, "config");
  const isDelivered = await postToChat(
    env.FEISHU_WEBHOOK_URL,
    buildFeishuCard(result.payload, ip ?? "unknown"),
  );
  return isDelivered ? Response.json({ ok: true }) : refuse(503, "upstream");
}

/**
 * Answers the browser's preflight. Vary tells caches that the answer depends on the asking origin.
 */
export function onRequestOptions({ request }: { request: Request }): Response {
  return new Response(null, {
    status: 204,
    headers: {
      "access-control-allow-origin": isFromOwnOrigin(request) ? new URL(request.url).origin : "null",
      "access-control-allow-methods": "POST, OPTIONS",
      "access-control-allow-headers": "content-type",
      "access-control-max-age": "86400",
      vary: "Origin",
    },
  });
}

function isFromOwnOrigin(request: Request): boolean {
  return request.headers.get("origin") === new URL(request.url).origin;
}

function refuse(status: number, code: string): Response {
  return Response.json({ ok: false, code }, { status });
}

async function verifyTurnstile(secret: string, token: string, ip?: string): Promise<boolean> {
  try {
    const answer = await postJson(VERIFY_URL, { secret, response: token, remoteip: ip });
    // Anything but a literal true refuses the sender, and so does a failed request or an
    // unreadable answer.
    return (await answer.json()).success === true;
  } catch {
    return false;
  }
}

async function postToChat(webhookUrl: string, message: unknown): Promise<boolean> {
  try {
    const answer = await postJson(webhookUrl, message);
    return answer.ok && ACCEPTED_RE.test(await answer.text());
  } catch {
    // Not passed on: the error of a failed request can quote the webhook's address, which is a secret.
    return false;
  }
}

function postJson(url: string, body: unknown): Promise<Response> {
  // fetch rejects when the request fails, not on an error status, so the callers have to look at
  // the answer themselves.
  return fetch(url, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(body),
  });
}
