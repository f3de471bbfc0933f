import { useLatest } from "@renderer/lib/hooks/use-latest";
import { errorMessage } from "@shared/errors";
import { useCallback, useEffect, useState } from "react";
import { newestOnly } from "./newest";

interface QueryOptions {
  revision?: unknown;
  /** While false nothing is asked unbidden; when it turns true, the question is asked anew. */
  enabled?: boolean;
  /** Goes on showing what another `request` answered until the new one has answered. */
  keepsLast?: boolean;
  onError?: (error: unknown) => void;
}

interface State<Data> {
  answer?: { request: unknown; data: Data };
  failure?: { request: unknown; message: string };
}

/**
 * What `request` answered last, asked at first and whenever the function or `revision` changes. A slow answer
 * never replaces a newer one, and another request's is not given: a click on one store's category under another
 * store would lead nowhere. A failure leaves the last answer in place and goes to `onError`.
 */
export function useQuery<Data>(
  request: (() => Promise<Data>) | undefined,
  { revision, enabled = true, keepsLast = false, onError }: QueryOptions = {},
) {
  const [{ answer, failure }, setState] = useState<State<Data>>({});
  const [begin] = useState(newestOnly);
  const latest = useLatest({ request, onError });

  /** Asks what is wanted by now, be it another request than at the caller's redraw. Undefined after a failure. */
  const reload = useCallback(async (): Promise<Data | undefined> => {
    const { request } = latest.current;
    if (!request) return;
    const isNewest = begin();
    try {
      const data = await request();
      if (isNewest()) setState({ answer: { request, data } });
      return data;
    } catch (error) {
      if (!isNewest()) return;
      setState(({ answer }) => ({ answer, failure: { request, message: errorMessage(error) } }));
      latest.current.onError?.(error);
    }
  }, [begin, latest]);

  useEffect(() => {
    if (enabled) void reload();
    return () => void begin();
  }, [request, revision, enabled, reload, begin]);

  return {
    data: keepsLast || answer?.request === request ? answer?.data : undefined,
    error: failure?.request === request ? failure?.message : undefined,
    failed: failure !== undefined && failure.request === request,
    reload,
  };
}
