// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { shortDateLabel } from '../../../i18n/formatTime';
import { makeBot, makeMessage, makeThread } from '../../engineState/testEngine';
import { botListSubtitle } from './botListSubtitle';
import { readPinnedBots } from './classicPins';
import { lastMessageAt, listDrawerThreads } from './drawerThreads';
import { listTabs } from './listTabs';
import { matchesBotFilter } from './matchesBotFilter';

// The pins are read from localStorage, so a value left by one row would change the next.
beforeEach(() => localStorage.clear());

// The filter works in both directions between scripts: "yul" finds "Юля" and "юля" finds "Yulya".
// "o-o" and "O.O." both become "o o". A filter of punctuation alone becomes empty, and an empty
// text is part of every name. Several words must follow one another in the name or role, so "mira
// otto" fails.
it.each([
  ['yul', 'Юля', '', true],
  ['ЮЛ', 'Юля', '', true],
  ['юля', 'Yulya', '', true],
  ['sergei', 'Сергей', '', true],
  ['sergey', 'Сергей', '', true],
  ['счёт', 'Бухгалтерия', 'счета за квартиру', true],
  ['cafe', 'Café', '', true],
  ['o-o', 'Otto', 'O.O.', true],
  ['…!', 'Mira', '', true],
  ['mira otto', 'Mira', '', false],
  ['undefined', 'Mira', undefined, false],
])('the filter %s matches the bot %s (%s): %s', (filter, name, role, isFound) => {
  expect(matchesBotFilter(filter, name, role)).toBe(isFound);
});

/**
 * Every message gets the time 1, so only the position in the list tells which is the last.
 */
const createMessage = (text: string, kind = 'text') => makeMessage(text, 1, { text, kind });

// The rows go from activity to messages to the description. In the third one only a thread is
// busy, not the bot. In the fourth, the blank message and the one of kind "activity" are passed
// over, and the line breaks of "one\n\ntwo" shrink to one space.
it.each([
  [{ busy: true, activity: 'Reading the letters' }, 'Reading the letters'],
  [{ busy: true, activity: 'working' }, 'Working on a response…'],
  [{ tasks: [makeThread('t', { busy: true })] }, 'Working on a response…'],
  [
    {
      messages: [
        createMessage('one\n\ntwo'),
        createMessage(' '),
        createMessage('ran a tool', 'activity'),
      ],
    },
    'one two',
  ],
  [
    { messages: [createMessage('old'), createMessage('401 Unauthorized')] },
    'Model not connected · open AI settings',
  ],
  [
    { messages: [createMessage('You have hit your usage limit')] },
    "No reply: this model's quota ran out",
  ],
  [{ description: 'Plans trips' }, 'Plans trips'],
  [{}, 'Open main thread'],
])('the row of a bot with %j shows "%s"', (values, subtitle) => {
  expect(botListSubtitle(makeBot('a', values))).toBe(subtitle);
});

// In the last row the empty string and the number are dropped, then the second "a", and the limit
// of four cuts off "e". Broken JSON and a value that is not an array both give null, while a
// stored empty list stays empty.
it.each([
  [null, null],
  ['{"a":1}', null],
  ['[1', null],
  ['[]', []],
  ['["a","","b","a",3,"c","d","e"]', ['a', 'b', 'c', 'd']],
])('reads the stored pins %s', (stored, pins) => {
  if (stored) localStorage.setItem('tolva-2a-ui-pinned-bots', stored);
  expect(readPinnedBots()).toEqual(pins);
});

it('names the tabs of open threads, and leaves out those of deleted bots', () => {
  // The bot is busy but its thread "t" is not, so only the main tab may show as busy.
  const bot = makeBot('a', { busy: true, tasks: [makeThread('t', { title: 'Trip' })] });
  const threads = ['a-main', 't', 'gone'].map((threadId) => ({ botId: 'a', threadId }));
  const tabs = listTabs([bot], [{ botId: 'x', threadId: 'x-main' }, ...threads]);
  expect(tabs.map(({ title, isBusy }) => [title, isBusy])).toEqual([
    ['Main ★', true],
    ['Trip', false],
    ['Thread', false],
  ]);
});

it('shows the time for today, and the date for other days', () => {
  // Five past midnight on 9 May: one minute earlier is still today, ten minutes earlier is 23:55
  // on 8 May.
  const now = new Date(2026, 4, 9, 0, 5).getTime();
  expect(shortDateLabel(now - 60_000, now)).toMatch(/^12:04\sAM$/);
  expect(shortDateLabel(now - 600_000, now)).toBe('05/08');
});

it('lists the threads of a bot with the main thread first and without archived ones', () => {
  const tasks = [
    makeThread('a-main', { title: 'Main' }),
    makeThread('old', { archivedAt: 5 }),
    makeThread('run', { automation: true, createdAt: 3 }),
  ];
  const bot = makeBot('a', { tasks, messages: [makeMessage('m', 7), makeMessage('', 9)] });
  expect(lastMessageAt(bot)).toBe(7);
  expect(listDrawerThreads(bot)).toEqual([
    { threadId: 'a-main', title: 'Main chat', time: 7 },
    { threadId: 'run', title: 'run', time: 3 },
  ]);
});
