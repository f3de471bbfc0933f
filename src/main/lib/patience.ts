const PATIENCE_MS = 3000;

/**
 * Waits for the work, but not for long: a network drive may take minutes to say that it has gone, and nobody should
 * sit before the window for that time. The work goes on meanwhile.
 */
export function patiently<Result>(work: Promise<Result>): Promise<Result | undefined> {
  const timeIsUp = new Promise<undefined>((resolve) => {
    setTimeout(resolve, PATIENCE_MS, undefined).unref();
  });
  return Promise.race([work, timeIsUp]);
}
