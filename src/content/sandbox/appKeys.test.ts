// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import type { CanvasArtifact } from '../canvas/artifacts';
import { findAppKey } from './appKeys';
import { canvasStateKey, canvasStateOp } from './stateStore';

// Later calls build on keys stored by earlier ones, so leftovers from another test would change
// the results.
beforeEach(() => localStorage.clear());

const page = (id: string, title = 'Trip') =>
  ({ id, kind: 'html', code: `<title>${title}</title>` }) as CanvasArtifact;

/**
 * Passing undefined for `shown` selects the first artifact, which lets a caller set just the
 * thread.
 */
function keyOf(artifacts: CanvasArtifact[], shown = artifacts[0], threadKey = 'thread') {
  if (!shown) throw new Error('Nothing is shown');
  return findAppKey({ threadKey, accountId: null, artifact: shown, artifacts });
}

// The order of the calls matters. Page 2 links the second list to the first, and page 3 links the
// third list to the second, so the key of page 1 survives without page 1. Page 9 shares no id with
// them and gets a new key despite the same title.
test('keeps the key of an app while versions are added and removed', () => {
  const key = keyOf([page('1'), page('2')]);
  expect(key).toBe(canvasStateKey('thread', 'html', '1'));
  expect(keyOf([page('2'), page('3')])).toBe(key);
  expect(keyOf([page('0'), page('3')])).toBe(key);
  expect(keyOf([page('9')])).not.toBe(key);
  expect(keyOf([page('1')], undefined, 'other')).not.toBe(key);
  expect(keyOf([page('1'), { ...page('2'), trustedStateKey78: 'app:trip' }])).toBe('app:trip');
});

test('gives pages with different titles different keys', () => {
  const packing = page('1', 'Packing list');
  const loan = { ...page('2', 'Loan calculator'), trustedStateKey78: 'app:loan' };
  const both = [packing, loan];
  // The trusted key of the loan page must not spread to a page with another title.
  expect(keyOf(both, packing)).toBe(canvasStateKey('thread', 'html', '1'));
  expect(keyOf(both, loan)).toBe('app:loan');
});

test('keeps the key of an app that was only renamed', () => {
  // Five equal rows make up most of the code, so the two packing pages stay alike although their
  // titles differ.
  const rows = '<li><label><input type="checkbox"> Socks</label></li>'.repeat(5);
  const named = (id: string, title: string) => {
    const one = page(id, title);
    return { ...one, code: one.code + rows };
  };
  const [first, other, renamed] = [
    named('1', 'Packing list'),
    page('2', 'Loan calculator'),
    named('3', 'Packing for Lisbon'),
  ];
  const all = [first, other, renamed];
  expect(keyOf(all, renamed)).toBe(keyOf(all, first));
  expect(keyOf(all, other)).not.toBe(keyOf(all, first));
});

test('gives both apps the state that they once stored under a shared key', () => {
  const [first, second] = ['1', '2'].map((id) => canvasStateKey('thread', 'html', id));
  // Both pages are stored as pointing to the key of page 1.
  localStorage.setItem(
    'tolva.canvas.app-keys',
    JSON.stringify([
      [first, first],
      [second, first],
    ]),
  );
  canvasStateOp(`anon:${first}`, { op: 'set', key: 'rate', value: '5' });

  const packing = page('1', 'Packing list');
  const loan = page('2', 'Loan calculator');
  const ask = (app: CanvasArtifact, op: 'get' | 'clear') =>
    canvasStateOp(`anon:${keyOf([packing, loan], app)}`, { op, key: 'rate', value: null });
  expect(ask(packing, 'get')).toEqual({ ok: true, value: 5 });
  expect(ask(loan, 'get')).toEqual({ ok: true, value: 5 });
  // Clearing one app must leave the other's value, which shows that each has its own copy. The
  // text "5" is read back as the number 5.
  ask(loan, 'clear');
  expect(ask(loan, 'get')).toEqual({ ok: true, value: null });
  expect(ask(packing, 'get')).toEqual({ ok: true, value: 5 });
});
