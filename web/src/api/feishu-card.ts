import { CATEGORY_LABEL, type FeedbackPayload, MAX_LENGTH } from "./validate";

/** The message that a Feishu custom bot shows as a card in the team's chat. */
export function buildFeishuCard(payload: FeedbackPayload, ip: string) {
  return {
    msg_type: "interactive",
    card: {
      config: { wide_screen_mode: false },
      header: {
        title: { tag: "plain_text", content: `Gravomi 反馈｜${CATEGORY_LABEL[payload.category]}` },
        template: "red",
      },
      elements: [{ tag: "div", text: { tag: "lark_md", content: cardText(payload, ip) } }],
    },
  };
}

function cardText({ name, contact, category, content, version, platform }: FeedbackPayload, ip: string) {
  const onPlatform = platform ? `（${escapeTags(platform)}）` : "";
  const shortened =
    content.length > MAX_LENGTH.content ? `${content.slice(0, MAX_LENGTH.content)}…` : content;
  return [
    `**类别：** ${CATEGORY_LABEL[category]}`,
    ...(version ? [`**版本：** ${escapeTags(version)}${onPlatform}`] : []),
    `**联系方式：** ${escapeTags(contact)}`,
    `**提交人：** ${escapeTags(name)}`,
    `**IP：** ${ip}`,
    `**时间：** ${new Date().toISOString()}`,
    "",
    escapeTags(shortened),
  ].join("\n");
}

/** Feishu's Markdown obeys tags, such as the one that alerts everybody in the chat. */
function escapeTags(text: string): string {
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;");
}
