/*
 * Checks how a thread becomes feed rows and which renderer a message gets. Most tests build
 * messages, pass them to buildFeedRows, often through rowsOf, and compare keys, dates, renderers
 * or the flag for a repeated author. The table at the end calls chooseRenderer alone, once for
 * each mode. Step groups are cached by the thread array, so a test has to pass a new array instead
 * of changing one that was already used.
 */
import { describe, expect, it } from 'vitest';
import type { Message } from '../../engine/records/types';
import { makeMessage } from '../../shell/engineState/testEngine';
import type { ToolActivityMode } from '../activity/toolMode';
import { chooseRenderer } from './chooseRenderer';
import { buildFeedRows } from './feedRows';

/**
 * Uses local time because buildFeedRows compares days in local time too. Months count from 0, so
 * day(1, 9) is 1 May at 9:00.
 */
const day = (date: number, hour: number) => new Date(2026, 4, date, hour).getTime();
/**
 * The text is empty, so a test makes a step look like a sign-in or quota error through its name.
 */
const step = (id: string, at: number, name = 'Read a file') =>
  makeMessage(id, at, { kind: 'activity', text: '', activity: { name, failed: false } });
const ask = makeMessage('ask', day(1, 9), { role: 'user', sendId: 'send-1' });
const answer = makeMessage('answer', day(1, 10), { itemId: 'item-1' });

function rowsOf(thread: Message[], mode: ToolActivityMode = 'compact', messages = thread) {
  // The draft item-1 is dropped once the answer with that itemId has a row. No message here has
  // item-2, so that draft is added last, dated the morning of 2 May.
  return buildFeedRows({ messages, thread, draftKeys: ['item-1', 'item-2'], mode, now: day(2, 8) });
}

it('gives a message the key of its draft, and each row a unique key', () => {
  // The key item-1 is already taken by the answer, so this row falls back to its id.
  const repeated = makeMessage('again', day(1, 11), { itemId: 'item-1' });
  expect(rowsOf([ask, answer, repeated]).map((row) => row.key)).toEqual([
    'send-1',
    'item-1',
    'again',
    'item-2',
  ]);
});

it('shows no date above the oldest loaded message while earlier ones can be loaded', () => {
  const next = makeMessage('next', day(2, 8));
  const thread = [ask, next];
  const input = { messages: thread, thread, draftKeys: [], now: 0 };
  // With earlier messages to load, the day of the first message counts as already shown, so only
  // the message of 2 May starts a day.
  const daysOf = (hasEarlier: boolean) =>
    buildFeedRows({ ...input, mode: 'compact', hasEarlier }).map(({ startsDay }) => startsDay);
  expect(daysOf(true)).toEqual([undefined, next.at]);
  expect(daysOf(false)).toEqual([ask.at, next.at]);
});

it('shows each date once, and the author once for an answer and its steps', () => {
  // Two steps in a row form one group under s1. The group of s2 is null, so it gets no row of its
  // own.
  const steps = [step('s1', day(1, 9)), step('s2', day(1, 9))];
  const more = makeMessage('more', day(1, 9), { itemId: 'item-0' });
  const rows = rowsOf([ask, ...steps, more, answer]);
  // The run s1 shows the bot's name and passes it on to item-0. An answer passes no name on, so
  // item-1 shows it again although the author is the same.
  expect(rows.map(({ key, startsDay, isContinued }) => [key, startsDay, isContinued])).toEqual([
    ['send-1', day(1, 9), false],
    ['s1', undefined, false],
    ['item-0', undefined, true],
    ['item-1', undefined, false],
    ['item-2', day(2, 8), false],
  ]);
});

it.each([
  [
    'a rate limit notice',
    makeMessage('n', day(1, 9), { text: 'Error: rate limit exceeded. Try again in 5 minutes.' }),
  ],
  ['a sign-in error', step('n', day(1, 9), 'Not logged in · Please run /login')],
])('shows the author again after %s', (_, between) => {
  const rows = rowsOf([ask, between, answer]);
  // The notice is drawn as 'quota' and the sign-in error as 'step'. Neither is in
  // renderersWithAuthor, so neither row carries a name.
  expect(rows.at(1)?.as).not.toBe('message');
  expect(rows.at(-1)?.isContinued).toBe(false);
});

it('does not repeat the author of an answer after a handoff', () => {
  const sent = makeMessage('sent', day(1, 9), {
    threadRef: { botId: 'b', threadId: 't', title: 'Mira' },
    roomRequest: { id: 'r', phase: 'request' },
  });
  const rows = rowsOf([ask, step('s1', day(1, 9)), sent, answer]);
  expect(rows.map(({ as }) => as)).toEqual(['message', 'run', 'handoff', 'message', 'message']);
  // The run sets the current author, the handoff leaves it as it is, and the answer on the same
  // day finds its own author there.
  expect(rows[3]?.isContinued).toBe(true);
});

