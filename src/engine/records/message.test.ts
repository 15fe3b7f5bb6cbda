/*
 * Checks which records count as messages, how their text is rewritten, and how their parts,
 * attachments, reactions and pages are read. Most cases go through `read`, which lays a few fields
 * over one valid message, so a result shows the effect of those fields alone. Several tests look
 * for the absence of a key, because a part that cannot be read has to be left out rather than set
 * to undefined.
 */
import { describe, expect, it, vi } from 'vitest';
import { defaultGreetingText } from '../../i18n/botText';
import {
  ALLOWED_REACTIONS,
  normalizeAttachments,
  normalizeMessage,
  normalizeMessagePage,
  normalizeReactions,
} from './message';

const sent = { id: 'm1', role: 'bot', text: 'Hello', at: 5 };
/**
 * The given fields are spread last, so a case can also replace the valid ID, role, text or time
 * with a bad one.
 */
const read = (fields: object, isDefaultBot = false) =>
  normalizeMessage({ ...sent, ...fields }, isDefaultBot);

it('adds no fields to a plain message', () => {
  // The strict comparison also fails on keys that hold undefined, which a looser one would let
  // pass.
  expect(read({})).toStrictEqual({ id: 'm1', role: 'bot', kind: 'text', text: 'Hello', at: 5 });
});

describe('validating a message', () => {
  // The ID is tested for emptiness but not trimmed, which is why a single space passes.
  it.each([
    ['an unknown role is rejected', { role: 'assistant' }, false],
    ['an empty ID is rejected', { id: '' }, false],
    ['an ID with only a space is accepted', { id: ' ' }, true],
  ])('checks the role and ID: %s', (_case, fields, counts) => {
    expect(read(fields) !== null).toBe(counts);
  });

  // None of these values can supply an ID and a role, so they give null instead of throwing.
  it.each([[null], [undefined], ['text'], [[]]])('rejects %j', (value) => {
    expect(normalizeMessage(value)).toBeNull();
  });
});

describe('message text', () => {
  const tag = '<attached-file path="/files/report.pdf" />';

  it('shows attachments as markers and keeps the raw text for resending', () => {
    // The raw text is kept because it differs from the shown one. A plain message has no such
    // field.
    expect(read({ text: `Look ${tag}` })).toMatchObject({
      text: 'Look ⟦📎 report.pdf⟧',
      rawText: `Look ${tag}`,
    });
  });

  // A digest is recognized by its kind or by the prefix in its text, and only sign-in errors in it
  // are replaced. The caption goes only if a space follows "[App]" and the message really has an
  // app: in the last row `html` is bare text, which yields none.
  it.each<[string, object, string]>([
    ['a value that is not text becomes empty', { text: 7 }, ''],
    ['spaces stay unchanged', { text: '  a  b ' }, '  a  b '],
    [
      'a sign-in error in a digest gets a standard text',
      { kind: 'digest', text: 'turn failed: not signed in' },
      'error: authentication required · not logged in',
    ],
    [
      'a sign-in error after the digest prefix gets a standard text',
      { text: ' [Digest] turn failed: token expired' },
      'error: authentication required · not logged in',
    ],
    [
      'a quota error in a digest stays unchanged',
      { kind: 'digest', text: '[digest] turn failed: quota exhausted' },
      '[digest] turn failed: quota exhausted',
    ],
    ['the caption of an app is removed', { text: ' [App] Chart', html: { html: '<p>' } }, ''],
    [
      'a similar text that is not the caption of an app stays',
      { text: '[App]Chart', html: { html: '<p>' } },
      '[App]Chart',
    ],
    ['a caption without an app stays', { text: '[App] Chart', html: '<p>' }, '[App] Chart'],
  ])('converts the text: %s', (_case, fields, text) => {
    expect(read(fields)?.text).toBe(text);
  });

  // The same record is read twice. With the flag, the greeting replaces the text and the card is
  // dropped; without it, both stay as sent.
  it('replaces the introduction text only for the default bot', () => {
    const introduction = { helperIntro: true, card: { title: 'Pick' } };
    const greeting = read(introduction, true);
    expect(greeting).toMatchObject({ text: defaultGreetingText, helperIntro: true });
    expect(greeting).not.toHaveProperty('card');
    expect(read(introduction)).toMatchObject({ text: 'Hello', card: { title: 'Pick' } });
  });
});

// Only a number counts as a time here, so a date in text form falls back to the clock just like a
// missing value.
it.each([[undefined], ['2026-01-01']])('uses the current time for a message sent at %j', (at) => {
  vi.spyOn(Date, 'now').mockReturnValue(777);
  expect(read({ at })?.at).toBe(777);
});

// A null parent is kept as a field, while an empty or missing one leaves no key. Code that reads
// the message can therefore tell a root from an unknown parent only by checking for the key.
it('distinguishes a null parent ID, the root of a branch, from a missing one', () => {
  expect(read({ parentId: null })).toHaveProperty('parentId', null);
  expect(read({ parentId: 'm0' })).toHaveProperty('parentId', 'm0');
  expect(read({ parentId: '' })).not.toHaveProperty('parentId');
  expect(read({})).not.toHaveProperty('parentId');
});

