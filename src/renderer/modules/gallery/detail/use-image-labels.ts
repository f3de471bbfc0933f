import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import type { ImageDetail, ImageLabel, Label, LabelSuggestion } from "@shared/types";
import { useCallback } from "react";
import { useGalleryStore } from "../store/gallery-store";
import type { Write } from "./use-detail";

const MAX_SUGGESTIONS = 6;

/** What the labeller proposes, missing while the first answer is on its way, or why it can propose nothing. */
export function useSuggestions({ id, labels }: ImageDetail) {
  const suggest = useCallback(
    () => invoke("labels:ai-suggest", { imageId: id, limit: MAX_SUGGESTIONS }),
    [id],
  );
  const revision = labels.map(({ labelId, source }) => `${labelId} ${source}`).join();
  const { data, error } = useQuery(suggest, { revision });
  return { suggestions: data, failure: error };
}

/** A name that no label has yet makes a new one. */
export async function putLabels(ids: number[], names: string[], libraryLabels: Label[]): Promise<void> {
  const labelIds: number[] = [];
  for (const name of names) {
    const known = libraryLabels.find((label) => label.name === name);
    const { id } = known ?? (await invoke("labels:create", { name }));
    // What follows may be refused, and a second try must not create it again.
    if (!known) useGalleryStore.getState().bump();
    labelIds.push(id);
  }
  await invoke("labels:set-images", { ids, labelIds, source: "manual" });
}

export function labelActions(imageId: number, libraryLabels: Label[], write: Write) {
  const ids = [imageId];
  return {
    attach: (name: string) => write(() => putLabels(ids, [name], libraryLabels)),
    accept: ({ labelId, confidence }: LabelSuggestion) =>
      write(() => invoke("labels:set-images", { ids, labelIds: [labelId], source: "ai", confidence })),
    /** The labeller is told of its own mistakes, so that it does not repeat them. */
    remove: ({ labelId, source }: ImageLabel) =>
      write(() =>
        invoke("labels:remove-images", {
          ids,
          labelIds: [labelId],
          feedback: source === "ai" ? "negative" : undefined,
        }),
      ),
  };
}
