import { Bookmark } from 'lucide-react';
import { bookmarkSnippet, bookmarks, sourceOf } from '../../chat/tools/bookmarks/bookmarks';
import { useStore } from '../../shell/kit/useStore';
import { useTmaText } from '../phrases';
import { findCanvas, type RecentCanvas } from '../recentCanvas';
import { showCanvas } from '../shell/showCanvas';
import { Row, Section } from './Row';

interface CanvasTabProps {
  recent: RecentCanvas[];
  /** The canvas that a link into the Mini App named. */
  wanted: string | null;
  onForget: () => void;
  openInApp: (action: () => void) => void;
  openChat: (botId: string, threadId: string) => void;
  openRoom: (roomId: string, messageId: string) => void;
}

const mostBookmarks = 60;

export function CanvasTab({
  recent,
  wanted,
  onForget,
  openInApp,
  openChat,
  openRoom,
}: CanvasTabProps) {
  const say = useTmaText();
  const saved = useStore(bookmarks, (list) => list);
  return (
    <>
      {wanted && !findCanvas(recent, wanted) && (
        <p role="status" data-tma73-canvas-missing="">
          <button type="button" className="tma73-note" onClick={onForget}>
            {say('Не нашли этот холст на телефоне — откройте ответ в чате.')}
          </button>
        </p>
      )}
      <Section title={say('Недавнее в Canvas')} data-tma73-canvas-recent="">
        {recent.length === 0 ? (
          <p className="tma73-empty">
            {say(
              'Здесь появятся страницы, схемы и таблицы из ответов. Нажмите «Открыть в Canvas» у ответа.',
            )}
          </p>
        ) : (
          <div className="tma73-cards">
            {recent.map((canvas) => (
              <button
                key={canvas.id}
                type="button"
                className={`tma73-card${canvas.id === wanted ? ' is-selected' : ''}`}
                data-tma73-canvas={canvas.id}
                onClick={() => openInApp(() => showCanvas(canvas))}
              >
                <em>{canvas.kind.toUpperCase()}</em>
                <strong>{canvas.title || canvas.kind}</strong>
                <span>{say('Открыть')}</span>
              </button>
            ))}
          </div>
        )}
      </Section>
      <Section title={say('Закладки')} data-tma73-bookmarks="">
        {saved.length === 0 ? (
          <p className="tma73-empty">{say('Закладок пока нет')}</p>
        ) : (
          <div className="tma73-list">
            {saved
              .slice(0, mostBookmarks)
              .map(({ id, botId, threadId, text, roomId, ...source }) => (
                <Row
                  key={id}
                  icon={Bookmark}
                  title={sourceOf(source)}
                  small={bookmarkSnippet(text, 110)}
                  isWay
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
