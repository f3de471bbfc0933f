/** Sends what this process asks of any host in `domain` to a server of the test. Returns the way back. */
export function redirectFetch(domain: string, origin: string): () => void {
  const realFetch = fetch;
  globalThis.fetch = (input, init) => {
    const url = input instanceof Request ? null : new URL(input);
    return realFetch(url?.host.endsWith(domain) ? `${origin}${url.pathname}` : input, init);
  };
  return () => {
    globalThis.fetch = realFetch;
  };
}
