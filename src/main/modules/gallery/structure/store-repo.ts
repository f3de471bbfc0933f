import { dbService } from "@main/services/db";
import type { IpcArgs } from "@shared/ipc";
import { structureCodeError } from "@shared/structure-names";
import type { Store, StoreWithCount } from "@shared/types";
import { PLACED_IMAGES } from "../placed-images";
import {
  assertCodeUnchanged,
  assertFaultless,
  givenOr,
  mustExist,
  nextCodeCandidate,
  normCode,
  normText,
  withUniqueError,
} from "../rules";

interface StoreRow {
  id: number;
  name: string;
  code: string;
  logo_path: string | null;
  remark: string | null;
  created_at: string;
  image_count?: number | null;
}

export async function listStores(): Promise<StoreWithCount[]> {
  const rows = await dbService.connection.readAside<StoreRow>(
    `SELECT s.*, placed.image_count FROM stores s
    LEFT JOIN (
      SELECT p.store_id, count(*) AS image_count FROM ${PLACED_IMAGES} GROUP BY p.store_id
    ) placed ON placed.store_id = s.id
    ORDER BY s.code`,
    {},
  );
  return rows.map(mapStore);
}

export function getStore(id: number): Store | null {
  const row = dbService.connection.prepare<[number], StoreRow>("SELECT * FROM stores WHERE id = ?").get(id);
  return row ? mapStore(row) : null;
}

export function createStore(input: IpcArgs<"stores:create">[0]): Store {
  const code = normCode(input.code) ?? nextCodeCandidate(listStoreCodes());
  assertFaultless(structureCodeError(code));
  const { lastInsertRowid } = withUniqueError("店铺", "代号", () =>
    dbService.connection
      .prepare("INSERT INTO stores (name, code, logo_path, remark) VALUES (?, ?, ?, ?)")
      .run(input.name, code, input.logoPath, normText(input.remark)),
  );
  return requireStore(Number(lastInsertRowid));
}

export function updateStore({ id, name, code, logoPath, remark }: IpcArgs<"stores:update">[0]): Store {
  const stored = requireStore(id);
  assertCodeUnchanged("店铺", code, stored.code);
  dbService.connection
    .prepare("UPDATE stores SET name = ?, logo_path = ?, remark = ? WHERE id = ?")
    .run(
      name ?? stored.name,
      givenOr(logoPath, stored.logoPath),
      normText(givenOr(remark, stored.remark)),
      id,
    );
  return requireStore(id);
}

function requireStore(id: number): Store {
  return mustExist(getStore(id), "店铺");
}

function listStoreCodes(): string[] {
  return dbService.connection.prepare<[], string>("SELECT code FROM stores").pluck().all();
}

function mapStore(row: StoreRow): StoreWithCount {
  return {
    id: row.id,
    name: row.name,
    code: row.code,
    logoPath: row.logo_path,
    remark: row.remark,
    createdAt: row.created_at,
    imageCount: row.image_count ?? 0,
  };
}
