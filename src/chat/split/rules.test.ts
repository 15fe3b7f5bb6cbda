/*
 * Checks the rules of the split view as plain functions, without rendering anything. The cases go
 * from the widths of the columns and the layout of the stage to the choice, storage and listing of
 * the second thread. The rest covers the question behind an answer, the request for a second
 * opinion and the messages that the pane shows. Bots, threads and messages are built once and
 * shared by the tests that follow them.
 */
import { expect, it } from 'vitest';
import { makeBot, makeMessage, makeThread } from '../../shell/engineState/testEngine';
import { isFeedMessage } from './paneRows';
import { questionOfMessage } from './questionOfMessage';
import { opinionBotOrder, quoteQuestion, secondOpinionRequest } from './secondOpinion';
import {
  defaultSplitTarget,
  formatSplitOptionValue,
  parseSplitOptionValue,
  parseStoredSplitTarget,
  splitThreadOptions,
} from './splitTargets';
import { clampSplitRatio, computeStageLayout } from './stageLayout';

// At 1000 px the limits 0.38 and 0.62 leave each column at least 380 px. Two such columns need 760
// px, so at 700 px the wanted ratio is ignored and both get half, as they do for NaN.
it.each([
  [0.9, 700, 0.5],
  [0.9, 1000, 0.62],
  [0, 1000, 0.38],
  [0.45, 1000, 0.45],
  [Number.NaN, 1000, 0.5],
])('limits the split ratio %f at a width of %i px to %f', (ratio, width, share) => {
  expect(clampSplitRatio(ratio, width)).toBeCloseTo(share);
});

/**
 * The facts that each case starts from. A row names just the values that differ, and the result is
 * compared only in the fields it lists.
 */
const wide = {
  viewport: 1200,
  stageWidth: 900,
  isSplit: true,
  isCanvasOpen: false,
  isCanvasExpanded: false,
  ratio: 0.5,
  canvasWidth: null,
};

// The wanted 800 px are cut to 540, which leaves the chat 360 of the 900 px. At a viewport of 1023
// px the canvas becomes a sheet, and there its expanded state does not hide the chat.
it.each([
  ['two chats', {}, { mode: 'split', isCanvasSheet: false }],
  [
    'a canvas in place of the second chat',
    { isCanvasOpen: true },
    { mode: 'canvas', canvasWidth: 432 },
  ],
  [
    'a canvas limited by the minimum width of the chat',
    { isCanvasOpen: true, canvasWidth: 800 },
    { canvasWidth: 540 },
  ],
  [
    'an expanded canvas without the chat',
    { isCanvasOpen: true, isCanvasExpanded: true },
    { isChatHidden: true },
  ],
  [
    'a canvas as a sheet in a narrow window',
    { viewport: 1023, isSplit: false, isCanvasOpen: true, isCanvasExpanded: true },
    { mode: 'single', isCanvasSheet: true, isChatHidden: false },
  ],
])('computes the layout for %s', (_name, facts, layout) => {
  expect(computeStageLayout({ ...wide, ...facts })).toMatchObject(layout);
});

/**
 * The archived thread stands first and the one with the late `updatedAt` last, so that neither
 * filtering nor sorting can be left out unnoticed.
 */
const threads = [
  makeThread('a-old', { archivedAt: 1 }),
  makeThread('a-2'),
  makeThread('a-3', { updatedAt: 9 }),
];
const a = makeBot('a', { tasks: threads });
const b = makeBot('b');

// With a-main open, a-2 is chosen although the option list below puts a-3 before it: the default
// follows the order of the bot's threads.
it.each([
  ['the main thread of another bot', [a, b], 'a-main', 'b-main'],
  ['another thread of the only bot', [a], 'a-main', 'a-2'],
  ['a thread that is neither archived nor open', [a], 'a-2', 'a-3'],
  ['the open thread if there is no other', [b], 'b-main', 'b-main'],
])('opens the split view with %s', (_name, bots, selected, threadId) => {
  const selection = { botId: bots[0]?.id ?? '', threadId: selected };
  expect(defaultSplitTarget(bots, selection)?.threadId).toBe(threadId);
});

