/**
 * Runs a task at an interval, also after a run has failed. The same error is logged only once in
 * a row.
 */
export function repeat(everyMs: number, task: () => unknown): NodeJS.Timeout {
  let lastError = '';
  const runOnce = async () => {
    try {
      await task();
      lastError = '';
    } catch (error) {
      if (String(error) !== lastError) console.error(error);
      lastError = String(error);
    }
  };
  return setInterval(runOnce, everyMs).unref();
}
