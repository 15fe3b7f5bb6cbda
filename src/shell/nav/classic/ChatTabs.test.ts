// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { makeBot, makeThread } from '../../engineState/testEngine';
import { listTabs } from './ChatTabs';

it('names the tabs of open threads, and leaves out those of deleted bots', () => {
  const bot = makeBot('a', { busy: true, tasks: [makeThread('t', { title: 'Trip' })] });
  // The bot has no thread "gone", so its tab gets the general title, while the tab of bot x is
  // dropped. The main tab is busy through the bot's own flag.
  const threads = ['a-main', 't', 'gone'].map((threadId) => ({ botId: 'a', threadId }));
  const tabs = listTabs([bot], [{ botId: 'x', threadId: 'x-main' }, ...threads]);
  expect(tabs.map(({ title, isBusy }) => [title, isBusy])).toEqual([
    ['Main ★', true],
    ['Trip', false],
    ['Thread', false],
  ]);
});
