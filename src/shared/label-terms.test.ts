/*
 * Checks which status a label gets and how it is worded, by passing `labelStatus`'s answer to
 * `labelStatusMeta` under the same context.
 */
import { testLabel } from "@kit/labels";
import { expect, it } from "vitest";
import { labelDescription, labelStatus, labelStatusMeta, type TextModeCtx } from "./label-terms";
import type { LabelWithCount } from "./types";

const NO_TEXT = { textAvailable: false, zhSupported: false };
const ENGLISH = { textAvailable: true, zhSupported: false };
const CHINESE = { textAvailable: true, zhSupported: true };

/**
 * The rows rely on the defaults: AI on, no manual images and no description.
 */
const UNTAUGHT = testLabel({ name: "柴犬" });

// The order of the checks shows here: AI switched off beats 3 manual images, and 4 examples beat a
// description. With " " the trimmed text is empty and the Chinese name is no use to an English
// model, so the label stays pending; its 9 AI-given images do not count as examples.
it.each<[Partial<LabelWithCount>, TextModeCtx, string, string]>([
  [{ aiEnabled: false, manualImageCount: 3 }, CHINESE, "手动", "AI 不会自动打它"],
  [{ manualImageCount: 4, textPrompt: "a dog" }, ENGLISH, "示例 4", "已用 4 张"],
  [{ textPrompt: " a dog " }, ENGLISH, "一句话", "按「a dog」"],
  [{}, CHINESE, "一句话", "标签名「柴犬」"],
  [{ textPrompt: " ", aiImageCount: 9 }, ENGLISH, "待教", "一句画面描述"],
  [{ textPrompt: "a dog" }, NO_TEXT, "待教", "设置"],
])("calls %j under %j %s", (fields, ctx, badge, explanation) => {
  const label = { ...UNTAUGHT, ...fields };

  expect(labelStatusMeta(labelStatus(label, ctx), label, ctx)).toMatchObject({
    label: badge,
    title: expect.stringContaining(explanation),
  });
});

it("lets the name stand in only for a missing description", () => {
  expect(labelDescription(UNTAUGHT, CHINESE)).toBe("柴犬");
  expect(labelDescription({ ...UNTAUGHT, textPrompt: "戴墨镜的狗" }, CHINESE)).toBe("戴墨镜的狗");
});
