/*
 * Checks how arrangeBots splits a fixed list of six bots by the pins and by the visibility of the
 * main bot. Each case compares both halves as strings of ids, so the order counts too.
 */
import { expect, it } from 'vitest';
import { makeBot } from '../../engineState/testEngine';
import { arrangeBots } from './arrangeBots';

const ids = (bots: { id: string }[]) => bots.map(({ id }) => id).join(' ');

// In the case of six pins the first four stay pinned, and 'a' and 'main' return to the rest in the
// order of the bot list.
it.each([
  ['without pins', [], true, '', 'main a b c d e'],
  ['pins in their order, without a missing bot', ['d', 'gone', 'a'], true, 'd a', 'main b c e'],
  ['at most four pins', ['e', 'd', 'c', 'b', 'a', 'main'], true, 'e d c b', 'main a'],
  ['without the main bot if it is hidden', ['main', 'a'], false, 'a', 'b c d e'],
])('arranges pinned and other bots: %s', (_case, pins, showMainBot, pinned, rest) => {
  const main = makeBot('main', { isDefault: true });
  const bots = [main, ...['a', 'b', 'c', 'd', 'e'].map((id) => makeBot(id))];
  const arranged = arrangeBots(bots, pins, showMainBot);
  expect([ids(arranged.pinned), ids(arranged.rest)]).toEqual([pinned, rest]);
});