// A missing thread falls back to the main thread of its bot, but a missing bot leaves no target.
// Broken JSON such as '{' must give undefined and not throw.
it.each([
  ['{"botId":"a","threadId":"a-2"}', 'a-2'],
  ['{"botId":"a","threadId":"gone"}', 'a-main'],
  ['{"botId":"gone","threadId":"a-2"}', undefined],
  ['{"botId":"a"}', undefined],
  ['null', undefined],
  ['{', undefined],
  [null, undefined],
])('restores the stored split target %s as the thread %s', (stored, threadId) => {
  expect(parseStoredSplitTarget(stored, [a, b])?.threadId).toBe(threadId);
});

it('offers the main chat of each bot, then its threads, the newest first', () => {
  const options = splitThreadOptions([a, b], 'Main');
  expect(options.map(({ label }) => label)).toEqual(['a · Main', 'a · a-3', 'a · a-2', 'b · Main']);
  const last = { botId: 'b', threadId: 'b-main' };
  expect(parseSplitOptionValue(formatSplitOptionValue(last))).toEqual(last);
  // A value without a bot id is refused.
  expect(parseSplitOptionValue('::b-main')).toBeNull();
});

const file = '<attached-file path="/x/1" name="plan.txt"></attached-file>';
/**
 * The blank message lies between 'second' and the answer, so the search backwards has to skip it.
 * The branch names q1 as its parent, which wins over the nearer q2, and its question comes back as
 * the raw text with the file tag.
 */
const messages = [
  makeMessage('q1', 1, { role: 'user', text: 'plan ⟦📎 plan.txt⟧', rawText: `plan ${file}` }),
  makeMessage('q2', 2, { role: 'user', text: 'second' }),
  makeMessage('blank', 3, { role: 'user', text: ' ' }),
  makeMessage('answer', 4),
  makeMessage('branch', 5, { parentId: 'q1' }),
];

// Nothing precedes q1, so it has no question. For an unknown id the index is -1, which is raised
// to 0 so that no messages are searched.
it.each([
  ['answer', 'second'],
  ['branch', `plan ${file}`],
  ['q1', undefined],
  ['gone', undefined],
])('finds for the message "%s" the question "%s"', (id, question) => {
  expect(questionOfMessage(messages, id)).toBe(question);
});

it('asks for a second opinion with the same question and titles the thread after it', () => {
  // The question is only trimmed at its ends, while the title also joins the lines and leaves out
  // the file tag.
  const question = ` compare\n  both ${file} `;
  expect(secondOpinionRequest(900, 'b', question, 'en')).toEqual({
    mode: 'sheet',
    botId: 'b',
    question: question.trim(),
    title: 'Second opinion: compare both',
  });
  expect(quoteQuestion(question)).toBe('compare\n  both ⟦📎 plan.txt⟧');
  // The 60 letters are cut to 47 and an ellipsis, 48 characters in all.
  const long = secondOpinionRequest(1100, 'b', 'x'.repeat(60), 'ru');
  expect(long).toMatchObject({ mode: 'split', title: `Второе мнение: ${'x'.repeat(47)}…` });
  expect(secondOpinionRequest(1100, 'b', ' ', 'en')).toBeNull();
  // The bot that is passed moves to the end but is still offered.
  expect(opinionBotOrder([a, b], 'a').map(({ id }) => id)).toEqual(['b', 'a']);
});

// The first row shows that makeMessage brings its own text, so the last two are rejected for their
// kind and flag, not for lack of content.
it.each([
  [{}, true],
  [{ text: '' }, false],
  [{ text: '', html: { html: '<p>' } }, true],
  [{ text: '', card: { title: 'May I?', subtitle: '', options: [] } }, true],
  [{ kind: 'activity' }, false],
  [{ helperIntro: true as const }, false],
])('decides whether the pane shows %j: %s', (values, isShown) => {
  expect(isFeedMessage(makeMessage('m', 1, values))).toBe(isShown);
});
