// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what Windows forbids in a name
const FORBIDDEN_CHARACTERS = /[<>:"/\\|?*\u0000-\u001f]/g;
const TRAILING_DOTS_AND_SPACES = /[. ]+$/;
const WINDOWS_DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i;

/** Makes a name valid as a file name on every platform. */
export function sanitizeFilename(name: string, fallback = "file"): string {
  // Trimmed before the device test, or "CON." would turn into a device name after passing it.
  const cleaned = replaceForbiddenCharacters(name).replace(TRAILING_DOTS_AND_SPACES, "");
  if (WINDOWS_DEVICE_NAME.test(cleaned)) return `_${cleaned}`;
  return cleaned || fallback;
}

export function replaceForbiddenCharacters(name: string): string {
  return name.replace(FORBIDDEN_CHARACTERS, "_");
}

/** The last segment of a path with either separator: the path may be another machine's. */
export function fileNameOf(path: string): string {
  return path.replace(/^.*[/\\]/s, "");
}
