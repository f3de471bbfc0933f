// The clip templates of a session's store and category.

import { remoteUploadAll } from "@renderer/lib/intake/remote-upload";
import { invoke } from "@renderer/lib/requests/invoke";
import { isPartnerMachine, refreshPartnerCopy } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { ClipTemplate, ConvertSession, ConvertTemplatePickResult } from "@shared/types";
import { useEffect, useState } from "react";

export type Templates = ReturnType<typeof useConvertTemplates>;

/** For one session, during which the category cannot change: no other category's answer can arrive here. */
export function useConvertTemplates({ storeId, categoryId }: ConvertSession) {
  const [scope] = useState(storeId !== null && categoryId !== null ? { storeId, categoryId } : null);
  const [list, setList] = useState<ClipTemplate[]>([]);
  const [loading, setLoading] = useState(scope !== null);
  const [uploading, setUploading] = useState(false);

  useEffect(() => {
    if (!scope) return;
    invoke("convert:template-list", scope)
      .then(setList, (error) => toastError(errorMessage(error) || "读取异形裁切模板失败"))
      .finally(() => setLoading(false));
  }, [scope]);

  /** Null when the user chose no file, or after a failure. */
  async function upload(): Promise<ClipTemplate | null> {
    try {
      const picked = scope && (await invoke("convert:template-pick"));
      if (!picked) return null;
      setUploading(true);
      const template = await invoke("convert:template-upload", { ...scope, ...(await locate(picked)) });
      refreshPartnerCopy();
      setList((current) => [template, ...current]);
      toastSuccess(`已添加异形裁切模板「${template.name}」`);
      return template;
    } catch (error) {
      toastError(errorMessage(error) || "异形裁切模板上传失败");
      return null;
    } finally {
      setUploading(false);
    }
  }

  async function remove(id: number): Promise<boolean> {
    try {
      await invoke("convert:template-delete", { id });
    } catch (error) {
      toastError(errorMessage(error) || "删除异形裁切模板失败");
      return false;
    }
    refreshPartnerCopy();
    setList((current) => current.filter((template) => template.id !== id));
    return true;
  }

  return { list, canUse: scope !== null, loading, uploading, upload, remove };
}

/** Where the machine with the library finds the file. */
async function locate({ path, name, sizeBytes }: ConvertTemplatePickResult) {
  if (!isPartnerMachine()) return { sourcePath: path };
  // Into a new folder each time: a template that was redrawn may keep its name and size, and not be sent.
  const file = { path, filename: name, sizeBytes };
  const sent = await remoteUploadAll([file], { current: null }, undefined, { kind: "clip-template" });
  if (sent.failed.length > 0) throw new Error(`模板上传主机失败：${name}`);
  return { stageDir: sent.stageDir, filename: sent.renames[0]?.to ?? name };
}
