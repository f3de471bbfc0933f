import { toastFailure } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import { useEffect, useState } from "react";

interface Answer<T> {
  /** Missing until the first answer, so that a list on its way is not taken for an empty one. */
  data?: T;
  /** Why the last try failed, which a toast has said. The data of the try before it stay. */
  error?: string;
}

/**
 * Sends `request`, and again whenever `reloadKey` changes. What another request answered is never given: a
 * click on one store's category under another store would lead nowhere.
 */
export function useAnswer<T>(request: (() => Promise<T>) | undefined, reloadKey?: unknown): Answer<T> {
  const [answer, setAnswer] = useState<Answer<T> & { request: unknown }>();

  useEffect(() => {
    let isNewest = true;
    request?.().then(
      (data) => isNewest && setAnswer({ request, data }),
      (error) => {
        if (!isNewest) return;
        toastFailure(error);
        setAnswer((held) => ({
          ...(held?.request === request && held),
          request,
          error: errorMessage(error),
        }));
      },
    );
    return () => {
      isNewest = false;
    };
  }, [request, reloadKey]);

  return answer && answer.request === request ? answer : {};
}
