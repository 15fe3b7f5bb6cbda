// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import {
  addRecentCanvas,
  findCanvas,
  readRecentCanvases,
  saveRecentCanvases,
} from './recentCanvas';

beforeEach(() => sessionStorage.clear());

it('keeps the last twenty canvases without duplicates, newest first', () => {
  const open = (code: string, messageId?: string) => {
    saveRecentCanvases(addRecentCanvas(readRecentCanvases(), { kind: 'html', code, messageId }));
    return readRecentCanvases();
  };
  // One more than the limit: `page 0` drops out, and `page 5` is still in the list when it is
  // opened again.
  for (let count = 0; count < 21; count += 1) open(`page ${count}`);
  const list = open('page 5', 'm5');
  expect(list).toHaveLength(20);
  expect(list.filter(({ code }) => code === 'page 5')).toHaveLength(1);
  expect(findCanvas(list, 'm5')).toBe(list[0]);
  // One character over the limit leaves the list unchanged.
  expect(open('x'.repeat(200_001))).toHaveLength(20);
  expect(open('x'.repeat(200_000))[0]?.code).toHaveLength(200_000);
  // Only the last entry has both `id` and `code` as text, so the other two are filtered out.
  sessionStorage.setItem('tolva.tma73.canvas.v1', '[1,{"id":"a"},{"id":"a","code":"b"}]');
  expect(readRecentCanvases()).toHaveLength(1);
});
