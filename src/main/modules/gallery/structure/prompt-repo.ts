import { dbService } from "@main/services/db";
import { AppError } from "@shared/errors";
import type { IpcArgs } from "@shared/ipc";
import type { EntityPrompt, PromptEntityType } from "@shared/types";
import { mustExist, normText } from "../rules";
import { getCategory } from "./category-repo";
import { getGroup } from "./group-repo";
import { getStore } from "./store-repo";

const SELECT_PROMPTS = `
  SELECT id, entity_type AS entityType, entity_id AS entityId, title, content, sort_order AS sortOrder,
    created_at AS createdAt
  FROM entity_prompts`;

export function listEntityPrompts(entityType: PromptEntityType, entityId: number): EntityPrompt[] {
  return dbService.connection
    .prepare<[string, number], EntityPrompt>(
      `${SELECT_PROMPTS} WHERE entity_type = ? AND entity_id = ? ORDER BY sort_order, id`,
    )
    .all(entityType, entityId);
}

export function createEntityPrompt(input: IpcArgs<"entity-prompts:create">[0]): EntityPrompt {
  const { entityType, entityId } = input;
  mustExist(getHost(entityType, entityId), "店铺、品类或分组");
  const { lastInsertRowid } = dbService.connection
    .prepare(`
      INSERT INTO entity_prompts (entity_type, entity_id, title, content, sort_order)
      SELECT @entityType, @entityId, @title, @content, coalesce(max(sort_order), 0) + 1
      FROM entity_prompts WHERE entity_type = @entityType AND entity_id = @entityId`)
    .run({ entityType, entityId, ...checkTexts(input.title, input.content) });
  return requirePrompt(Number(lastInsertRowid));
}

export function updateEntityPrompt({
  id,
  title,
  content,
}: IpcArgs<"entity-prompts:update">[0]): EntityPrompt {
  const stored = requirePrompt(id);
  dbService.connection
    .prepare("UPDATE entity_prompts SET title = @title, content = @content WHERE id = @id")
    .run({ id, ...checkTexts(title ?? stored.title, content ?? stored.content) });
  return requirePrompt(id);
}

export function deleteEntityPrompt(id: number): void {
  dbService.connection.prepare("DELETE FROM entity_prompts WHERE id = ?").run(id);
}

function getHost(entityType: PromptEntityType, id: number) {
  switch (entityType) {
    case "store":
      return getStore(id);
    case "category":
      return getCategory(id);
    case "group":
      return getGroup(id);
  }
}

function checkTexts(givenTitle: string, givenContent: string): { title: string; content: string } {
  const title = normText(givenTitle);
  const content = normText(givenContent);
  if (!title) throw new AppError("E_PARAM", "提示词标题不能为空");
  if (!content) throw new AppError("E_PARAM", "提示词内容不能为空");
  return { title, content };
}

function requirePrompt(id: number): EntityPrompt {
  const prompt = dbService.connection
    .prepare<[number], EntityPrompt>(`${SELECT_PROMPTS} WHERE id = ?`)
    .get(id);
  return mustExist(prompt, "提示词");
}
