import { useState } from "react";

/** `start` runs the action unless it is still running, so that a double click sends one request. */
export function usePending(action: () => Promise<unknown>) {
  const [isPending, setIsPending] = useState(false);

  async function start(): Promise<void> {
    if (isPending) return;
    setIsPending(true);
    try {
      await action();
    } finally {
      setIsPending(false);
    }
  }

  return { isPending, start };
}
