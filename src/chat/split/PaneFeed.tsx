/*
 * Renders the scrolling message list of the second chat. Messages and draft keys from the pane's
 * engine view are turned into rows, and each row becomes a `PaneMessage`. When there are no rows,
 * a placeholder for loading, an empty chat or a failed load takes their place. The feed also
 * creates the object that keeps it scrolled to the bottom and hands it to the parent through the
 * `follower` ref.
 */
import { type RefObject, useEffect, useMemo, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Skeleton } from '../../shell/kit/Skeleton';
import { type BottomFollower, stickToBottom } from '../../shell/kit/stickToBottom';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { PaneMessage } from './PaneMessage';
import type { PaneParts } from './paneParts';
import { buildPaneRows, joinDraftKeys } from './paneRows';

/** Replaces the messages while they load, if they failed to load, or if there are none. */
function NoMessages({ parts: { view, target } }: { parts: PaneParts }) {
  const { t } = useI18n();
  const isLoading = useStore(view, (state) => state.selectedLoading || state.loading);
  // Only a missing entry counts as not loaded, so a loaded chat without messages gets the empty
  // text and not the retry button. The loading check comes first, because the entry is also
  // missing during a first load.
  const isLoaded = useStore(view, (state) => state.threadsSeq70[target.threadId] !== undefined);
  if (isLoading) return <Skeleton label={t('Загружаем чат…')} />;
  if (isLoaded) {
    return (
      <p className="split-pane-seq70__empty">{t('Пока пусто — отправьте первое сообщение.')}</p>
    );
  }
  return (
    <UnavailableState
      description={t('Чат не загрузился. Проверьте связь и повторите.')}
      onRetry={() => void view.loadThread(target.botId, target.threadId)}
    />
  );
}

/**
 * The paragraph stays in the page even when it is empty, because screen readers announce text that
 * changes inside an existing status region more reliably than a region that is added with its
 * text.
 */
function ReplyingNote({ parts: { view } }: { parts: PaneParts }) {
  const { t } = useI18n();
  // The note yields to visible writing: an unfinished stream part with text "Hi" hides it, while
  // an empty part, or one that is done, leaves it shown for as long as the engine is busy.
  const isWaiting = useStore(
    view,
    (state) => state.busy && !state.selectedStream.some(({ text, done }) => text && !done),
  );
  return (
    <p className="split-pane-seq70__replying" role="status">
      {isWaiting && <span>{t('Бот отвечает…')}</span>}
    </p>
  );
}

interface PaneFeedProps {
  parts: PaneParts;
  isSameChat: boolean;
  follower: RefObject<BottomFollower | null>;
}

export function PaneFeed({ parts, isSameChat, follower }: PaneFeedProps) {
  const { t } = useI18n();
  const { view, target } = parts;
  const feed = useRef<HTMLDivElement>(null);
  const messages = useStore(view, (state) => state.selectedMessages);
  const hasEarlier = useStore(view, (state) => state.selectedHasEarlier);
  // Only the keys are needed to build rows; `PaneText` looks up the growing text of a draft by its
  // key.
  const drafts = useStore(view, (state) => joinDraftKeys(state.selectedStream));
  // biome-ignore lint/correctness/useExhaustiveDependencies: `t` is new in another time zone, where the days begin at other times
  const rows = useMemo(
    () => buildPaneRows(messages, drafts, isSameChat, Date.now()),
    [messages, drafts, isSameChat, t],
  );

  // The parent calls `scrollToBottom` on this object after a send, so the ref must be set while
  // the feed is mounted. `stop` is passed on without its object and runs as the cleanup, so it
  // must work without `this`.
  useEffect(() => {
    if (!feed.current) return;
    const bottomFollower = stickToBottom(feed.current);
    follower.current = bottomFollower;
    return bottomFollower.stop;
  }, [follower]);

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling chat must be reachable by keyboard
    <div ref={feed} className="split-pane-seq70__feed" tabIndex={0}>
      <div className="split-pane-seq70__column">
        {hasEarlier && !isSameChat && (
          <Button
            variant="ghost"
            size="sm"
            className="split-pane-seq70__whole"
            onClick={() => view.selectThread(target.botId, target.threadId)}
          >
            {t('Открыть весь чат слева')}
          </Button>
        )}
        {rows.length === 0 && <NoMessages parts={parts} />}
        {rows.map(({ key, as: _as, ...row }) => (
          <PaneMessage key={key} parts={parts} {...row} />
        ))}
        <ReplyingNote parts={parts} />
      </div>
    </div>
  );
}
