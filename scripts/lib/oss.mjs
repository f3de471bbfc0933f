/** The bucket of the releases in Alibaba Cloud Object Storage, over its REST interface. */

import { createHmac } from "node:crypto";
import { request } from "node:https";
import { text } from "node:stream/consumers";

/** Takes its settings from the environment, and fails for the first required one that is missing. */
export class ReleaseBucket {
  accessKeyId = requiredSetting("OSS_ACCESS_KEY_ID");
  #accessKeySecret = requiredSetting("OSS_ACCESS_KEY_SECRET");
  name = requiredSetting("OSS_BUCKET");
  endpoint = requiredSetting("OSS_ENDPOINT");
  prefix = process.env.OSS_KEY_PREFIX || "releases";
  host = `${this.name}.${this.endpoint}`;

  /** @param {string} key */
  urlOf(key) {
    return `https://${this.host}/${key.split("/").map(encodeURIComponent).join("/")}`;
  }

  /**
   * Not by `fetch`, which gives up after five minutes: an installer on a slow line takes longer.
   * @param {"GET" | "PUT" | "DELETE"} method
   * @param {string} key empty for the bucket itself
   * @param {{ query?: Record<string, string>, headers?: Record<string, string>, body?: Buffer }} [options]
   */
  async send(method, key, { query = {}, headers = {}, body } = {}) {
    const date = new Date().toUTCString();
    const authorization = this.signRequest(method, headers["Content-Type"] ?? "", date, key);
    const url = new URL(this.urlOf(key));
    url.search = new URLSearchParams(query).toString();

    /** @type {import("node:http").IncomingMessage} */
    const response = await new Promise((resolve, reject) => {
      request(url, { method, headers: { ...headers, Date: date, Authorization: authorization } }, resolve)
        .on("error", reject)
        .end(body);
    });
    const { statusCode: status = 0, statusMessage: statusText } = response;
    return { ok: status >= 200 && status < 300, status, statusText, body: await text(response) };
  }

  /**
   * The V1 signature. Its second line, Content-MD5, stays empty, and the service signs the key unencoded.
   * @param {string} method
   * @param {string} contentType
   * @param {string} date
   * @param {string} key
   */
  signRequest(method, contentType, date, key) {
    const lines = [method, "", contentType, date, `/${this.name}/${key}`];
    const signature = createHmac("sha1", this.#accessKeySecret).update(lines.join("\n")).digest("base64");
    return `OSS ${this.accessKeyId}:${signature}`;
  }
}

const XML_ENTITIES = { "&lt;": "<", "&gt;": ">", "&quot;": '"', "&apos;": "'", "&amp;": "&" };

/**
 * The texts of the elements of one name in an answer of the service.
 * @param {string} xml
 * @param {string} name
 */
export function elementTexts(xml, name) {
  return Array.from(xml.matchAll(new RegExp(`<${name}>([^<]*)</${name}>`, "g")), ([, content = ""]) =>
    Object.entries(XML_ENTITIES).reduce((text, [entity, sign]) => text.replaceAll(entity, sign), content),
  );
}

/** @param {string} name */
function requiredSetting(name) {
  const value = process.env[name];
  if (!value) throw new Error(`缺少环境变量 ${name}`);
  return value;
}
