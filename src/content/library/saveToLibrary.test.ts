// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { saveToLibrary, toolTitleFromHtml } from './saveToLibrary';
import { createDraft, saveTool } from './testing/saveTool';
import { readTools, setToolArchived, updateTool } from './toolStore';

// All tests share one jsdom `localStorage`, so without this step the tools of one test would count
// in the next.
beforeEach(() => localStorage.clear());

// The second save has the same state key, so it replaces the html and version of the first tool
// even though its version is lower. The id and the title 'Trip' stay, because an update ignores
// the title of the draft.
test('keeps only one tool per app, also for another version', () => {
  const { tool } = saveTool('t:a', { version: 3 });
  expect(saveTool('t:a', { version: 2, html: 'older', title: 'Other' })).toMatchObject({
    created: false,
    tool: { id: tool.id, title: 'Trip', version: 2, html: 'older' },
  });
  expect(readTools()).toHaveLength(1);
  expect(readTools('someone else')).toEqual([]);
});

// The first save and the loop from 1 to 199 make 200 active tools. Updating one of them still
// works, and archiving one leaves room for 't:new'. Restoring the archived tool then gives 201,
// because the limit applies to new tools and not to restored ones.
test('accepts a new tool in a full library only after another one is archived', () => {
  const { tool } = saveTool('t:first');
  for (let count = 1; count < 200; count += 1) saveTool(`t:${count}`);
  expect(saveToLibrary(createDraft('t:new'))).toBeNull();
  expect(saveTool('t:first', { version: 2 }).created).toBe(false);
  setToolArchived(tool.id, true);
  expect(saveTool('t:new').created).toBe(true);
  expect(setToolArchived(tool.id, false)?.filter((one) => !one.archived)).toHaveLength(201);
});

// 'я' takes two bytes in UTF-8, so 500,000 of them are exactly at the limit, and one more
// character exceeds it.
test('rejects a tool larger than 1,000,000 bytes', () => {
  expect(saveToLibrary(createDraft('t:a', { html: 'я'.repeat(500_000) }))).not.toBeNull();
  expect(saveToLibrary(createDraft('t:b', { html: `${'я'.repeat(500_000)}!` }))).toBeNull();
});

test('reports when the device storage is full, and keeps the saved tools', () => {
  const { tool } = saveTool('t:a');
  const full = () => {
    throw new DOMException('Full', 'QuotaExceededError');
  };
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(full);
  expect(saveToLibrary(createDraft('t:b'))).toBeNull();
  expect(updateTool(tool.id, { title: 'New' })).toBeNull();
  write.mockRestore();
  expect(readTools()).toEqual([tool]);
});

test('reads the saved tools when the device storage is full', async () => {
  saveTool('t:a');
  // Makes the import below run the store module again, with nothing kept from its first load.
  vi.resetModules();
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation((key, value) => {
    if (key + value) throw new DOMException('Full', 'QuotaExceededError');
  });
  const reloaded = await import('./toolStore');
  expect(reloaded.readTools()).toHaveLength(1);
  write.mockRestore();
});

// The cases cover a decoded entity, a blank title that gives way to the heading, a tag that only
// starts like `h1`, an unclosed title, and a long input without any match.
test.each([
  ['<title lang="en">Trip &amp; budget</title><h1>Other</h1>', 'Trip & budget'],
  ['<title> </title><h1 class="x">Oslo <b>in</b>\n May</h1>', 'Oslo in May'],
  ['<h10>No</h10>', 'Page'],
  ['<title>never closed', 'Page'],
  ['<title'.repeat(100_000), 'Page'],
])('finds the title of a page %#', (html, title) => {
  expect(toolTitleFromHtml(html, 'Page')).toBe(title);
});
