/*
 * Checks the reducer, the version window and the width limits as pure functions. The reducer cases
 * are written as short strings: `read` turns one into a state, the reducer runs, and `write` turns
 * the result back for comparison.
 */
import { expect, test } from 'vitest';
import type { CanvasArtifact } from './artifacts';
import {
  type CanvasAction,
  type CanvasPanelState,
  canvasReducer,
  initialCanvasState,
  versionWindow,
} from './panelState';
import { clampCanvasWidth, defaultCanvasWidth } from './panelWidth';

/**
 * Each letter becomes one version: 'abc' gives the ids a, b and c, numbered 1 to 3 of 3.
 */
const versions = (ids: string): CanvasArtifact[] =>
  [...ids].map((id, at) => ({ id, kind: 'html', code: id, version: at + 1, total: ids.length }));

/**
 * Parses a short notation: `ab[c]` is an open canvas with three versions that shows the last one,
 * and `!` means expanded.
 */
function read(text: string): CanvasPanelState {
  // Each version is one letter, so once '!' is removed the position of '[' is the index: 'a[b]c'
  // gives 1.
  const artifacts = versions(text.replace(/[^a-z]/g, ''));
  const expanded = text.startsWith('!');
  return {
    ...initialCanvasState,
    open: true,
    expanded,
    artifacts,
    index: text.replace('!', '').indexOf('['),
  };
}
function write({ open, expanded, artifacts, index }: CanvasPanelState): string {
  if (!open) return 'closed';
  const drawn = artifacts.map(({ id }, at) => (at === index ? `[${id}]` : id)).join('');
  return (expanded ? '!' : '') + drawn;
}

const open = (ids: string, id: string): CanvasAction => ({
  type: 'open',
  artifacts: versions(ids),
  id,
});
const sync = (ids: string): CanvasAction => ({ type: 'sync', artifacts: versions(ids) });

// In the sync cases, a selected version that has disappeared falls back to the newest: 'a[b]c'
// with 'acd' shows d.
test.each<[string, CanvasAction, string]>([
  ['a[b]c', { type: 'prev' }, '[a]bc'],
  ['[a]bc', { type: 'prev' }, '[a]bc'],
  ['ab[c]', { type: 'next' }, 'ab[c]'],
  ['[a]bc', { type: 'goto', index: 2 }, 'ab[c]'],
  ['[a]bc', { type: 'goto', index: 3 }, '[a]bc'],
  ['[a]bc', { type: 'goto', index: -1 }, '[a]bc'],
  ['[a]', open('xyz', 'y'), 'x[y]z'],
  ['[a]', open('xyz', 'unknown'), '[x]yz'],
  ['![a]', open('xyz', 'z'), '!xy[z]'],
  ['[a]', open('', 'a'), '[a]'],
  ['ab[c]', sync('abcd'), 'abc[d]'],
  ['a[b]c', sync('abcd'), 'a[b]cd'],
  ['a[b]c', sync('bcd'), '[b]cd'],
  ['a[b]c', sync('acd'), 'ac[d]'],
  ['a[b]c', sync(''), 'a[b]c'],
  ['![a]', { type: 'close' }, 'closed'],
  ['[a]', { type: 'expand' }, '![a]'],
  ['[a]', { type: 'expand', value: false }, '[a]'],
])('changes %s with the action %o to %s', (before, action, after) => {
  expect(write(canvasReducer(read(before), action))).toBe(after);
});

test('opens a closed canvas in its normal width, and only on request', () => {
  // Closing also clears `expanded`, so the reopened canvas has no '!'.
  const closed = canvasReducer(read('![a]'), { type: 'close' });
  expect(write(canvasReducer(closed, open('ab', 'b')))).toBe('a[b]');
  // `toBe` compares identity: an action without effect must return the same state object.
  expect(canvasReducer(closed, sync('ab'))).toBe(closed);
  expect(canvasReducer(initialCanvasState, open('', 'a'))).toBe(initialCanvasState);
});

test('passes on only the twenty newest versions', () => {
  const all = Array.from({ length: 25 }, (_, at) => at + 1);
  // 25 versions less 20 leave out the 5 oldest.
  expect(versionWindow(all)).toEqual({ list: all.slice(5), offset: 5 });
  expect(versionWindow([1, 2])).toEqual({ list: [1, 2], offset: 0 });
});

test('limits the width of the canvas to leave room for the chat', () => {
  // 1200 less 360 for the chat gives 840; 100 is raised to the minimum of 320.
  expect([clampCanvasWidth(1000, 1200), clampCanvasWidth(100, 1200)]).toEqual([840, 320]);
  // 48% of 1500 is 720; 48% of 600 is 288, which is raised to 320.
  expect([defaultCanvasWidth(1500), defaultCanvasWidth(600)]).toEqual([720, 320]);
});
