import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import type { RowWindow } from './rowWindow';

interface EarlierMessagesProps {
  /** How many loaded rows come before the first rendered one. */
  start: number;
  window: RowWindow;
}

/** A button that shows earlier messages. They also load when the reader scrolls to the top. */
export function EarlierMessages({ start, window }: EarlierMessagesProps) {
  const { t } = useI18n();
  const { engine, feed } = useChat();
  const hasMore = useStore(engine, (state) => state.selectedHasEarlier);
  const isLoading = useStore(feed.loading, (state) => state.isLoading);
  if (start === 0 && !hasMore) return null;
  return (
    <Button
      variant="ghost"
      size="sm"
      className="window-more-seq62"
      data-window-more-seq62={start}
      aria-busy={isLoading}
      onClick={window.showEarlier}
    >
      {isLoading && <Spinner />}
      {/* The label contains no number, because it is unknown how many earlier messages the engine has. */}
      {hasMore
        ? t('Показать ранние сообщения')
        : t('Показать ранние сообщения ({value0})', { value0: start })}
    </Button>
  );
}

/** Shown while older messages are loading because the reader has jumped to one of them. */
export function SeekingNote() {
  const { t } = useI18n();
  const { feed } = useChat();
  const isSeeking = useStore(feed.loading, (state) => state.isSeeking);
  return (
    <div className="feed-seeking" role="status">
      {isSeeking && (
        <span>
          <Spinner />
          {t('Ищем сообщение в начале чата…')}
        </span>
      )}
    </div>
  );
}
