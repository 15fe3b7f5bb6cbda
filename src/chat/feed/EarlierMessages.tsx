import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import type { RowWindow } from './rowWindow';

interface EarlierMessagesProps {
  /** How many of the loaded rows stand above the first one in the page. */
  start: number;
  window: RowWindow;
}

/** The way to what was said before. It also comes by itself when the reader scrolls there. */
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
      {/* Nobody knows how many the engine still has. */}
      {hasMore
        ? t('Показать ранние сообщения')
        : t('Показать ранние сообщения ({value0})', { value0: start })}
    </Button>
  );
}

/** Somebody waits for an old message that has to be loaded first. */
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
