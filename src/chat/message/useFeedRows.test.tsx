/*
 * Tests which rows of the feed render, and what they show, while an answer streams in and becomes
 * a stored message. Each test mounts the rows over a test engine, sends engine frames through
 * `sendFrames` and then reads the page or the `drawn` list. That list is shared by the whole
 * module, so it must be emptied before the step that a test measures.
 */
import { act, cleanup, screen, waitFor } from '@testing-library/react';
import { memo, Profiler } from 'react';
import { afterEach, expect, it } from 'vitest';
import { makeMessage, runtime, textDelta } from '../../shell/engineState/testEngine';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { ChatMessageItem } from './ChatMessageItem';
import type { FeedRow } from './feedRows';
import { useFeedRows } from './useFeedRows';

afterEach(cleanup);

const question = makeMessage('m1', 1, { role: 'user', text: 'How long?', sendId: 's1' });

/**
 * Row keys in the order of their renders; a row that renders twice is listed twice.
 */
const drawn: string[] = [];

/**
 * `memo` skips a row whose props are unchanged, so a Profiler entry means that the row got new
 * props or that something inside it updated by itself. The key comes in again as `id`, because
 * React does not pass `key` on to a component.
 */
const WatchedRow = memo(function WatchedRow({ id, ...row }: Omit<FeedRow, 'key'> & { id: string }) {
  return (
    <Profiler id={id} onRender={(name) => drawn.push(name)}>
      <ChatMessageItem {...row} />
    </Profiler>
  );
});

function Rows() {
  const { engine } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  // Spreading the row lets `memo` compare its fields one by one. A single `row` prop would differ
  // whenever the row object was rebuilt, even with equal content.
  return useFeedRows(messages).map(({ key, ...row }) => <WatchedRow key={key} id={key} {...row} />);
}

async function showFeed() {
  const test = await createEngineWithMessages([
    question,
    makeMessage('m2', 2, { text: 'Long ago' }),
  ]);
  const { container } = renderInChat(<Rows />, makeChatParts(test));
  // The toolbars and the Markdown renderer load after the text.
  await waitFor(() => {
    // One toolbar for each of the two messages. Without this wait, a late load could render a row
    // in the middle of a test and add its key to `drawn`.
    expect(container.querySelectorAll('[data-message-tools-r17c]')).toHaveLength(2);
    expect(container.querySelector('[data-md-plain-seq62]')).toBeNull();
  });
  // Emits the frames first and then draws, all inside `act`, so that React has applied the updates
  // before a test looks at the page.
  const sendFrames = (...frames: Parameters<typeof test.page.emit>) =>
    act(async () => {
      test.page.emit(...frames);
      test.page.drawFrame();
    });
  // Forgets the renders of the first mount.
  drawn.length = 0;
  return { sendFrames };
}

it('renders only the growing row while an answer streams in', async () => {
  const { sendFrames } = await showFeed();
  await sendFrames(runtime('turn.started'), textDelta('One'));
  // The first delta adds the row `i1`, which changes the list of rows. Only the later deltas,
  // which just lengthen the text, are measured.
  drawn.length = 0;
  await sendFrames(textDelta(' word'));
  await sendFrames(textDelta(' more'));
  expect(screen.getByText('One word more')).toBeTruthy();
  // The set ignores how often the row was drawn: two deltas may list `i1` twice, but `m1` or `m2`
  // would fail the test.
  expect(new Set(drawn)).toEqual(new Set(['i1']));
});

it('renders only the last two rows when a message arrives', async () => {
  const { sendFrames } = await showFeed();
  const message = makeMessage('m3', 3, { text: 'And now' });
  await sendFrames({ type: 'message', threadId: 'a-main', message, patch: false });
  // The previous message renders too, because only the newest message always shows its toolbar.
  expect(new Set(drawn)).toEqual(new Set(['m2', 'm3']));
});

it('keeps the page elements of a streamed answer when it is finished', async () => {
  const { sendFrames } = await showFeed();
  await sendFrames(runtime('turn.started'), textDelta('Two days'));
  const growing = screen.getByText('Two days');
  expect(screen.getByRole('img', { name: 'Response continues' })).toBeTruthy();

  // The `itemId` equals the key of the growing row, `i1`, which ties the stored message to the row
  // already on the page.
  const message = makeMessage('m3', 3, { text: 'Two days', itemId: 'i1', turnId: 't1' });
  await sendFrames({ type: 'message', threadId: 'a-main', message, patch: false });
  await sendFrames(runtime('turn.completed'));
  // `toBe` compares the element itself, so a new element with the same text would fail. The next
  // check shows that the kept element now belongs to `m3`.
  expect(screen.getByText('Two days')).toBe(growing);
  expect(growing.closest('article')?.id).toBe('message-m3');
  expect(screen.queryByRole('img', { name: 'Response continues' })).toBeNull();
});

it('hides Regenerate, Fork chat and Second opinion while the bot is working', async () => {
  const { sendFrames } = await showFeed();
  const listTools = () =>
    [...document.querySelectorAll('#message-m3 .msg-r17c__btn')].map((tool) => tool.ariaLabel);
  await sendFrames(runtime('turn.started'), textDelta('Two days'));
  const message = makeMessage('m3', 3, { text: 'Two days', itemId: 'i1', turnId: 't1' });
  // The answer is stored but its turn is still open, so the bot counts as working until
  // `turn.completed`.
  await sendFrames({ type: 'message', threadId: 'a-main', message, patch: false });
  const always = [
    'Helpful reply',
    'Bad reply',
    'Reply to this message',
    'Copy message',
    'More message actions',
  ];
  expect(listTools()).toEqual([...always, 'Save to bookmarks']);
  await sendFrames(runtime('turn.completed'));
  // The order counts too: "Second opinion" comes in before the bookmark button, the other two
  // after it.
  expect(listTools()).toEqual([
    ...always,
    'Second opinion',
    'Save to bookmarks',
    'Regenerate',
    'Fork chat',
  ]);
});

it('hides a digest while it streams in', async () => {
  const { sendFrames } = await showFeed();
  await sendFrames(runtime('turn.started'), textDelta('  [DIGEST] read two files'));
  // `queryByText` returns null if nothing matches, where `getByText` would throw. The leading
  // spaces in the delta check that the marker is found behind white space too.
  expect(screen.queryByText(/two files/)).toBeNull();
});
