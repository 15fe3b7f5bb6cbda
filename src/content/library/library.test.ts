// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { Message } from '../../engine/records/types';
import { type SavedTool, saveToLibrary, type ToolDraft, toolTitleFromHtml } from './saveToLibrary';
import { lastJsonBlock, parseToolData } from './toolData';
import { guessToolCategory, queryTools } from './toolRules';
import { readTools, setToolArchived, updateTool } from './toolStore';

/**
 * A valid tool by default, so that each test spells out only the fields it is about.
 */
const draft = (stateKey: string, changes: Partial<ToolDraft> = {}): ToolDraft => ({
  title: 'Trip',
  html: '<p>Oslo</p>',
  version: 1,
  kind: 'html',
  stateKey,
  ...changes,
});
/**
 * The cast drops the null that a refused save returns, so tests that expect a refusal call
 * saveToLibrary directly.
 */
const save = (stateKey: string, changes?: Partial<ToolDraft>) =>
  saveToLibrary(draft(stateKey, changes)) as SavedTool;

beforeEach(() => localStorage.clear());

test('keeps only one tool per app, also for another version', () => {
  const { tool } = save('t:a', { version: 3 });
  // The state key alone identifies the app. The second save replaces the version and the page,
  // even with a lower version number, but keeps the id and the first title.
  expect(save('t:a', { version: 2, html: 'older', title: 'Other' })).toMatchObject({
    created: false,
    tool: { id: tool.id, title: 'Trip', version: 2, html: 'older' },
  });
  expect(readTools()).toHaveLength(1);
  // Each account has its own library, so another account doesn't see this tool.
  expect(readTools('someone else')).toEqual([]);
});

test('accepts a new tool in a full library only after another one is archived', () => {
  const { tool } = save('t:first');
  // Together with the first tool this makes 200 active ones, which is the limit.
  for (let count = 1; count < 200; count += 1) save(`t:${count}`);
  expect(saveToLibrary(draft('t:new'))).toBeNull();
  // An update of a tool already in the library adds no entry, so it still works at the limit.
  expect(save('t:first', { version: 2 }).created).toBe(false);
  setToolArchived(tool.id, true);
  expect(save('t:new').created).toBe(true);
  // The limit applies to new tools and not to restoring: the 200 active tools become 201.
  expect(setToolArchived(tool.id, false)?.filter((one) => !one.archived)).toHaveLength(201);
});

test('rejects a tool larger than 1,000,000 bytes', () => {
  // The letter takes two bytes in UTF-8, so this page has exactly 1,000,000 bytes and is accepted.
  // The extra exclamation mark below makes it 1,000,001. Counting characters instead of bytes
  // would let both through.
  expect(saveToLibrary(draft('t:a', { html: 'я'.repeat(500_000) }))).not.toBeNull();
  expect(saveToLibrary(draft('t:b', { html: `${'я'.repeat(500_000)}!` }))).toBeNull();
});

test('reports when the device storage is full, and keeps the saved tools', () => {
  const { tool } = save('t:a');
  const full = () => {
    throw new DOMException('Full', 'QuotaExceededError');
  };
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(full);
  expect(saveToLibrary(draft('t:b'))).toBeNull();
  // A failed update returns null instead of throwing, which the library view relies on to show its
  // notice.
  expect(updateTool(tool.id, { title: 'New' })).toBeNull();
  write.mockRestore();
  expect(readTools()).toEqual([tool]);
});

test('reads the saved tools when the device storage is full', async () => {
  save('t:a');
  // Makes the import below evaluate the store module afresh, as after a page reload, so the tools
  // have to come from storage and not from anything the loaded module remembers.
  vi.resetModules();
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation((key, value) => {
    if (key + value) throw new DOMException('Full', 'QuotaExceededError');
  });
  const reloaded = await import('./toolStore');
  expect(reloaded.readTools()).toHaveLength(1);
  write.mockRestore();
});

test('cleans up titles, and ignores an empty new title', () => {
  const { tool } = save('t:a', { title: `  My\n trip ${'x'.repeat(130)}` });
  // The raw title is longer than 120 characters even after trimming, so it is cut.
  expect(tool.title).toHaveLength(120);
  expect(save('t:b', { title: '  ' }).tool.title).toBe('Canvas');
  // The update still returns the list, with the old title in it; a null would mean that storing
  // failed.
  expect(updateTool(tool.id, { title: ' ' })?.[0]?.title).toBe(tool.title);
});

