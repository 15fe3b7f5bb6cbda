// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest';
import { displayThreadTitle, mainBotId } from '../../../bots/mainBot';
import { sharedBotsKey } from '../../../engine/sharedBots';
import { botTimeLabel, shortTimeLabel } from '../../../i18n/formatTime';
import { applyLanguage } from '../../../i18n/translate';
import { makeBot } from '../../engineState/testEngine';

// mainBotId takes the shared bots from localStorage, so an entry left by one test would change the
// result of another.
beforeEach(() => localStorage.clear());
// The language outlasts a test, and the expected labels and titles below are English by default.
afterEach(() => applyLanguage('en'));

it('labels times by the local day in English and Russian', () => {
  // Five minutes past midnight on 1 March, local time. One minute earlier is still the same day,
  // but six minutes earlier is 23:59 on 28 February and already counts as yesterday.
  const now = new Date(2026, 2, 1, 0, 5).getTime();
  const before = (minutes: number) => now - minutes * 60_000;
  const labels = (label: typeof botTimeLabel) => [
    label(before(1), now),
    label(before(6), now),
    label(before(60 * 24 * 2), now),
    label(0, now),
  ];
  // Matches any white space before AM, since Intl may put a narrow no-break space there.
  const atNight = expect.stringMatching(/^12:04\sAM$/);
  expect(labels(shortTimeLabel)).toEqual([atNight, 'Feb 28', 'Feb 27', '']);
  expect(labels(botTimeLabel)).toEqual([atNight, 'Yesterday', 'Feb 27', '']);
  applyLanguage('ru');
  expect(labels(botTimeLabel)).toEqual(['00:04', 'Вчера', '27 февр.', '']);
});

it('finds the main bot among visible bots that are not shared by others', () => {
  const first = makeBot('first', { isDefault: true });
  const chief = makeBot('chief', { chiefOfStaff: true });
  expect(mainBotId([first, chief])).toBe('chief');
  expect(mainBotId([first, { ...chief, hidden: true }])).toBe('first');
  // Marks 'chief' as shared by its id. It then loses to the default bot, and alone it yields null.
  localStorage.setItem(sharedBotsKey, '{"chief":{}}');
  expect(mainBotId([first, chief])).toBe('first');
  expect(mainBotId([chief])).toBeNull();
});

// Emoji, letter case and extra spaces do not matter, but the words do: the singular forms keep
// their title unchanged.
it.each([
  ['⚠️ Team  incidents', true],
  [' INCIDENTS ', true],
  ['Проблемы и ошибки', true],
  ['🚨инциденты команды', true],
  ['incident report', false],
  ['инцидент', false],
])('replaces the thread title "%s" only if it means team incidents', (title, isIncident) => {
  expect(displayThreadTitle(title)).toBe(isIncident ? 'Problems to look at' : title);
});
