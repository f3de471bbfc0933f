/**
 * `api.filePath` must answer at once, but only the main process can learn a file's path, and that takes a
 * moment. So events that bring files are held back until the paths are known, and then sent again.
 */

import { ASK_FOR_PATHS, type ChooserOptions, PAGE_FILES, type PageFiles } from "@shell/protocol";

const paths = new WeakMap<File, string>();
const resent = new WeakSet<Event>();
const questions = new Map<number, { files: File[]; done(): void }>();
let lastTicket = 0;

export function filePath(file: File): string {
  return paths.get(file) ?? "";
}

export function watchFiles(): void {
  Object.defineProperty(window, PAGE_FILES, { value: { filesOf, answer, choose } satisfies PageFiles });
  addEventListener("drop", holdDrop, true);
  watchFileInputs(window);

  // The events of an input that was never put into the document do not pass the window.
  HTMLInputElement.prototype.click = function () {
    if (this.type === "file" && !this.isConnected) watchFileInputs(this);
    HTMLElement.prototype.click.call(this);
  };
}

async function holdDrop(event: DragEvent): Promise<void> {
  const files = [...(event.dataTransfer?.files ?? [])];
  const { target } = event;
  if (resent.has(event) || files.length === 0 || !target) return;
  event.preventDefault();
  event.stopImmediatePropagation();

  // The browser empties the event's own data as soon as the event has ended.
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  const { clientX, clientY, ctrlKey, shiftKey, altKey, metaKey } = event;
  const init = { bubbles: true, cancelable: true, clientX, clientY, ctrlKey, shiftKey, altKey, metaKey };

  await learnPaths(files);
  resend(target, new DragEvent("drop", { ...init, dataTransfer }));
}

function watchFileInputs(scope: EventTarget): void {
  scope.addEventListener("input", holdChoice, true);
  scope.addEventListener("change", holdChoice, true);
}

async function holdChoice(event: Event): Promise<void> {
  const { target } = event;
  if (resent.has(event) || !(target instanceof HTMLInputElement) || !target.files?.length) return;
  event.stopImmediatePropagation();
  if (event.type !== "change") return;

  await learnPaths([...target.files]);
  resend(target, new Event("input", { bubbles: true }));
  resend(target, new Event("change", { bubbles: true }));
}

function resend(target: EventTarget, event: Event): void {
  resent.add(event);
  target.dispatchEvent(event);
}

function learnPaths(files: File[]): Promise<void> {
  return new Promise((done) => {
    questions.set(++lastTicket, { files, done });
    Reflect.get(window, ASK_FOR_PATHS)(String(lastTicket));
  });
}

function filesOf(ticket: number): File[] {
  return questions.get(ticket)?.files ?? [];
}

function answer(ticket: number, found: string[]): void {
  for (const [index, file] of filesOf(ticket).entries()) paths.set(file, found[index] ?? "");
  questions.get(ticket)?.done();
  questions.delete(ticket);
}

function choose({
  folder = false,
  multiple = false,
  extensions = [],
}: ChooserOptions): Promise<string[] | null> {
  const input = document.createElement("input");
  input.type = "file";
  input.webkitdirectory = folder;
  input.multiple = multiple;
  input.accept = extensions.map((extension) => `.${extension}`).join(",");

  return new Promise((resolve) => {
    input.oncancel = () => resolve([]);
    input.onchange = () => {
      const files = [...(input.files ?? [])];
      resolve(folder ? chosenFolder(files) : files.map(filePath));
    };
    input.click();
  });
}

/** The browser names only the files below a chosen folder, each as "folder/sub/file.png". */
function chosenFolder([file]: File[]): string[] | null {
  if (!file) return null;
  const belowFolder = file.webkitRelativePath.slice(file.webkitRelativePath.indexOf("/"));
  return [filePath(file).slice(0, -belowFolder.length)];
}
