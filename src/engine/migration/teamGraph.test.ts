/*
 * Checks that `botsForAgents` gives agents of the same name different bots, skips agents without a
 * match, and follows a bot's agent id even if its name differs.
 */
import { expect, test } from 'vitest';
import { botsForAgents } from './teamGraph';

test('matches agents with bots without using a bot twice', () => {
  const agents = ['A', 'B', 'B'].map((name, at) => ({ source_agent_id: `${at}`, name }));
  const bots = [
    { id: 'x', name: 'B' },
    { id: 'y', name: 'B' },
  ];
  expect([...botsForAgents(agents, bots)].map(([id, bot]) => [id, bot.id])).toEqual([
    ['1', 'x'],
    ['2', 'y'],
  ]);
  const renamed = [{ id: 'x', name: 'Z', source_agent_id: '1' }];
  expect([...botsForAgents(agents, renamed).keys()]).toEqual(['1']);
});
