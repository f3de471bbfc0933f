import { useCallback, useEffect, useRef, useState } from "react";

/**
 * What `request` answered last, asked at first and whenever the function or `revision` changes. A slow answer
 * never replaces a newer one. A failure leaves the last answer in place and goes to `onError`.
 */
export function useQuery<Data>(
  request: () => Promise<Data>,
  { revision, onError }: { revision?: unknown; onError?: (error: unknown) => void } = {},
) {
  const [state, setState] = useState<{ data?: Data; failed: boolean }>({ failed: false });
  const lastRequest = useRef(0);

  /** Answers undefined after a failure. */
  const reload = useCallback(async (): Promise<Data | undefined> => {
    const number = ++lastRequest.current;
    try {
      const data = await request();
      if (number === lastRequest.current) setState({ data, failed: false });
      return data;
    } catch (error) {
      if (number !== lastRequest.current) return;
      setState(({ data }) => ({ data, failed: true }));
      onError?.(error);
    }
  }, [request, onError]);

  useEffect(() => void reload(), [reload, revision]);

  return { ...state, reload };
}
