/*
 * Checks that a live view gets a screenshot when no frame arrives and the browser refuses both
 * calls once.
 */
import { expect, test } from 'vitest';
import { Screencast } from './screencast';
import type { Tab } from './tab';

test('sends a picture although the browser refuses the first attempt', async () => {
  const refused = new Set(['Page.startScreencast', 'Page.captureScreenshot']);
  const send = async (call: string) => {
    // `delete` returns true only the first time, so the next attempt gets through.
    if (refused.delete(call)) throw new Error('Not attached to an active page');
    return { data: 'picture' };
  };
  const tab = { session: { on() {}, send }, refreshTitle: async () => {} } as unknown as Tab;
  const shown = await new Promise((resolve) => new Screencast(resolve).setTab(tab));
  expect(shown).toEqual({ data: 'picture', metadata: {} });
});