// Entries that are null or lack a page are dropped, and the rest of the list stays usable. Entry b
// has no title or category, so the match on "can" must come from a default filled in on reading.
test('ignores invalid entries in the stored library', () => {
  localStorage.setItem(
    'tolva.canvas.library.seq78.anon',
    JSON.stringify([null, { id: 'a' }, { id: 'b', html: 'x' }]),
  );
  expect(queryTools(readTools(), 'can', false)).toMatchObject([{ id: 'b' }]);
});

// A blank title falls back to the first heading, with inner tags and line breaks removed, and then
// to the given default. The h10 tag must not pass for h1. The last case repeats an unclosed tag
// 100,000 times, where a search that rescans the rest from each opening would take far too long.
test.each([
  ['<title lang="en">Trip &amp; budget</title><h1>Other</h1>', 'Trip & budget'],
  ['<title> </title><h1 class="x">Oslo <b>in</b>\n May</h1>', 'Oslo in May'],
  ['<h10>No</h10>', 'Page'],
  ['<title>never closed', 'Page'],
  ['<title'.repeat(100_000), 'Page'],
])('finds the title of a page %#', (html, title) => {
  expect(toolTitleFromHtml(html, 'Page')).toBe(title);
});

// The dinner case also contains a price, yet dining wins over finance. In the last case the
// telling word comes after 4,000 other characters and no longer counts.
test.each([
  ['Отели', '', 'travel'],
  ['Data', '<p>a strip</p>', 'travel'],
  ['Dinner', 'table for two at $10', 'dining'],
  ['Costs', '| a | $5 |', 'finance'],
  ['Sales', 'new Chart()', 'charts'],
  ['Notes', `${'x'.repeat(4000)}hotel`, 'other'],
])('guesses the category of %s', (title, html, category) => {
  expect(guessToolCategory(title, html)).toBe(category);
});

test('finds tools by title and category, the last changed first', () => {
  // Fixed times make the order certain: the hotels are saved at 1, the flight at 2, and the update
  // at 3 brings the hotels back to the front.
  vi.useFakeTimers({ now: 1 });
  const hotels = save('t:a', { title: 'Отели' }).tool;
  vi.setSystemTime(2);
  save('t:b', { title: 'Рейс' });
  vi.setSystemTime(3);
  updateTool(hotels.id, { lastData: '{}' });
  vi.useRealTimers();
  const titles = (search: string, isArchive = false) =>
    queryTools(readTools(), search, isArchive).map((tool) => tool.title);
  // The search ignores case and outer spaces and also matches the category, which neither title
  // contains.
  expect(titles(' TRAVEL ')).toEqual(['Отели', 'Рейс']);
  expect(titles('рей')).toEqual(['Рейс']);
  expect(titles('', true)).toEqual([]);
});

// With its quotes the long string has 524,289 bytes, one more than 512 × 1024, and it is valid
// JSON, so only its size can fail it. A lone 0 is valid data although it is falsy, so callers must
// check for the error field and not for truthy data.
test.each([
  [' \n', { error: 'empty' }],
  ['[1,]', { error: 'not-json' }],
  [`"${'x'.repeat(524_287)}"`, { error: 'too-large' }],
  [' 0 ', { data: 0 }],
])('checks the typed JSON data %#', (text, result) => {
  expect(parseToolData(text)).toEqual(result);
});

// The search goes backwards from the newest message. It passes the empty one and the user's [4],
// then skips [3,] as invalid and returns the trimmed [2]; the older message is never needed.
test('finds the newest valid JSON block in the messages of the bot', () => {
  const createMessage = (role: string, text: string) => ({ role, text }) as Message;
  const json = (text: string) => `\`\`\`json\n${text}\n\`\`\``;
  const messages = [
    createMessage('bot', json('{"old": 1}')),
    createMessage('bot', `${json('[1]')}\nand\n${json(' [2] ')}\nbut\n${json('[3,]')}`),
    createMessage('user', json('[4]')),
    createMessage('bot', ''),
  ];
  expect(lastJsonBlock(messages)).toBe('[2]');
  expect(lastJsonBlock([])).toBeNull();
});
