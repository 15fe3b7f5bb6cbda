// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { sharedBotsKey } from '../engine/sharedBots';
import { makeBot } from '../shell/engineState/testEngine';
import { displayThreadTitle, isIncidentThread, mainBotId } from './mainBot';

// The lent bots are read from localStorage, so an entry left by one test would change the main bot
// in the next.
beforeEach(() => localStorage.clear());

const main = makeBot('main', { isDefault: true });
const chief = makeBot('chief', { chiefOfStaff: true });

// Hidden bots are removed before the search for a chief of staff, which is why the default bot
// wins in the second case.
it.each([
  ['the chief of staff', [main, chief], 'chief'],
  [
    'the default bot if the chief of staff is archived',
    [main, { ...chief, hidden: true as const }],
    'main',
  ],
  ['none without a chief of staff or default bot', [makeBot('a')], null],
])('selects the main bot: %s', (_case, bots, id) => {
  expect(mainBotId(bots)).toBe(id);
});

// A lent chief of staff is skipped like a hidden one. Without a default bot to fall back on, the
// result is null.
it('does not select a bot that somebody else has lent', () => {
  localStorage.setItem(sharedBotsKey, '{"chief":{}}');
  expect(mainBotId([main, chief])).toBe('main');
  expect(mainBotId([chief])).toBeNull();
});

// The pattern has to match the whole title, so 'Incident report' fails. It accepts extra spaces,
// any letter case and at most one leading symbol, and in Russian only the plural.
it.each([
  ['⚠️ Team  incidents', true],
  ['  INCIDENTS ', true],
  ['problem to look at', true],
  ['❗Проблемы и ошибки', true],
  ['Инциденты команды', true],
  ['🚨инциденты команды', true],
  ['Incident report', false],
  ['инцидент', false],
  ['⚠️⚠️ incidents', false],
])('recognizes by its title whether a thread reports problems: %s', (title, isIncident) => {
  expect(isIncidentThread({ title })).toBe(isIncident);
  expect(displayThreadTitle(title)).toBe(isIncident ? 'Problems to look at' : title);
});
