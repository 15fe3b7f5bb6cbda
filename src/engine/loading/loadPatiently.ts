const longestPause = 10_000;

/** The engine serves the parts of the page too: while it is away, one that is missing comes later. */
export async function loadPatiently<Result>(load: () => Promise<Result>): Promise<Result> {
  for (let pause = 500; ; pause = Math.min(pause * 2, longestPause)) {
    try {
      return await load();
    } catch {
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
}
