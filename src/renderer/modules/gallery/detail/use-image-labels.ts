import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import type { ImageDetail, ImageLabel, LabelSuggestion, LabelWithCount } from "@shared/types";
import { useCallback } from "react";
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

export function labelActions(imageId: number, libraryLabels: LabelWithCount[], write: Write) {
  const ids = [imageId];
  return {
    /** A name that no label has yet makes a new one. */
    attach: (name: string) =>
      write(async () => {
        const { id } =
          libraryLabels.find((label) => label.name === name) ?? (await invoke("labels:create", { name }));
        await invoke("labels:set-images", { ids, labelIds: [id], source: "manual" });
      }),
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
