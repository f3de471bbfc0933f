/**
 * Runs a command-line tool. Whatever it throws becomes one line on the error output, and exit code 1.
 * @param {() => unknown} main
 */
export async function runTool(main) {
  try {
    await main();
  } catch (error) {
    console.error(`❌ ${messageOf(error)}`);
    process.exitCode = 1;
  }
}

/** @param {unknown} error */
export function messageOf(error) {
  return error instanceof Error ? error.message : String(error);
}
