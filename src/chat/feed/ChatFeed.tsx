/*
 * Draws the scrolling message list of the selected thread. The engine's messages become rows,
 * `useMessageWindow` picks the rows to render, and `Rows` draws them with the divider for new
 * messages in between. Waiting messages stand either before the running answer or at the end of
 * the feed, and `firstDraft` decides which. While the thread is loading or empty, `FeedStart`
 * takes the place of the list.
 */
import { Fragment, memo, Suspense, useEffect, useLayoutEffect } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { ChatMessageItem } from '../message/ChatMessageItem';
import type { FeedRow } from '../message/feedRows';
import { useFeedRows } from '../message/useFeedRows';
import { EarlierMessages, SeekingNote } from './EarlierMessages';
import { FeedStart, useIsEmptyThread } from './FeedStart';
import { markTappedMessage } from './markTappedMessage';
import { NewMessagesDivider } from './NewMessagesDivider';
import { useHasQueuedMessages } from './useHasQueuedMessages';
import { useMessageWindow } from './useMessageWindow';
import { useUnseenMessages } from './useUnseenMessages';
import './ChatFeed.css';

/**
 * Both components come from the same module, so loading one also brings in the other.
 */
const FeedEnd = lazyNamed(() => import('./FeedEnd'), 'FeedEnd');
const OutboxList = lazyNamed(() => import('./FeedEnd'), 'OutboxList');

interface RowsProps {
  rows: FeedRow[];
  /** The messages of the outbox are shown before this row. */
  outboxKey: string | undefined;
  /**
   * The divider stands before the message with this id; null means no divider.
   */
  unseenId: string | null;
  unseenCount: number;
  dividerLeaving: boolean;
}

/**
 * `memo` skips the rendering while every prop is unchanged. The unseen state is therefore spread
 * into single props, so that a new object with the same values does not cause a render.
 */
const Rows = memo(function Rows(props: RowsProps) {
  const { rows, outboxKey, unseenId, unseenCount, dividerLeaving } = props;
  // `key` is taken out of the row because React reserves it and would not pass it on as a prop.
  // The row after the outbox is not drawn as continued, since the waiting messages now separate it
  // from the row above.
  return rows.map(({ key, ...row }) => (
    <Fragment key={key}>
      {key === outboxKey && (
        <Suspense fallback={null}>
          <OutboxList />
        </Suspense>
      )}
      {unseenId !== null && row.message?.id === unseenId && (
        <NewMessagesDivider count={unseenCount} leaving={dividerLeaving} />
      )}
      <ChatMessageItem {...row} isContinued={row.isContinued && key !== outboxKey} />
    </Fragment>
  ));
});

/** Shown if the thread has messages but all of them are hidden. */
function NothingShown() {
  const { t } = useI18n();
  const { engine } = useChat();
  const isBusy = useStore(engine, (state) => state.busy);
  const hasWaiting = useHasQueuedMessages();
  // A running turn or a waiting message means the chat is not empty, even though no row is
  // visible.
  if (isBusy || hasWaiting) return null;
  return (
    <EmptyState
      title={t('Сообщений пока нет')}
      description={t('Напишите первое сообщение — оно появится здесь.')}
    />
  );
}

/** The scrolling message list of the chat. */
export function ChatFeed() {
  const { engine, feed } = useChat();
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const messages = useStore(engine, (state) => state.selectedMessages);
  // `selectedLoading` counts only while there are no messages, so a thread that loads again keeps
  // its messages on screen.
  const isLoading = useStore(
    engine,
    (state) => state.loading || (state.selectedLoading && state.selectedMessages.length === 0),
  );
  const hasNoMessages = useIsEmptyThread();
  const isAtStart = isLoading || hasNoMessages;
  const rows = useFeedRows(messages);
  // `window` is the range of rendered rows here and hides the browser's global of that name.
  const { start, renderedRows, isAtEnd, window } = useMessageWindow(rows);
  const isFetching = useStore(feed.loading, (state) => state.isLoading);
  const unseen = useUnseenMessages(rows, isLoading);
  // A message that is sent during an answer is stored before it, so it also waits there.
  const hasWaiting = useHasQueuedMessages();
  // The first rendered row with a draft key marks where the waiting messages go. If nothing waits
  // or no such row is rendered, this is undefined and `FeedEnd` takes over the outbox, so it is
  // not shown twice.
  const firstDraft = hasWaiting ? renderedRows.find(({ draftKey }) => draftKey) : undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs again for each thread, so that it opens at its end
  useLayoutEffect(() => feed.open(!isAtStart), [feed, threadId, isAtStart]);
  // Runs again when the window object changes, so that the feed works with the current
  // `adjustRange`.
  useEffect(() => feed.connect(window.adjustRange), [feed, window]);
  useEffect(() => markTappedMessage(feed.ref.current), [feed]);

  return (
    <div
      className="chat-feed"
      data-thread574={threadId}
      aria-busy={isLoading || isFetching}
      ref={feed.ref}
    >
      <div className="chat-column">
        {isAtStart ? (
          <FeedStart isLoading={isLoading} />
        ) : (
          <>
            <SeekingNote />
            {rows.length === 0 && <NothingShown />}
            <EarlierMessages start={start} window={window} />
            <div className="message-list" data-window-start-seq62={start}>
              <Rows rows={renderedRows} outboxKey={firstDraft?.key} {...unseen} />
            </div>
            <Suspense fallback={null}>
              {isAtEnd && <FeedEnd hasOutbox={firstDraft === undefined} />}
            </Suspense>
            <div className="feed-foot" />
          </>
        )}
      </div>
    </div>
  );
}
