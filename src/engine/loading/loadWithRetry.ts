const MAX_DELAY = 10_000;

/**
 * Retries until the module is loaded. The engine also serves the scripts of the page, so they are
 * missing while it is unreachable.
 */
export async function loadWithRetry<Result>(load: () => Promise<Result>): Promise<Result> {
  for (let delay = 500; ; delay = Math.min(delay * 2, MAX_DELAY)) {
    try {
      return await load();
    } catch {
      await new Promise((resolve) => setTimeout(resolve, delay));
    }
  }
}
