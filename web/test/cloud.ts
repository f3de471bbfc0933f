/*
 * Replaces the global fetch with a fake of the two services that the feedback endpoint calls, and
 * supplies settings that lead to it. Each request is recorded in the returned object, so a test
 * can run the endpoint and then look at what was sent.
 */
import { vi } from "vitest";
import type { Env } from "../functions/api/feedback";

export const ENV = {
  TURNSTILE_SECRET_KEY: "the-secret",
  FEISHU_WEBHOOK_URL: "https://chat.test/hook",
} satisfies Env;

/** Stands in for the captcha service, which accepts each token that begins with "good" once, and for the chat. */
export function fakeCloud() {
  const cloud = {
    verifications: [] as Record<string, string>[],
    messages: [] as unknown[],
    // Looked up at each call, so a test can replace it between two submissions.
    chatAnswer: (): Response | Promise<Response> => Response.json({ code: 0 }),
  };
  vi.stubGlobal("fetch", async (url: string, init: { body: string }) => {
    const body = JSON.parse(init.body);
    if (url === ENV.FEISHU_WEBHOOK_URL) {
      cloud.messages.push(body);
      return cloud.chatAnswer();
    }
    if (url !== "https://challenges.cloudflare.com/turnstile/v0/siteverify")
      throw new Error(`Unknown: ${url}`);
    // Looked up before the push below; afterwards each token would find itself and count as used.
    const isUsed = cloud.verifications.some(({ response }) => response === body.response);
    cloud.verifications.push(body);
    return Response.json({ success: body.response.startsWith("good") && !isUsed });
  });
  return cloud;
}
