// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { MessageCard } from '../../engine/records/types';
import { defaultGreetingText } from '../../i18n/botText';
import { makeBot, makeMessage, makeThread } from '../../shell/engineState/testEngine';
import { localSearchResults } from './localResults';
import type { SearchFilter } from './searchEntries';
import { botFilesIndex, setBotFilesIndex } from './settingsIndex';

/**
 * Without `values` the card is open, because none of the marks that `isOpenCard` reads is set.
 */
const card = (title: string, values: Partial<MessageCard> = {}): MessageCard => ({
  title,
  subtitle: '',
  options: [],
  ...values,
});

/**
 * Each record stands for one rule. `idle` is neither main, pinned nor busy, and `gone` is pinned
 * but archived, so neither is ever listed, although both titles contain "Paris". `busy` matches
 * only through its activity. The cards of `open` and `answered` have the same title and differ
 * only in the answer.
 */
const anna = makeBot('anna', {
  name: 'Анна',
  description: 'Plans journeys',
  tasks: [
    makeThread('anna-main', { title: 'Main chat', updatedAt: 5 }),
    makeThread('pinned', { title: 'Paris journey', pinned: true, updatedAt: 9 }),
    makeThread('busy', { title: 'Tickets', busy: true, activity: 'Reads about Paris' }),
    makeThread('idle', { title: 'Paris, long ago' }),
    makeThread('gone', { title: 'Paris archive', pinned: true, archivedAt: 3 }),
  ],
  messages: [
    makeMessage('old', 1, { text: 'Paris is far' }),
    makeMessage('new', 2, { text: 'Paris is near' }),
    makeMessage('open', 1, { text: 'May I?', card: card('Book Paris') }),
    makeMessage('answered', 3, { text: 'Done', card: card('Book Paris', { answered: 'Yes' }) }),
  ],
});
/**
 * "Annals" contains "anna", so that query finds this bot by its description and the other one by
 * its name.
 */
const paris = makeBot('paris', { name: 'Paris guide', description: 'Annals of a town' });
const bots = [anna, paris];

/**
 * The selected bot is always `anna`, also when a scope is given, so only her files can be found.
 * The prefix `local:` is cut off to keep the expected lists short.
 */
function find(query: string, filter: SearchFilter = 'all', scopeId?: string): string[] {
  const scope = scopeId ? { id: scopeId, name: scopeId } : null;
  const selection = { botId: 'anna', threadId: 'anna-main' };
  return localSearchResults({ bots, selection }, query, filter, scope).map(({ id }) =>
    id.replace('local:', ''),
  );
}

// The expected order follows the ranks. For "paris" the open card has 160, the bot whose name
// starts with the query 130, the pinned thread 60 + 20 for its title, the busy thread 40, and the
// other messages 5 each, sorted by time. Without a query, both bots have 30 and keep their given
// order.
it.each<
  [name: string, query: string, filter: SearchFilter, scope: string | undefined, found: string[]]
>([
  [
    'without a query: open cards, active threads and all bots',
    '',
    'all',
    undefined,
    ['message:open', 'thread:anna-main', 'thread:pinned', 'thread:busy', 'bot:anna', 'bot:paris'],
  ],
  [
    'bots before threads before messages, newest first',
    'paris',
    'all',
    undefined,
    [
      'message:open',
      'bot:paris',
      'thread:pinned',
      'thread:busy',
      'message:answered',
      'message:new',
      'message:old',
    ],
  ],
  [
    'a match in the name before a match in the description',
    'anna',
    'bots',
    undefined,
    ['bot:anna', 'bot:paris'],
  ],
  [
    'inside a bot: all its active threads, whatever the query',
    'near',
    'all',
    'anna',
    ['thread:anna-main', 'thread:pinned', 'thread:busy', 'message:new'],
  ],
  ['only open cards with the filter "waiting"', 'paris', 'waiting', undefined, ['message:open']],
  [
    'only open cards with the filter "messages" and no query',
    '',
    'messages',
    undefined,
    ['message:open'],
  ],
  [
    'only active threads with the filter "live"',
    'paris',
    'live',
    undefined,
    ['thread:pinned', 'thread:busy'],
  ],
])('lists local search results: %s', (_, query, filter, scope, found) => {
  expect(find(query, filter, scope)).toEqual(found);
});

