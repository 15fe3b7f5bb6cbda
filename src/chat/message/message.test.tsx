/*
 * Renders parts of a message in a test chat and checks what a reader sees and can press. A test
 * usually creates an engine with its messages, turns it into chat parts and passes these to
 * renderInChat. Handlers are mocks, so that their calls can be compared. Whole messages are
 * awaited with the find queries, because some of their parts load later.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { OutboxItem } from '../../composer';
import { omitUndefined } from '../../engine/records/copyFields';
import { normalizeLease } from '../../engine/records/lease';
import { formatDay } from '../../i18n/formatTime';
import { makeMessage } from '../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { ActivityMessage } from './ActivityMessage';
import { ChatMessageItem } from './ChatMessageItem';
import { DayDivider } from './DayDivider';
import { FailedAnswerNote } from './FailedAnswerNote';
import { MessageTime } from './MessageTime';
import { QueuedMessage } from './QueuedMessage';

// Elements left in the document would also be found by the next test, and a getBy query throws
// when it finds several.
afterEach(cleanup);

const step = (name: string, failed = false) =>
  makeMessage('m', 1, { kind: 'activity', activity: { name, failed } });

it('shows the button "Connect AI" for a step that failed because of a missing sign-in', async () => {
  const onConnectAI = vi.fn();
  const message = step('Error: you are not logged in. Please sign in again.', true);
  const parts = makeChatParts(await createEngineWithMessages([]));
  renderInChat(<ActivityMessage message={message} onConnectAI={onConnectAI} />, parts);
  // ActivityMessage is imported directly here and not through lazyNamed, so the button can be
  // looked up without waiting.
  fireEvent.click(screen.getByRole('button', { name: 'Connect AI →' }));
  expect(onConnectAI).toHaveBeenCalledOnce();
});

/**
 * Only plan.pdf counts as uploaded: at index 0 the spread adds the uploaded file, while at index 1
 * it spreads false, which adds nothing. This is why one "File uploaded" image is expected below.
 */
const item: OutboxItem = {
  id: 7,
  sendId: 's7',
  botId: 'a',
  threadId: 'a-main',
  text: 'On my way',
  createdAt: 1,
  status: 'failed',
  attempts: 3,
  nextAttemptAt: 0,
  lastError: 'The file is too large.',
  attachments: ['plan.pdf', 'photo.png'].map((name, at) => ({
    uploadId: name,
    name,
    type: '',
    size: 1,
    lastModified: 0,
    blob: new Blob(),
    ...(at === 0 && { uploaded: { kind: 'file', name, path: name } }),
  })),
};

it('offers to retry or cancel a failed message, but not one that is being sent', async () => {
  const parts = makeChatParts(await createEngineWithMessages([]));
  const [onRetry, onCancel] = [vi.fn(), vi.fn()];
  const show = (status: OutboxItem['status']) => (
    <QueuedMessage item={{ ...item, status }} onRetry={onRetry} onCancel={onCancel} />
  );
  renderInChat(show('failed'), parts);
  expect(screen.getByRole('alert').textContent).toBe('The file is too large.');
  expect(screen.getAllByRole('img', { name: 'File uploaded' })).toHaveLength(1);
  fireEvent.click(screen.getByRole('button', { name: 'Retry sending message' }));
  fireEvent.click(screen.getByRole('button', { name: 'Cancel queued message' }));
  // Each handler was called once, with the id 7 as its only argument.
  expect([onRetry.mock.calls, onCancel.mock.calls]).toEqual([[[7]], [[7]]]);

  // Without this the failed version would stay in the document, and its buttons would be found by
  // the last check.
  cleanup();
  renderInChat(show('sending'), parts);
  expect(screen.getByRole('status').textContent).toBe('Sending…');
  expect(screen.queryByRole('button')).toBeNull();
});

it('sends the question of a failed answer again, also after later messages', async () => {
  const messages = [
    makeMessage('q1', 1, { role: 'user', text: 'First?' }),
    makeMessage('a1', 2, { text: 'It broke off.', hasFailed: true }),
    makeMessage('q2', 3, { role: 'user', text: 'Second?' }),
    makeMessage('a2', 4),
  ];
  const quickSend = vi.fn(async () => true);
  const parts = makeChatParts(await createEngineWithMessages(messages));
  const sending = { ...parts.sending, quickSend };
  // This is a1, the failed answer. It is read from the engine state because messageFacts compares
  // messages there by identity.
  const failed = parts.engine.get().selectedMessages[1];
  renderInChat(<ChatMessageItem as="message" message={failed} isContinued={false} />, {
    ...parts,
    sending,
  });
  fireEvent.click(await screen.findByRole('button', { name: 'Retry' }));
  // The text has to be that of q1, the question before the failed answer, and not that of q2, the
  // latest one.
  expect(quickSend).toHaveBeenCalledExactlyOnceWith('First?');
});