describe('the parts of a message', () => {
  // Each row pairs raw fields with the part they must produce. Names are trimmed or get a default,
  // but IDs pass unchanged, including the double space in `composio  1`. In the row with the older
  // app field, the empty `html` record yields no artifact, so `app` is tried next.
  it.each<[string, object, object]>([
    ['the name of the author', { from: { name: ' Ann ' } }, { fromName: 'Ann' }],
    [
      'a partial tool step as failed',
      { kind: 'activity', tool: { label: 'Search', partial: true } },
      { activity: { name: 'Search', failed: true } },
    ],
    [
      'an unnamed step of a failed turn',
      { kind: 'activity', turnSucceeded: false },
      { activity: { name: 'Work step', failed: true } },
    ],
    [
      'attachments from the older field',
      { files: [{ path: '/a/b.txt' }] },
      {
        attachments: [{ kind: 'file', name: 'b.txt', path: '/a/b.txt' }],
      },
    ],
    ['an automation from its record', { automation: {} }, { automation: true }],
    [
      'a thread reference without a title',
      { threadRef: { botId: 'b', threadId: 't' } },
      { threadRef: { botId: 'b', threadId: 't', title: 'Thread' } },
    ],
    [
      'a teammate with unchanged IDs and a cleaned name',
      { comm: { groupId: 'composio  1', withBotId: 'b', withName: 'Kova Bot' } },
      { comm: { groupId: 'composio  1', withBotId: 'b', withName: 'Tolva' } },
    ],
    [
      'the result of a room request',
      { roomRequest: { id: 'r', phase: 'result' } },
      { roomRequest: { id: 'r', phase: 'result' } },
    ],
    [
      'the output of a tool with its indentation',
      { tool: { name: 'run', ok: false, output: 'a:\n    b  c\n' } },
      { tool: { name: 'run', ok: false, output: 'a:\n    b  c' } },
    ],
    ['an app from the older field', { html: {}, app: { html: '<b>' } }, { html: { html: '<b>' } }],
    [
      'a handoff that waits for a person',
      { handoff: { id: 'h', state: 'waiting', waitingOn: { kind: 'person', name: ' ' } } },
      { handoff: { id: 'h', state: 'waiting', waitingOn: { kind: 'person' } } },
    ],
  ])('reads %s', (_case, fields, expected) => {
    expect(read(fields)).toMatchObject(expected);
  });

  // The first entry is the key that must be missing. In the `activity` row the tool itself is
  // valid, but the kind stays `text`, and only a message of the kind `activity` gets that part.
  it.each<[string, object]>([
    ['threadRef', { threadRef: { botId: 'b' } }],
    ['comm', { comm: { groupId: 'g' } }],
    ['roomRequest', { roomRequest: { id: 'r', phase: 'later' } }],
    ['handoff', { handoff: { id: 'h', state: 'lost' } }],
    ['tool', { tool: { name: ' ' } }],
    ['attachments', { attachments: [{ name: 'a' }] }],
    ['activity', { tool: { name: 'Search' } }],
    ['turnTerminal', { turnTerminal: 'true' }],
    ['html', { html: '<p>bare</p>' }],
  ])('leaves out an incomplete or invalid %s', (name, fields) => {
    expect(read(fields)).not.toHaveProperty(name);
  });
});

it('reads up to 30 attachments and drops those without a path', () => {
  // The MIME type makes the first entry an image although its kind says file. The last one has an
  // empty name, so `filename` is used.
  const files = [
    { path: '/a/b.png', kind: 'file', mime: 'image/png' },
    { name: 'no path' },
    'no record',
    { path: 'c', name: '', filename: 'notes.txt', kind: 'image' },
  ];
  expect(normalizeAttachments(files)).toEqual([
    { kind: 'image', name: 'b.png', path: '/a/b.png', mime: 'image/png' },
    { kind: 'image', name: 'notes.txt', path: 'c' },
  ]);
  const many = Array.from({ length: 35 }, (_, index) => ({ path: `${index}` }));
  // The leading empty record is dropped without using up a place. If the limit counted sent
  // entries instead of kept ones, 29 would remain.
  expect(normalizeAttachments([{}, ...many])).toHaveLength(30);
});

it('accepts only the six allowed reactions', () => {
  expect(ALLOWED_REACTIONS.join('')).toBe('👍👎❤️😂🎉👀');
  // The first heart lacks the variation selector, so it is a different string and is dropped. In
  // the last entry, the sender is not text and becomes `person`, while the empty name and the
  // unusable time leave no key.
  expect(
    normalizeReactions([
      { emoji: '❤' },
      { emoji: '🔥', by: 'you' },
      { emoji: '❤️', by: 'you', name: ' Ann', at: 3 },
      { emoji: '👀', by: 4, name: '', at: 'now' },
    ]),
  ).toStrictEqual([
    { emoji: '❤️', by: 'you', name: ' Ann', at: 3 },
    { emoji: '👀', by: 'person' },
  ]);
});

it('sorts a page by time and keeps the order of messages with the same time', () => {
  const messages = [
    { ...sent, id: 'new', at: 9 },
    { ...sent, id: 'first', at: 4 },
    { ...sent, role: 'system' },
    { ...sent, id: 'second', at: 4 },
  ];
  // `first` and `second` share the time 4 and keep their order, while `new` moves from the front
  // to the end. The message from `system` is dropped. The 1 in `hasMore` is not accepted as true.
  const page = normalizeMessagePage({ messages, hasMore: 1, activeLeafId: 'new' });
  expect(page.messages.map((message) => message.id)).toEqual(['first', 'second', 'new']);
  expect(page).toMatchObject({ hasMore: false, activeLeafId: 'new' });
  // Even null gives a complete page, so its lists can be read without a check.
  expect(normalizeMessagePage(null)).toEqual({
    messages: [],
    stopped: [],
    hasMore: false,
    activeLeafId: null,
  });
});
