import { useCallback, useEffect, useState } from "react";
import { newestOnly } from "./newest";

interface QueryOptions {
  revision?: unknown;
  /** While false nothing is asked unbidden; when it turns true, the question is asked anew. */
  enabled?: boolean;
  onError?: (error: unknown) => void;
}

/**
 * What `request` answered last, asked at first and whenever the function or `revision` changes. A slow answer
 * never replaces a newer one. A failure leaves the last answer in place and goes to `onError`.
 */
export function useQuery<Data>(
  request: () => Promise<Data>,
  { revision, enabled = true, onError }: QueryOptions = {},
) {
  const [state, setState] = useState<{ data?: Data; failed: boolean }>({ failed: false });
  const [begin] = useState(newestOnly);

  /** Answers undefined after a failure. */
  const reload = useCallback(async (): Promise<Data | undefined> => {
    const isNewest = begin();
    try {
      const data = await request();
      if (isNewest()) setState({ data, failed: false });
      return data;
    } catch (error) {
      if (!isNewest()) return;
      setState(({ data }) => ({ data, failed: true }));
      onError?.(error);
    }
  }, [request, onError, begin]);

  useEffect(() => {
    if (enabled) void reload();
  }, [reload, revision, enabled]);

  return { ...state, reload };
}
