/**
 * For answers that replace one another. Called when a request is sent, the function that this returns answers
 * a test of whether that request is still the newest.
 */
export function newestOnly(): () => () => boolean {
  let newest = 0;
  return () => {
    const request = ++newest;
    return () => request === newest;
  };
}
