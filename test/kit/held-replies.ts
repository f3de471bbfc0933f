import { act } from "@testing-library/react";

/** A handler for the fake bridge whose requests wait until the test answers them, in any order. */
export function holdReplies() {
  const waiting: ((reply: unknown) => void)[] = [];
  return {
    handler: () =>
      new Promise((resolve, reject) => {
        waiting.push((reply) => (reply instanceof Error ? reject(reply) : resolve(reply)));
      }),
    /** Answers the request of that number, counted from 0, and lets the page react. An error fails it. */
    answer: (request: number, reply: unknown) => act(async () => waiting[request]!(reply)),
  };
}
