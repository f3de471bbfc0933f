import { holdReplies } from "@kit/held-replies";
import { renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { useQuery } from "./use-query";

function ask(keepsLast = false) {
  const replies = holdReplies();
  const onError = vi.fn();
  const questions = { cats: () => replies.handler(), dogs: () => replies.handler() };
  const hook = renderHook(
    ({ about }: { about: keyof typeof questions }) => useQuery(questions[about], { keepsLast, onError }),
    { initialProps: { about: "cats" } },
  );
  return { ...hook, replies, onError, shown: () => [hook.result.current.data, hook.result.current.error] };
}

it.each([
  [false, undefined],
  [true, "cats"],
])("gives the last answer to another question: %s", async (keepsLast, meanwhile) => {
  const { rerender, replies, shown } = ask(keepsLast);
  await replies.answer(0, "cats");

  rerender({ about: "dogs" });
  expect(shown()).toEqual([meanwhile, undefined]);
  await replies.answer(1, new Error("away"));
  expect(shown()).toEqual([meanwhile, "away"]);
});

it("never shows a slow answer over a newer one, and is silent once it is gone", async () => {
  const { rerender, unmount, result, replies, onError, shown } = ask();
  const { reload } = result.current;
  rerender({ about: "dogs" });

  // An action that began before the change asks for what is shown by now.
  void reload();
  await replies.answer(2, "new dogs");
  await replies.answer(1, "old dogs");
  await replies.answer(0, new Error("late"));
  expect(shown()).toEqual(["new dogs", undefined]);

  void reload();
  unmount();
  await replies.answer(3, new Error("later"));
  expect(onError).not.toHaveBeenCalled();
});