it('lists settings and commands in a fixed order, and the files of the selected bot', () => {
  const all = find('', 'settings');
  // The length and the positions 18 and 19 pin down where the settings end and the commands begin,
  // so adding an entry to the index means updating these numbers.
  expect(all).toHaveLength(27);
  expect([all[0], all[18], all[19]]).toEqual([
    'setting:general',
    'setting:updates',
    'command:tolva:start-fresh',
  ]);
  // Commands are listed before settings.
  expect(find('chat activity')).toEqual(['command:tolva:open-activity-590']);
  // Places outside the settings are found too.
  expect(find('friend')).toEqual(['place:share', 'place:room']);
  const files = [{ id: 'f1', name: 'Ticket.pdf', path: '/home/anna/trips/2026/Ticket.pdf' }];
  // These files belong to a bot that is not selected, so the search must not find them.
  setBotFilesIndex('paris', files);
  expect(find('ticket.pdf')).toEqual([]);
  setBotFilesIndex('anna', files);
  expect(find('trips 2026')).toEqual(['file:f1']);
  // The start of the path is not searchable, although the folders `trips` and `2026` are.
  expect(find('home anna trips')).toEqual([]);
  expect(find('ticket', 'settings')).toEqual(['file:f1']);
  // With an empty query the fixed index is returned before files are considered, so a file appears
  // only once something is typed.
  expect(find('', 'settings')).toEqual(all);
  // The long folder name is left out of the text that is shown, while `filePath` keeps the full
  // path.
  const path = 'files/2631978d-e0e1-41e1-bd0e-dfe23f2ae462/Plan.md';
  setBotFilesIndex('anna', [{ id: 'f2', name: 'Plan.md', path }]);
  expect(botFilesIndex('anna')[0]).toMatchObject({
    rawSnippet590: 'files/Plan.md',
    filePath: path,
  });
});

// Each word is searched alone and only the first result counts, so other entries may match as long
// as they rank lower. An entry that gains a new search word can take over the first place and
// break a row.
it.each([
  ['bookmarks saved favorites закладки сохранённое избранное', 'place:bookmarks'],
  ['documents photos downloads документы фото загрузки', 'place:files'],
  ['files файлы', 'command:tolva:open-files-panel-590'],
  ['notes remember заметки память', 'command:tolva:open-memory-590'],
  ['reminders schedule напоминания расписание', 'command:tolva:open-automations-590'],
  ['archive deleted архив удалённые', 'panel:archive676'],
  ['links published ссылки опубликованные', 'place:pages'],
  ['templates шаблоны', 'place:tools'],
  ['spending расходы', 'setting:usage'],
  ['inbox входящие', 'place:inbox'],
  ['skills навыки', 'setting:skills'],
  ['lent коды', 'place:access'],
  ['help помощь', 'panel:help'],
  ['notifications уведомления', 'panel:notifications'],
])('finds the same entry with each of the words "%s"', (words, id) => {
  // Pairing each word with its result makes a failure show which word led elsewhere.
  expect(words.split(' ').map((word) => [word, find(word)[0]])).toEqual(
    words.split(' ').map((word) => [word, id]),
  );
});

it('lists an automatically applied action as a message, not as waiting for approval', () => {
  // `autoApplied` is a mark like an answer, so the card is not open, even though nobody has
  // answered it.
  const done = card('The chat is in the archive', { autoApplied: true, requestId: 'r' });
  const bots = [makeBot('main', { messages: [makeMessage('m', 1, { text: '', card: done })] })];
  const find = (query: string, filter: SearchFilter) =>
    localSearchResults({ bots, selection: null }, query, filter, null);
  expect(find('', 'waiting')).toEqual([]);
  // The message has no text of its own, so the snippet falls back to the title of the card.
  const archiveHint = { source: 'local', snippet: 'The chat is in the archive' };
  expect(find('archive', 'messages')).toMatchObject([archiveHint]);
});

it('finds archived bots by name, after active bots and without their threads', () => {
  // This name also starts with "Paris", but an archived bot gets rank 0 whatever matches, so it
  // comes after the active bot with 130.
  const archivedBots = [makeBot('old', { name: 'Paris of old', tasks: anna.tasks })];
  const find = (query: string) =>
    localSearchResults({ bots, archivedBots, selection: null }, query, 'bots', null);
  expect(find('paris').map(({ botId, isArchived }) => [botId, isArchived])).toEqual([
    ['paris', undefined],
    ['old', true],
  ]);
  // Archived bots are searched only when something is typed.
  expect(find('').some(({ isArchived }) => isArchived)).toBe(false);
});

it('finds the default greeting by its text in the current language', () => {
  // The search reads what `getDisplayText` returns for the message, so the words on the screen are
  // the ones that match.
  const greeting = makeMessage('greeting', 1, { text: defaultGreetingText });
  const bots = [makeBot('main', { messages: [greeting] })];
  const found = localSearchResults({ bots, selection: null }, 'personal concierge', 'all', null);
  expect(found.map(({ snippet }) => snippet)).toEqual([expect.stringMatching(/^Hello\. /)]);
});
