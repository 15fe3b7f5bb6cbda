/*
 * Checks the rules for order, pins, star and search on one small set of bots, whose activity is
 * set by the time of a single thread. Results are compared as joined ids, which makes the order
 * part of each check.
 */
import { expect, it } from 'vitest';
import { makeBot, makeMessage, makeThread } from '../../engineState/testEngine';
import {
  defaultPinnedBots,
  findBots,
  findStarredBot,
  resolvePinnedBots,
  sortByActivity,
} from './homeRules';

const bot = (id: string, updatedAt: number, values = {}) =>
  makeBot(id, { tasks: [makeThread(`${id}-1`, { updatedAt })], ...values });
const ids = (bots: ({ id: string } | undefined)[]) => bots.map((one) => one?.id).join(' ');

const main = bot('main', 1, { isDefault: true });
/**
 * `a` and `c` share the time 2, which tests the stable order. `main` is the oldest, so it can come
 * first among the pins only because it is the default.
 */
const bots = [bot('a', 2), main, bot('b', 5), bot('c', 2), bot('d', 9)];

it('sorts bots by activity, and keeps the order of the engine for equal ones', () => {
  expect(ids(sortByActivity(bots))).toBe('d b a c main');
});

it('pins the default bot and the two latest others until the user changes the pins', () => {
  expect(defaultPinnedBots(bots)).toEqual(['main', 'd', 'b']);
  expect(ids(resolvePinnedBots(bots, null))).toBe('main d b');
  // An empty list is a choice of the user and stays empty; only `null` brings the defaults.
  expect(resolvePinnedBots(bots, [])).toEqual([]);
  // `gone` matches no bot and takes up no place, because the limit of three applies after the
  // lookup. `d` is the fourth bot found and drops out.
  expect(ids(resolvePinnedBots(bots, ['gone', 'c', 'a', 'b', 'd']))).toBe('c a b');
});

it('stars the default bot, or the first pinned bot if there is no default bot', () => {
  const pinned = resolvePinnedBots(bots, ['c', 'main']);
  expect(findStarredBot(bots, pinned)).toBe(main);
  // The default bot exists but is not pinned here, so no other bot gets the star.
  expect(findStarredBot(bots, pinned.slice(0, 1))).toBeUndefined();
  expect(findStarredBot([...pinned.slice(0, 1)], pinned.slice(0, 1))?.id).toBe('c');
});

it.each([
  ['  ', 'cook письма'],
  ['РЕЦЕПТ', 'cook'],
  ['lemon pie', 'cook'],
  ['письм', 'письма'],
  ['cook рец', 'cook'],
  ['nobody', ''],
])('finds "%s" in names, descriptions and last messages', (query, found) => {
  const cook = makeBot('cook', {
    description: 'Рецепты',
    messages: [makeMessage('m', 1, { text: 'A **Lemon** pie' })],
  });
  expect(ids(findBots([cook, makeBot('письма')], query))).toBe(found);
});
