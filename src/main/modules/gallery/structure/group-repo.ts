import { dbService } from "@main/services/db";
import { AppError } from "@shared/errors";
import type { IpcArgs } from "@shared/ipc";
import { groupCodeError } from "@shared/structure-names";
import type { Group, GroupWithCount } from "@shared/types";
import { PLACED_IMAGES } from "../placed-images";
import {
  assertCodeUnchanged,
  assertFaultless,
  assertNameFitsFolder,
  givenOr,
  mustExist,
  normCode,
  normText,
  withUniqueError,
} from "../rules";
import { getCategory } from "./category-repo";
import { resumeCountOf } from "./code-count-repo";

interface GroupRow {
  id: number;
  store_id: number;
  category_id: number;
  name: string;
  code: string | null;
  remark: string | null;
  created_at: string;
  image_count?: number | null;
}

export async function listGroups(storeId: number, categoryId: number): Promise<GroupWithCount[]> {
  const rows = await dbService.connection.readAside<GroupRow>(
    `SELECT g.*, placed.image_count FROM groups g
    LEFT JOIN (
      SELECT p.group_id, count(*) AS image_count FROM ${PLACED_IMAGES}
      WHERE p.store_id = @storeId AND p.category_id = @categoryId GROUP BY p.group_id
    ) placed ON placed.group_id = g.id
    WHERE g.store_id = @storeId AND g.category_id = @categoryId ORDER BY g.name`,
    { storeId, categoryId },
  );
  return rows.map(mapGroup);
}

export function getGroup(id: number): Group | null {
  const row = dbService.connection.prepare<[number], GroupRow>("SELECT * FROM groups WHERE id = ?").get(id);
  return row ? mapGroup(row) : null;
}

export function createGroup(input: IpcArgs<"groups:create">[0]): Group {
  assertNameFitsFolder(input.name);
  const code = normCode(input.code);
  if (code) assertFaultless(groupCodeError(code));
  // The id of a deleted category may have gone to one of another store.
  if (getCategory(input.categoryId)?.storeId !== input.storeId)
    throw new AppError("E_DB_NOT_FOUND", "品类不存在");
  return dbService.transaction(() => {
    const { lastInsertRowid } = withUniqueName(() =>
      dbService.connection
        .prepare("INSERT INTO groups (store_id, category_id, name, code, remark) VALUES (?, ?, ?, ?, ?)")
        .run(input.storeId, input.categoryId, input.name, code, normText(input.remark)),
    );
    const id = Number(lastInsertRowid);
    resumeCountOf(id);
    return requireGroup(id);
  });
}

/** A new name is for images yet to come: archived files stay in the folder where they are. */
export function updateGroup({ id, name, code, remark }: IpcArgs<"groups:update">[0]): Group {
  const stored = requireGroup(id);
  assertCodeUnchanged("分组", code, stored.code);
  if (name && name !== stored.name) assertNameFitsFolder(name);
  withUniqueName(() =>
    dbService.connection
      .prepare("UPDATE groups SET name = ?, remark = ? WHERE id = ?")
      .run(name ?? stored.name, normText(givenOr(remark, stored.remark)), id),
  );
  return requireGroup(id);
}

function requireGroup(id: number): Group {
  return mustExist(getGroup(id), "分组");
}

function withUniqueName<T>(write: () => T): T {
  return withUniqueError("该店铺×品类下分组", "名称", write);
}

function mapGroup(row: GroupRow): GroupWithCount {
  return {
    id: row.id,
    storeId: row.store_id,
    categoryId: row.category_id,
    name: row.name,
    code: row.code,
    remark: row.remark,
    createdAt: row.created_at,
    imageCount: row.image_count ?? 0,
  };
}
