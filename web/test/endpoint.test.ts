/*
 * Calls the endpoint's handlers directly with standard Request objects while the outside services
 * are faked. An answer is flattened to its status and body text, so one comparison covers both.
 * The cases go from accepted feedback through refused bodies, origins, settings and tokens to the
 * chat's answers, and end with the preflight.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { type Env, onRequestOptions, onRequestPost } from "../functions/api/feedback";
import { ENV, fakeCloud } from "./cloud";

const ORIGIN = "https://site.test";
/**
 * A body that passes, of which the cases change single fields. Its token can serve in many tests
 * because each fakeCloud starts with an empty record.
 */
const VALID = {
  name: "小王",
  contact: "a@b.cn",
  category: "bug",
  content: "导出失败了",
  turnstileToken: "good",
};

/**
 * A string is sent as it stands, so "{" arrives as broken JSON, while null arrives as the valid
 * JSON text "null".
 */
async function post(body: unknown, { headers = {}, env = ENV as Env } = {}) {
  const text = typeof body === "string" ? body : JSON.stringify(body);
  const request = new Request(`${ORIGIN}/api/feedback`, { method: "POST", headers, body: text });
  const response = await onRequestPost({ request, env });
  return `${response.status} ${await response.text()}`;
}

/**
 * Compared as text, so "ok" has to come before "code", as the endpoint writes them.
 */
const refusal = (status: number, code: string) => `${status} {"ok":false,"code":"${code}"}`;

it("verifies the token, and posts a card in which the sender's tags do nothing", async () => {
  const cloud = fakeCloud();
  // The card contains the current time. Without fake timers this call replaces the date alone, and
  // useRealTimers restores it.
  vi.setSystemTime("2026-03-04T05:06:07Z");
  onTestFinished(() => void vi.useRealTimers());

  const answer = await post(
    {
      ...VALID,
      name: "\u3000<王> ",
      content: ' <at id="all"> & ',
      version: "1".repeat(30),
      platform: "<Mac>",
    },
    { headers: { origin: ORIGIN, "cf-connecting-ip": "203.0.113.9" } },
  );

  expect(answer).toBe('200 {"ok":true}');
  expect(cloud.verifications).toEqual([{ secret: "the-secret", response: "good", remoteip: "203.0.113.9" }]);
  // The name has lost its ideographic space, since trim removes that too, and the version of 30
  // digits is cut to 20. Markup characters appear as entities.
  const content = `**类别：** 问题/缺陷
**版本：** ${"1".repeat(20)}（&lt;Mac&gt;）
**联系方式：** a@b.cn
**提交人：** &lt;王&gt;
**IP：** 203.0.113.9
**时间：** 2026-03-04T05:06:07.000Z

&lt;at id=&quot;all&quot;&gt; &amp;`;
  expect(cloud.messages).toEqual([
    {
      msg_type: "interactive",
      card: {
        config: { wide_screen_mode: false },
        header: { title: { tag: "plain_text", content: "Gravomi 反馈｜问题/缺陷" }, template: "red" },
        elements: [{ tag: "div", text: { tag: "lark_md", content } }],
      },
    },
  ]);
});

it("takes the longest fields, from a sender without origin, address or version", async () => {
  const cloud = fakeCloud();
  // Name and content are exactly at their limits of 50 and 2000. The contact is a number, which
  // textOf turns into text.
  const longest = { name: "名".repeat(50), contact: 13800138000, content: "字".repeat(2000) };

  expect(await post({ ...VALID, ...longest, platform: "Mac" })).toBe('200 {"ok":true}');
  expect(cloud.verifications).toEqual([{ secret: "the-secret", response: "good" }]);
  expect(JSON.stringify(cloud.messages)).toContain("**IP：** unknown");
  // The platform is printed only behind a version, so it is missing here as well. No "…" means
  // that the content was not shortened.
  expect(JSON.stringify(cloud.messages)).not.toMatch(/版本|Mac|…/);
});

it.each([
  ["bad_json", "{"],
  ["bad_json", null],
  ["name", []],
  ["name", { ...VALID, name: "名".repeat(51), category: "spam" }],
  ["contact", { ...VALID, contact: "12800138000" }],
  ["contact", { ...VALID, contact: "a@b.c" }],
  ["contact", { ...VALID, contact: `${"a".repeat(96)}@b.cn` }],
  ["category", { ...VALID, category: "Bug" }],
  ["content", { ...VALID, content: " 四个字呀 " }],
  ["content", { ...VALID, content: "字".repeat(2001) }],
  ["token", { ...VALID, turnstileToken: "" }],
])("refuses a body with %s (case %#)", async (code, body) => {
  fakeCloud();
  expect(await post(body)).toBe(refusal(400, code));
});

// An empty setting counts as a missing one, and "null" is what browsers send as the origin of a
// sandboxed page. Without a webhook the token is still verified first, yet no card goes out.
it.each([
  [403, "origin", "good", { headers: { origin: "https://other.test" } }],
  [403, "origin", "good", { headers: { origin: "null" } }],
  [503, "config", "good", { env: { ...ENV, TURNSTILE_SECRET_KEY: "" } }],
  [503, "config", "good", { env: { ...ENV, FEISHU_WEBHOOK_URL: "" } }],
  [502, "turnstile", "forged", {}],
])("answers %i %s and tells the chat nothing (case %#)", async (status, code, turnstileToken, options) => {
  const cloud = fakeCloud();
  expect(await post({ ...VALID, turnstileToken }, options)).toBe(refusal(status, code));
  expect(cloud.messages).toEqual([]);
});

it("accepts no token while the captcha service is out of reach", async () => {
  // Rejects as fetch does without a network; the endpoint has to turn that into a refusal and not
  // an exception.
  vi.stubGlobal("fetch", () => Promise.reject(new Error("offline")));
  expect(await post(VALID)).toBe(refusal(502, "turnstile"));
});

// The older form has a space before its colon, which the pattern allows. The last case fails with
// the webhook's address in the error, and the exact comparison shows that the answer does not
// repeat it.
it.each([
  ["in its older form", () => new Response('{"StatusCode" : 0}'), '200 {"ok":true}'],
  ["with a refusal", () => Response.json({ code: 19021 }), refusal(503, "upstream")],
  ["with an error status", () => Response.json({ code: 0 }, { status: 500 }), refusal(503, "upstream")],
  ["not at all", () => Promise.reject(new Error(ENV.FEISHU_WEBHOOK_URL)), refusal(503, "upstream")],
])("reports what became of the card when the chat answers %s", async (_, chatAnswer, expected) => {
  fakeCloud().chatAnswer = chatAnswer;
  expect(await post(VALID)).toBe(expected);
});

it("names only its own origin in a preflight", () => {
  const allowed = (origin: string) =>
    onRequestOptions({ request: new Request(`${ORIGIN}/api/feedback`, { headers: { origin } }) }).headers.get(
      "access-control-allow-origin",
    );
  // A foreign origin gets the text "null" in the header, not its own name, so the browser blocks
  // its request.
  expect([allowed(ORIGIN), allowed("https://other.test")]).toEqual([ORIGIN, "null"]);
});
