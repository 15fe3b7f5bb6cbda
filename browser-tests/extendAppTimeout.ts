import type { Page } from '@playwright/test';

/**
 * The client shows a live app as a static copy if the app does not respond within 1.5 seconds. A
 * busy machine may need longer, so the tests wait for up to a minute.
 */
export const extendAppTimeout = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const { setTimeout } = window;
    const setLongerTimeout = (run: TimerHandler, ms?: number, ...rest: unknown[]) =>
      setTimeout(run, ms === 1500 ? 60_000 : ms, ...rest);
    Object.assign(window, { setTimeout: setLongerTimeout });
  });
