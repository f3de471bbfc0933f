/**
 * Whatever the kit opens is closed again, last first: after the test, or when the script ends that
 * `scripts/run.mjs` or the bench started.
 */

type Cleanup = () => unknown;

const pending: Cleanup[] = [];

export function afterTest(cleanup: Cleanup): void {
  pending.push(cleanup);
}

export async function cleanUp(): Promise<void> {
  const errors: unknown[] = [];
  for (let cleanup = pending.pop(); cleanup; cleanup = pending.pop()) {
    try {
      await cleanup();
    } catch (error) {
      errors.push(error);
    }
  }
  if (errors.length > 0) throw errors[0];
}
