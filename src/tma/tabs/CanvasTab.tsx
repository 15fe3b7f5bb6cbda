import { Bookmark } from 'lucide-react';
import { bookmarkSnippet, bookmarks, formatSource } from '../../chat/tools/bookmarks/bookmarks';
import { useStore } from '../../shell/kit/useStore';
import { findCanvas, type RecentCanvas } from '../recentCanvas';
import { showCanvas } from '../shell/showCanvas';
import { useTmaText } from '../useTmaText';
import { Row, Section } from './Row';

interface CanvasTabProps {
  recent: RecentCanvas[];
  /** The id of the canvas in the link that opened the Mini App. */
  requestedId: string | null;
  onDismiss: () => void;
  openInApp: (action: () => void) => void;
  openChat: (botId: string, threadId: string) => void;
  openRoom: (roomId: string, messageId: string) => void;
}

const maxBookmarks = 60;

export function CanvasTab({
  recent,
  requestedId,
  onDismiss,
  openInApp,
  openChat,
  openRoom,
}: CanvasTabProps) {
  const getText = useTmaText();
  const saved = useStore(bookmarks, (list) => list);
  return (
    <>
      {requestedId && !findCanvas(recent, requestedId) && (
        <p role="status" data-tma73-canvas-missing="">
          <button type="button" className="tma73-note" onClick={onDismiss}>
            {getText('Не нашли этот холст на телефоне — откройте ответ в чате.')}
          </button>
        </p>
      )}
      <Section title={getText('Недавнее в Canvas')} data-tma73-canvas-recent="">
        {recent.length === 0 ? (
          <p className="tma73-empty">
            {getText(
              'Здесь появятся страницы, схемы и таблицы из ответов. Нажмите «Открыть в Canvas» у ответа.',
            )}
          </p>
        ) : (
          <div className="tma73-cards">
            {recent.map((canvas) => (
              <button
                key={canvas.id}
                type="button"
                className={`tma73-card${canvas.id === requestedId ? ' is-selected' : ''}`}
                data-tma73-canvas={canvas.id}
                onClick={() => openInApp(() => showCanvas(canvas))}
              >
                <em>{canvas.kind.toUpperCase()}</em>
                <strong>{canvas.title || canvas.kind}</strong>
                <span>{getText('Открыть')}</span>
              </button>
            ))}
          </div>
        )}
      </Section>
      <Section title={getText('Закладки')} data-tma73-bookmarks="">
        {saved.length === 0 ? (
          <p className="tma73-empty">{getText('Закладок пока нет')}</p>
        ) : (
          <div className="tma73-list">
            {saved
              .slice(0, maxBookmarks)
              .map(({ id, botId, threadId, text, roomId, ...source }) => (
                <Row
                  key={id}
                  icon={Bookmark}
                  title={formatSource(source)}
                  small={bookmarkSnippet(text, 110)}
                  hasChevron
                  data-tma73-bookmark={id}
                  onClick={() => (roomId ? openRoom(roomId, id) : openChat(botId, threadId))}
                />
              ))}
          </div>
        )}
      </Section>
    </>
  );
}