it('keeps a stopped answer in its place when other messages follow', () => {
  // Has no draftKey, so its id becomes the key of the row. It is placed right after the message
  // named in afterId.
  const partial = { id: 'half', threadId: 't', text: 'Half', at: day(1, 9), afterId: 's1' };
  const thread = [ask, step('s1', day(1, 9)), { ...ask, id: 'next', sendId: 'send-2' }, answer];
  const at = { draftKeys: [], stopped: [partial], now: day(1, 11) };
  // In hidden mode s1 has no row, but stopped answers are still added after its id, so the order
  // must be the same in both modes.
  for (const mode of ['compact', 'hidden'] as const) {
    const keys = buildFeedRows({ messages: thread, thread, mode, ...at }).map(({ key }) => key);
    expect(keys.filter((key) => key !== 's1')).toEqual(['send-1', 'half', 'send-2', 'item-1']);
  }
  // After a switch to another version of the question, the thread no longer contains the step
  // before the stopped answer. The stopped answer is hidden then.
  expect(buildFeedRows({ messages: [ask], thread: [ask], mode: 'hidden', ...at })).toHaveLength(1);
});

it('hides steps whose run begins above the shown messages', () => {
  // The groups come from the whole thread, where s1 leads the run and s2 maps to null. Grouping
  // only the shown messages would start a new run at s2.
  const thread = [step('s1', 1), step('s2', 2), answer];
  expect(rowsOf(thread, 'compact', thread.slice(1)).map((row) => row.key)).toEqual([
    'item-1',
    'item-2',
  ]);
});

describe('choosing the renderer of a message', () => {
  const authFailure = 'Error: you are not logged in. Please sign in again.';
  const quota = 'Error: rate limit exceeded. Try again in 5 minutes.';
  const digest = { durationMs: 5, tools: [] };
  // The three expected values stand for compact, hidden and detailed, and null means no row. A
  // failed sign-in stays visible even in hidden mode. The same error words count as ordinary
  // content in a step with tool data or in a finished answer that has not failed, which gives
  // 'run' or 'message'.
  it.each<[string, Message, unknown, unknown, unknown]>([
    ['a step', step('s', 1), 'run', null, 'step'],
    ['a failed sign-in', step('s', 1, authFailure), 'step', 'step', 'step'],
    ['a step with a quota error', step('s', 1, quota), null, null, null],
    [
      'a step that has read about quotas',
      { ...step('s', 1, 'Read quota.csv'), tool: { name: 'read_file', ok: true } },
      'run',
      null,
      'step',
    ],
    [
      'a failed step whose name speaks of a login',
      { ...step('s', 1, authFailure), tool: { name: 'write_file', ok: false } },
      'run',
      null,
      'step',
    ],
    ['an answer', answer, 'message', 'message', 'message'],
    [
      'an answer that explains a quota error',
      makeMessage('m', 1, { text: quota, turnTerminal: true }),
      'message',
      'message',
      'message',
    ],
    [
      'a failed answer with a quota error',
      makeMessage('m', 1, { text: quota, turnTerminal: true, hasFailed: true }),
      'quota',
      'quota',
      'quota',
    ],
    [
      'an answer that begins like a digest',
      makeMessage('m', 1, { text: '[Digest] News', itemId: 'item-1' }),
      'message',
      'message',
      'message',
    ],
    ['a screen message', makeMessage('m', 1, { kind: 'screen' }), 'screen', 'screen', 'screen'],
    ['a quota notice', makeMessage('m', 1, { text: quota }), 'quota', 'quota', 'quota'],
    [
      'a text with the digest prefix',
      makeMessage('m', 1, { text: ' [Digest] x' }),
      null,
      null,
      null,
    ],
    [
      'a digest with a failed sign-in',
      makeMessage('m', 1, { kind: 'digest', digest, text: authFailure }),
      'message',
      'message',
      'message',
    ],
    [
      'the digest of a turn',
      makeMessage('m', 1, { kind: 'digest', digest }),
      'agent',
      'agent',
      'agent',
    ],
    [
      'the digest of a turn with changed files',
      makeMessage('m', 1, {
        digest: { ...digest, files: { changed: ['a.md'], added: [], deleted: [] } },
      }),
      'agent-with-changes',
      'agent-with-changes',
      'agent-with-changes',
    ],
  ])(
    'is correct in each tool activity mode for %s',
    (_name, message, compact, hidden, detailed) => {
      // Has to keep the order of the expected columns. The results differ between modes only for
      // steps, since chooseRenderer reads the mode nowhere else.
      const modes: ToolActivityMode[] = ['compact', 'hidden', 'detailed'];
      const drawn = modes.map((mode) => chooseRenderer(message, mode));
      expect(drawn).toEqual([compact, hidden, detailed]);
    },
  );
});
