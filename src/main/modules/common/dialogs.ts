/*
 * Asks the user for files through the shell's open dialog, with a filter that suits the kind of
 * file. The pickers for a single file share one helper, which turns the dialog's list into a path
 * or null.
 */
import { SUPPORTED_FORMATS } from "@shared/constants";
import { type DialogOptions, type FileFilter, type OpenFilesOptions, shell } from "@shell/index";

const IMAGE_FILTER: FileFilter = { name: "图片", extensions: SUPPORTED_FORMATS };
const MODEL_FILTER: FileFilter = { name: "ONNX 模型", extensions: ["onnx"] };

export function pickImages({ title, defaultPath }: DialogOptions): Promise<string[]> {
  return shell.dialogs.openFiles({ title, defaultPath, filters: [IMAGE_FILTER], multiple: true });
}

export function pickImage({ title }: DialogOptions): Promise<string | null> {
  return pickOneFile({ title, filters: [IMAGE_FILTER] });
}

export function pickFile(options: DialogOptions & { extensions?: string[] }): Promise<string | null> {
  const { title, defaultPath, extensions } = options;
  // A missing and an empty list both mean no filter, rather than one that matches nothing.
  const filters = extensions?.length ? [{ name: "文件", extensions }] : undefined;
  return pickOneFile({ title, defaultPath, filters });
}

export function pickModelFile(title: string): Promise<string | null> {
  return pickOneFile({ title, filters: [MODEL_FILTER] });
}

async function pickOneFile(options: OpenFilesOptions): Promise<string | null> {
  // An empty list leaves `path` undefined, which callers get as null.
  const [path] = await shell.dialogs.openFiles(options);
  return path ?? null;
}
