/*
 * Checks how results of the page and of the engine become sections, and how a key press in the
 * search window becomes an action. The sections come from `joinResults`, and the key table feeds
 * hand-made sections to `findKeyAction`. Entries are built on `emptyEntry`, so each case names
 * only the fields that decide its outcome. Identity rests on `searchResultKey` and thread order on
 * `searchResultScore`, so a change to either shows up here.
 */
import { expect, it } from 'vitest';
import { getRows, joinResults, type SearchSections } from './joinResults';
import { emptyEntry, type SearchEntry } from './searchEntries';
import { findKeyAction } from './searchKeys';

const entry = (id: string, values: Partial<SearchEntry>): SearchEntry => ({
  ...emptyEntry,
  id,
  type: 'message',
  title: id,
  snippet: '',
  ...values,
});
/**
 * All entries share the thread `t`, but the key prefers `messageId`, so they stay distinct. Two
 * calls with the same name produce the same keys, which the paging test uses to create duplicates.
 */
const many = (count: number, name: string, values: Partial<SearchEntry> = {}) =>
  Array.from({ length: count }, (_, at) =>
    entry(`${name}${at}`, { messageId: `${name}${at}`, threadId: 't', ...values }),
  );
/**
 * Overrides the `local` source of `emptyEntry`, and with it the 20 points that local entries get.
 */
const fts = { source: 'fts' } as const;
const sizesOf = ({ bots, threads, content, settings }: SearchSections) =>
  [bots, threads, content, settings].map((list) => list.length);
const idsOf = (list: SearchEntry[]) => list.map(({ id }) => id);

it('merges duplicate results of the page and the engine, and keeps the local entry', () => {
  const local = [
    entry('local:thread:t1', { type: 'thread', threadId: 't1' }),
    entry('local:message:m1', { messageId: 'm1', threadId: 't1', source: 'waiting' }),
  ];
  // The ids differ from the local ones on purpose. Duplicates are found by key, here `thread:t1`
  // and `message:m1`, while the note falls back to its path and gets `memory:a.md`.
  const further = [
    entry('thread:t1', { type: 'thread', threadId: 't1', ...fts }),
    entry('thread:t2', { type: 'thread', threadId: 't2', ...fts }),
    entry('message:m1', { messageId: 'm1', threadId: 't1', ...fts }),
    // Another message of the same thread and a note are not duplicates.
    entry('message:m2', { messageId: 'm2', threadId: 't1', ...fts }),
    entry('memory:a', { type: 'memory', memoryPath: 'a.md', botId: 'b', ...fts }),
  ];
  const joined = joinResults(local, further, 'all');
  expect(idsOf(joined.threads)).toEqual(['local:thread:t1', 'thread:t2']);
  expect(idsOf(joined.content)).toEqual(['local:message:m1', 'message:m2', 'memory:a']);
});

it('sorts main threads first, then pinned threads, then loaded threads', () => {
  const thread = (id: string, values: Partial<SearchEntry>) =>
    entry(id, { type: 'thread', threadId: id, ...values });
  // The scores are 1000 for `main`, 520 for `pinned`, 20 for `busy` and 0 for `found`.
  const local = [thread('busy', {}), thread('pinned', { isPinned: true })];
  const further = [thread('found', fts), thread('main', { isMainThread: true, ...fts })];
  const { threads } = joinResults(local, further, 'all');
  expect(idsOf(threads)).toEqual(['main', 'pinned', 'busy', 'found']);
});

it('limits the length of each section depending on the selected filter', () => {
  // Each list is longer than its limit, so every number below comes from a cut, except for the 9
  // local texts with the filter `waiting`, which lifts the limit and drops the texts of the
  // engine.
  const local = [
    ...many(9, 'bot', { type: 'bot' }),
    ...many(9, 'near'),
    ...many(41, 'setting', { type: 'setting' }),
  ];
  const further = [...many(20, 'far', fts), ...many(20, 'thread', { type: 'thread', ...fts })];
  const sizes = (filter: Parameters<typeof joinResults>[2]) =>
    sizesOf(joinResults(local, further, filter));
  // The number of bots, threads, texts and settings. The 19 texts are 6 from the page, 12 from
  // the engine, and the row "Show more".
  expect(sizes('all')).toEqual([8, 16, 19, 10]);
  expect(sizes('settings')).toEqual([8, 16, 19, 40]);
  expect(sizes('waiting')[2]).toBe(9);
});

it('shows more text results in steps, without repeating local results', () => {
  const local = many(9, 'near');
  // Only the first 6 local texts are shown, so the engine's `near0` to `near5` are dropped and
  // `near6` to `near8` stay. That leaves 63 engine texts and 69 in total. The first view shows 12
  // of the 63 and hides 51, and one press shows 62 and hides 1.
  const further = [...many(9, 'near', fts), ...many(60, 'far', fts)];
  const countResults = (presses: number, hasNext: boolean) => {
    const { content, found, hidden } = joinResults(local, further, 'all', { presses, hasNext });
    return [content.length, content.at(-1)?.type, found, hidden];
  };
  expect(countResults(0, false)).toEqual([19, 'more', 69, 51]);
  expect(countResults(1, false)).toEqual([69, 'more', 69, 1]);
  expect(countResults(2, false)).toEqual([69, 'message', 69, 0]);
  expect(countResults(2, true)).toEqual([70, 'more', 69, 0]);
  const { content } = joinResults(local, further, 'all', { presses: 2 });
  // Without `hasNext` there is no last row here, so the 69 different message ids stand for 69
  // different texts.
  expect(new Set(content.map(({ messageId }) => messageId)).size).toBe(69);
});

const bots = many(2, 'bot', { type: 'bot', botId: 'b' });
const sections = { bots, threads: [], content: many(1, 'near'), settings: [] };
/**
 * There are three rows: two bots at 0 and 1, then a message at 2. The arrow keys wrap around
 * between 0 and 2.
 */
const rows = getRows(sections);

it.each([
  ['ArrowUp', {}, { do: 'choose', index: 2 }],
  ['ArrowDown', { activeIndex: 2 }, { do: 'choose', index: 0 }],
  ['Enter', { activeIndex: 2 }, { do: 'open', entry: rows[2] }],
  // On a button, Enter and Tab keep their normal function.
  ['Enter', { isInInput: false }, null],
  ['Tab', { isInInput: false }, null],
  ['Tab', {}, { do: 'enterBot', botId: 'b' }],
  ['Tab', { activeIndex: 2 }, null],
  ['Tab', { shiftKey: true }, null],
  ['2', { ctrlKey: true, isInInput: false }, { do: 'open', entry: rows[1] }],
  ['3', { metaKey: true }, null],
  ['2', {}, null],
  // The first Escape leaves the bot. The window handles the second one.
  ['Escape', { isScoped: true }, { do: 'leaveBot' }],
  ['Escape', {}, null],
  ['Backspace', { isScoped: true }, { do: 'leaveBot' }],
  ['Backspace', { isScoped: true, query: 'a' }, null],
  ['Backspace', {}, null],
])(
  'handles the key %s in the search window with %o',
  (key, {
    shiftKey = false,
    metaKey = false,
    ctrlKey = false,
    ...place
  }: Record<string, never> | Record<string, unknown>, action) => {
    const pressed = { key, shiftKey, metaKey, ctrlKey } as Parameters<typeof findKeyAction>[0];
    // The modifier keys were taken out of the table's object, so what remains in `place` overrides
    // these defaults.
    const usual = { sections, activeIndex: 0, query: '', isScoped: false, isInInput: true };
    expect(findKeyAction(pressed, { ...usual, ...place })).toEqual(action);
  },
);
