// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import { connectedEngine } from '../../shell/engineState/testEngine';
import { getThreadLabel } from './BotPill';

// The main label is reached in three ways: without a thread, with the id of the main thread, and
// with an empty title.
it('shows the title of the open thread, or "Main chat"', async () => {
  const { bots } = await connectedEngine();
  const bot = bots[0] ?? null;
  const line = (threadId: string, title: string, shared = false) =>
    getThreadLabel(bot && { ...bot, shared: shared ? normalizeLease({}) : null }, {
      threadId,
      title,
    });
  expect(getThreadLabel(bot, null)).toBe('Main chat');
  expect(line('a-main', 'Main')).toBe('Main chat');
  expect(line('a-2', 'Taxes')).toBe('Taxes');
  // `displayThreadTitle` replaces this stored title with another text.
  expect(line('a-2', '⚠️ Incidents')).toBe('Problems to look at');
  expect(line('a-2', '')).toBe('Main chat');
  // For a shared bot, null takes the place of the main label.
  expect(line('a-main', 'Main', true)).toBeNull();
});
