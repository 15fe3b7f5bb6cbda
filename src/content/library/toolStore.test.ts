// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { saveTool } from './testing/saveTool';
import { queryTools } from './toolRules';
import { readTools, updateTool } from './toolStore';

beforeEach(() => localStorage.clear());

// The line break and spaces collapse, so "My trip " and 112 of the 130 letters fill the 120
// characters. A blank title becomes "Canvas" in a new tool, but leaves an existing title alone.
test('cleans up titles, and ignores an empty new title', () => {
  const { tool } = saveTool('t:a', { title: `  My\n trip ${'x'.repeat(130)}` });
  expect(tool.title).toHaveLength(120);
  expect(saveTool('t:b', { title: '  ' }).tool.title).toBe('Canvas');
  expect(updateTool(tool.id, { title: ' ' })?.[0]?.title).toBe(tool.title);
});

// Only the entry with both an id and HTML is kept.
test('ignores invalid entries in the stored library', () => {
  localStorage.setItem(
    'tolva.canvas.library.seq78.anon',
    JSON.stringify([null, { id: 'a' }, { id: 'b', html: 'x' }]),
  );
  expect(queryTools(readTools(), 'can', false)).toMatchObject([{ id: 'b' }]);
});
