import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import { structureCodeError } from "@shared/structure-names";
import { useEffect, useState } from "react";
import { nextCodeSuggestion } from "./rules";

export interface CreatePanelProps {
  onCreated: (id: number) => void;
  onCancel: () => void;
}

export type CreateForm = ReturnType<typeof useCreateForm>;

interface CreateFormOptions {
  noun: "店铺" | "品类" | "分组";
  /** What is wrong with a code. */
  findFault?: (code: string) => string | null;
  /** Lists the records whose codes are taken; a free one is suggested until the user types one. */
  listSiblings?: () => Promise<{ code: string }[]>;
  onCreated: (id: number) => void;
}

/** The fields and steps that the three create panels have in common. */
export function useCreateForm({
  noun,
  findFault = structureCodeError,
  listSiblings,
  onCreated,
}: CreateFormOptions) {
  const [name, setName] = useState("");
  const [code, setCode] = useState<{ text: string; isTyped?: boolean; error?: string }>({ text: "" });
  const [remark, setRemark] = useState("");
  const [cover, setCover] = useState<string | null>(null);
  const [creating, setCreating] = useState(false);

  useEffect(() => {
    let current = true;
    listSiblings?.().then(
      (siblings) => {
        const text = nextCodeSuggestion(siblings.map((sibling) => sibling.code));
        if (current) setCode((code) => (code.isTyped ? code : { text }));
      },
      // Left blank, the code is chosen by the main process.
      () => {},
    );
    return () => {
      current = false;
    };
  }, [listSiblings]);

  /** The fields as they are sent; null after the first fault has been shown. */
  function validate() {
    if (!name.trim()) {
      toastError(`${noun}名称为必填项`);
      return null;
    }
    const error = code.text.trim() && findFault(code.text.trim());
    if (error) {
      setCode({ ...code, error });
      toastError(error);
      return null;
    }
    return { name: name.trim(), code: code.text.trim() || undefined, remark: remark.trim() || null };
  }

  async function create(request: () => Promise<{ id: number }>, coverTarget?: CoverTarget): Promise<void> {
    if (creating) return;
    setCreating(true);
    await attempt(async () => {
      const { id } = await request();
      if (cover && coverTarget) {
        await saveCover(cover, coverTarget, id).catch((error) =>
          toastError(`${noun}已创建，但封面保存失败：${errorMessage(error)}`),
        );
      }
      toastSuccess(`${noun}已创建`);
      onCreated(id);
    });
    setCreating(false);
  }

  async function pickCover(): Promise<void> {
    await attempt(async () => {
      const path = await invoke("dialog:pick-image", { title: `选择${noun}封面图` });
      if (path) setCover(path);
    });
  }

  return {
    noun,
    name,
    setName,
    code: code.text,
    codeError: code.error,
    setCode: (text: string) => setCode({ text, isTyped: true }),
    remark,
    setRemark,
    cover,
    pickCover,
    clearCover: () => setCover(null),
    creating,
    validate,
    create,
  };
}

type CoverTarget = "store" | "category";

/** The copy is named after its owner's id, so it cannot be made before the owner exists. */
async function saveCover(srcPath: string, kind: CoverTarget, id: number): Promise<void> {
  const path = await invoke("fs:cover-copy", { srcPath, kind, id });
  if (kind === "store") await invoke("stores:update", { id, logoPath: path });
  else await invoke("categories:update", { id, samplePath: path });
}
