/*
 * Checks how cards, requests for a secret or a sign-in, and turn digests are read from untyped
 * records. The cases look at three things above all: which texts must stay exactly as sent, which
 * invalid values are dropped or replaced, and where lists end. One shared test at the end of the
 * requests covers empty input for all four functions.
 */
import { describe, expect, it } from 'vitest';
import { normalizeCard, normalizeSecretRequest, normalizeSignInRequest } from './card';
import { normalizeTurnDigest } from './digest';

describe('a decision card', () => {
  it('keeps the first twelve options unchanged', () => {
    // The leading space shows that options are not trimmed. The number 3 and the empty text are
    // dropped before counting, so " 0" to " 11" remain.
    const texts = Array.from({ length: 15 }, (_, index) => ` ${index}`);
    expect(normalizeCard({ options: [3, '', ...texts] })).toStrictEqual({
      title: 'Decision needed',
      subtitle: '',
      options: texts.slice(0, 12),
    });
  });

  // In the first case `modelRequest` stands first in the record and still loses, because the order
  // of `CHANGE_KINDS` decides.
  it.each<[string, object, object]>([
    [
      'the change with the highest priority is used',
      { modelRequest: { a: 1 }, routineRequest: { b: 1 } },
      { changeKind: 'routineRequest' },
    ],
    [
      'an empty change is ignored',
      { modelRequest: { a: 1 }, routineRequest: {} },
      { changeKind: 'modelRequest' },
    ],
    ['a question is recognized by its kind', { kind: 'question' }, { questionRequest: true }],
    [
      'keys and tool names stay unchanged',
      { allowKey: 'composio  send', tool: 'composio_send' },
      { allowKey: 'composio  send', tool: 'composio_send' },
    ],
  ])('reads the fields of a card: %s', (_case, sent, expected) => {
    expect(normalizeCard(sent)).toMatchObject(expected);
  });

  it('keeps the text to agree to as it was sent', () => {
    // The line break, the border character and the double spaces would be lost if this text were
    // cleaned like a title.
    const subtitle = 'Command: if x:\n│     run  kova';
    expect(normalizeCard({ title: 'Run?', subtitle })?.subtitle).toBe(subtitle);
  });

  it('drops unknown flags and request types', () => {
    // The title is needed in the result to show that the card itself survives. "yes" is not true,
    // so the flag is dropped.
    const card = normalizeCard({ title: 'T', requestType: 'other', dismissed: 'yes' });
    expect(card).toStrictEqual({ title: 'T', subtitle: '', options: [] });
  });
});

describe('a request for a secret', () => {
  // `saved` is not sent; it follows from the number in `savedAt`. The title is used because
  // `label` is null, and it is trimmed, while the address stays as it is.
  it('reads its target and state, and drops unknown values', () => {
    expect(
      normalizeSecretRequest({
        target: 'xaiApiKey',
        label: null,
        title: ' Key ',
        address: 'https://composio.dev/a',
        savedAt: 4,
        delivery: 'post',
        resumed: true,
      }),
    ).toStrictEqual({
      target: 'xaiApiKey',
      title: 'Key',
      address: 'https://composio.dev/a',
      saved: true,
      savedAt: 4,
      resumed: true,
    });
  });
});

it('reads the older field names of a sign-in request', () => {
  expect(
    normalizeSignInRequest({ site: 'Shop', reason: 'To order', need: 'login', done: true }),
  ).toStrictEqual({ title: 'Shop', instruction: 'To order', kind: 'login', done: true });
  // A record with unknown fields is not empty, so it gives an empty request and not undefined.
  expect(normalizeSignInRequest({ unknown: 1 })).toStrictEqual({});
});

it.each([
  ['a card', normalizeCard],
  ['a secret', normalizeSecretRequest],
  ['a sign-in', normalizeSignInRequest],
  ['a digest', normalizeTurnDigest],
])('does not accept an empty record as %s', (_name, normalize) => {
  for (const value of [{}, null, [], 'text']) expect(normalize(value)).toBeUndefined();
});

it('limits the lists of a turn digest and replaces invalid values', () => {
  const paths = Array.from({ length: 70 }, (_, index) => `f${index}`);
  // Entries are treated differently by list. Null among the tools becomes a placeholder with the
  // count 0, but a memory entry without a path is dropped.
  const digest = normalizeTurnDigest({
    durationMs: -5,
    toolCalls: -1,
    tools: [{ name: 'Search', count: 2 }, null, ...paths],
    files: { changed: ['x'.repeat(600), '', ...paths], truncated: 0 },
    memory: [{ kind: 'created' }, { path: 'a', kind: 'created' }, { path: 'b', kind: 'moved' }],
    at: 'now',
  });
  expect(digest).toMatchObject({
    durationMs: 0,
    toolCalls: 0,
    memory: [
      { path: 'a', kind: 'created' },
      { path: 'b', kind: 'updated' },
    ],
  });
  expect(digest?.tools.slice(0, 2)).toEqual([
    { name: 'Search', count: 2 },
    { name: 'Work step', count: 0 },
  ]);
  // Of the 72 tools sent, 50 are kept.
  expect(digest?.tools).toHaveLength(50);
  // The path of 600 characters and the empty one are dropped first, so the 60 places go to `f0` to
  // `f59`.
  expect(digest?.files).toStrictEqual({ changed: paths.slice(0, 60), added: [], deleted: [] });
  expect(digest).not.toHaveProperty('at');
});
