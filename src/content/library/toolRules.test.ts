// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { saveTool } from './testing/saveTool';
import { guessToolCategory, queryTools } from './toolRules';
import { readTools, updateTool } from './toolStore';

beforeEach(() => localStorage.clear());

// The order of the categories decides: "$10" alone would mean finance, but "table for" is found
// first. "strip" counts as travel because it contains "trip". In the last case "hotel" follows
// 4000 other characters and is no longer searched.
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
  vi.useFakeTimers({ now: 1 });
  const hotels = saveTool('t:a', { title: 'Отели' }).tool;
  vi.setSystemTime(2);
  saveTool('t:b', { title: 'Рейс' });
  // The update at time 3 puts the older tool ahead of the one saved at time 2.
  vi.setSystemTime(3);
  updateTool(hotels.id, { lastData: '{}' });
  vi.useRealTimers();
  const titles = (search: string, isArchive = false) =>
    queryTools(readTools(), search, isArchive).map((tool) => tool.title);
  expect(titles(' TRAVEL ')).toEqual(['Отели', 'Рейс']);
  expect(titles('рей')).toEqual(['Рейс']);
  expect(titles('', true)).toEqual([]);
});
