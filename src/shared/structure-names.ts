// Which names and codes may become folders and parts of file names. A library moves between systems, so the
// strictest one decides everywhere.

import { sanitizeFilename } from "./filename";

/** 255 bytes is what disks take, and a Chinese character has three. */
const MAX_NAME_BYTES = 240;

/** What is wrong with the code of a store or category, which is a folder's name; null when it will do. */
export function structureCodeError(code: string): string | null {
  if (!code) return "代号为必填项，请输入 1~3 位大写字母";
  if (!/^[A-Z]{1,3}$/.test(code)) return "代号只能输入 1~3 位大写字母（不含数字或符号）";
  return sanitizeFilename(code) === code ? null : `${code} 是 Windows 保留的名称，请换一个代号`;
}

export const GROUP_CODE_RULE = "分组代号以大写字母开头，后面可接大写字母和数字";

/** A group's code stands in the middle of an item code, from which it must be read back. */
export function groupCodeError(code: string): string | null {
  return /^[A-Z][A-Z0-9]{0,15}$/.test(code) ? null : `${GROUP_CODE_RULE}，最多 16 位`;
}

/** For a group's name, each part of which is a folder's. */
export function folderNameError(name: string): string | null {
  if (new TextEncoder().encode(name).length > MAX_NAME_BYTES) return "名称太长，最多 80 个汉字";
  const isHeldEverywhere = name.split(/[/\\]/).every((part) => sanitizeFilename(part) === part);
  return isHeldEverywhere
    ? null
    : '名称不能包含 : * ? " < > |，不能以句点或空格结尾，也不能是 CON 等系统保留的名称';
}
