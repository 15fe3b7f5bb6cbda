import type { Page } from '@playwright/test';

/** An app that has not answered after 1.5 seconds is shown as a still copy. A busy machine may need
 * longer for that, and must not decide a journey. */
export const allowSlowApps = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const { setTimeout } = window;
    const patient = (run: TimerHandler, ms?: number, ...rest: unknown[]) =>
      setTimeout(run, ms === 1500 ? 60_000 : ms, ...rest);
    Object.assign(window, { setTimeout: patient });
  });