it('explains an empty message as a service card', async () => {
  const message = makeMessage('m', 1, { text: '' });
  const parts = makeChatParts(await createEngineWithMessages([message]));
  // The renderer is passed in directly, so chooseRenderer has no part in this test.
  renderInChat(<ChatMessageItem as="message" message={message} isContinued={false} />, parts);
  expect(await screen.findByText(/sent a service card/)).toBeTruthy();
});

it('shows "No model was connected" in place of a sign-in error', async () => {
  const message = makeMessage('m', 1, { text: 'Error: you are not logged in. Sign in again.' });
  const parts = makeChatParts(await createEngineWithMessages([message]));
  renderInChat(<ChatMessageItem as="message" message={message} isContinued={false} />, parts);
  // Waiting for the note has to come first. The check for the missing error text could otherwise
  // pass before the message is complete.
  expect(await screen.findByText('No model was connected')).toBeTruthy();
  expect(screen.queryByText(/not logged in/)).toBeNull();
});

// Months count from 0, so the first row is 20 May 2026. The weekday is expected only for a date
// less than a week ago, and the year only if it is not the current one.
it.each([
  [2026, 4, 20, 'Today'],
  [2026, 4, 19, 'Yesterday'],
  [2026, 4, 14, 'Thursday, May 14'],
  [2026, 0, 2, 'January 2'],
  [2025, 11, 31, 'December 31, 2025'],
])('formats the date %i-%i-%i', (year, month, date, name) => {
  // Five past midnight shows that calendar days count and not hours: 19 May at 23:59 is six
  // minutes earlier and still has to be "Yesterday".
  const now = new Date(2026, 4, 20, 0, 5).getTime();
  expect(formatDay(new Date(year, month, date, 23, 59).getTime(), now)).toBe(name);
});

// Each row gives the extra message fields, the shared access of the bot and the exact buttons
// expected. A paused bot offers no retry, but the same error code does once the status is active
// again.
it.each([
  ["the user's own spending limit", {}, undefined, ['Spending and limits', 'Retry']],
  ['expired access to a shared bot', { loanCode: 'ERR_LEASE_EXPIRED_READONLY' }, null, []],
  ['a pause of the shared bot', { loanCode: 'ERR_GRANT_PAUSED' }, { status: 'paused' }, []],
  [
    'a pause of the shared bot that is over',
    { loanCode: 'ERR_GRANT_PAUSED' },
    { status: 'active' },
    ['Retry'],
  ],
  [
    'the used-up limit of a shared bot',
    { loanCode: 'ERR_CAP_EXCEEDED' },
    { status: 'active', cap_unit: 'tokens', cap_amount: 1000, usage_pct: 100 },
    [],
  ],
])(
  'offers only useful buttons after an answer was stopped by %s',
  async (_, more, shared, names) => {
    const question = makeMessage('q', 1, { role: 'user', text: 'Hello' });
    // Every case is an answer stopped by a cap. What tells them apart is the code added from the
    // row, and the user's own limit has none.
    const end = {
      role: 'bot',
      text: 'It ends here.',
      hasFailed: true,
      stoppedByCap: true,
    } as const;
    const message = makeMessage('m', 2, { ...end, ...more });
    const parts = makeChatParts(await createEngineWithMessages([question, message]));
    const state = parts.engine.get();
    // Neither undefined nor null reaches normalizeLease; both pass through as they are.
    const lease = shared && normalizeLease(shared);
    const selectedBot = state.selectedBot && {
      ...state.selectedBot,
      ...omitUndefined({ shared: lease }),
    };
    // Has to be set before rendering, so that the component reads the selected bot with the shared
    // access of this case.
    vi.spyOn(parts.engine, 'get').mockReturnValue({ ...state, selectedBot });
    // A retry is passed in every case, so a missing "Retry" button comes from the reason for the
    // stop and not from a missing question.
    renderInChat(<FailedAnswerNote retry={{ question, isLast: true }} {...message} />, parts);
    // The query returns an empty list if there is no button, where getAllByRole would throw.
    expect(screen.queryAllByRole('button').map(({ textContent }) => textContent)).toEqual(names);
  },
);

// A Date holds at most 8.64e15 milliseconds, so 9e15 gives an invalid date, and formatting that
// with Intl throws. Zero is a valid date but counts as no time here.
it.each([0, 9e15])('shows messages without a time if it is %s', async (at) => {
  const { container } = renderInChat(
    <>
      <DayDivider at={at} />
      <MessageTime at={at} />
      <MessageTime at={at} workedMs={5} />
      <QueuedMessage item={{ ...item, createdAt: at }} onRetry={vi.fn()} onCancel={vi.fn()} />
    </>,
    makeChatParts(await createEngineWithMessages([])),
  );
  expect(screen.getByText('On my way')).toBeTruthy();
  // None of the four elements may show a time, while the text of the queued message has to remain.
  expect(container.querySelector('time')).toBeNull();
});
