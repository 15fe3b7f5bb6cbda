// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest';
import { displayThreadTitle, mainBotId } from '../../../bots/mainBot';
import type { Routine, RoutineRun } from '../../../engine/records/types';
import { sharedBotsKey } from '../../../engine/sharedBots';
import { botTimeLabel, shortTimeLabel } from '../../../i18n/formatTime';
import { applyLanguage } from '../../../i18n/translate';
import { makeBot } from '../../engineState/testEngine';
import { arrangeBots } from './arrangeBots';
import { routinesStatusRollup } from './routinesStatusRollup';

beforeEach(() => localStorage.clear());
afterEach(() => applyLanguage('en'));

it('labels times by the local day in English and Russian', () => {
  const now = new Date(2026, 2, 1, 0, 5).getTime();
  const before = (minutes: number) => now - minutes * 60_000;
  const labels = (label: typeof botTimeLabel) => [
    label(before(1), now),
    label(before(6), now),
    label(before(60 * 24 * 2), now),
    label(0, now),
  ];
  const atNight = expect.stringMatching(/^12:04\sAM$/);
  expect(labels(shortTimeLabel)).toEqual([atNight, 'Feb 28', 'Feb 27', '']);
  expect(labels(botTimeLabel)).toEqual([atNight, 'Yesterday', 'Feb 27', '']);
  applyLanguage('ru');
  expect(labels(botTimeLabel)).toEqual(['00:04', 'Вчера', '27 февр.', '']);
});

const ids = (bots: { id: string }[]) => bots.map(({ id }) => id).join(' ');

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

const run = (routineId: string, status: string, at: number, values: Partial<RoutineRun> = {}) => ({
  id: `${routineId}${at}`,
  routineId,
  routineName: '',
  status,
  scheduledFor: at,
  ...values,
});

it.each([
  ['none without automations', [], [run('a', 'failed', 1)], 'none'],
  ['idle before the first run', ['a'], [], 'idle'],
  [
    'an error if one has failed while another is running',
    ['a', 'b'],
    [run('a', 'running', 2), run('b', 'missed', 1)],
    'error',
  ],
  [
    'idle if the latest run succeeded after a failure',
    ['a'],
    [run('a', 'success', 5), run('a', 'failed', 1)],
    'idle',
  ],
  [
    'an error if the run that ended last has failed',
    ['a'],
    [run('a', 'failed', 1, { finishedAt: 9 }), run('a', 'queued', 5)],
    'error',
  ],
  ['active if a run is waiting', ['a', 'b'], [run('b', 'waiting', 1)], 'active'],
])('summarizes the status of the automations: %s', (_case, routines, runs, status) => {
  const list = routines.map((id) => ({ id })) as Routine[];
  expect(routinesStatusRollup(list, runs)).toBe(status);
});

it('finds the main bot among visible bots that are not shared by others', () => {
  const first = makeBot('first', { isDefault: true });
  const chief = makeBot('chief', { chiefOfStaff: true });
  expect(mainBotId([first, chief])).toBe('chief');
  expect(mainBotId([first, { ...chief, hidden: true }])).toBe('first');
  localStorage.setItem(sharedBotsKey, '{"chief":{}}');
  expect(mainBotId([first, chief])).toBe('first');
  expect(mainBotId([chief])).toBeNull();
});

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
