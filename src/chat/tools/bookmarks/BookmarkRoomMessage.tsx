/*
 * Renders the bookmark toggle of a room message. It uses the same stored list as the answers of
 * bots, but adds the room's id and title to the entry and reports each result as a toast.
 */
import { Bookmark } from 'lucide-react';
import type { Room, RoomMessage } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { showToast } from '../../../shell/kit/ToastHost';
import { readBookmarks, toggleBookmark, useIsBookmarked, writeBookmarks } from './bookmarks';

interface BookmarkRoomMessageProps {
  room: Pick<Room, 'id' | 'title'>;
  message: RoomMessage;
}

/** Adds a message of a room to the user's own bookmarks. The other members do not see this. */
export function BookmarkRoomMessage({ room, message }: BookmarkRoomMessageProps) {
  const { t } = useI18n();
  // The author's name goes into botName, the field that bookmarks of bot answers use for the bot.
  const { id, at, text, authorName: botName } = message;
  const isSaved = useIsBookmarked(id);
  const toggle = () => {
    // The room's id is stored as threadId and as roomId; the second one marks the entry as coming
    // from a room.
    const source = { botId: '', threadId: room.id, roomId: room.id, roomName: room.title };
    const bookmark = { id, ...source, botName, text, at, savedAt: Date.now() };
    // If writing fails, only the notice about missing space appears. Otherwise isSaved still holds
    // the value from before the click, so true means that the message was just removed.
    if (!writeBookmarks(toggleBookmark(readBookmarks(), bookmark))) {
      showToast(t('На этом устройстве нет места: полка не сохранится'));
    } else if (isSaved) showToast(t('Убрано с полки находок'));
    else
      showToast(
        `${t('Сохранено на полке находок')} · ${t('это видите только вы, под значком 🔖 вверху')}`,
      );
  };
  const label = isSaved ? t('Убрать с полки находок') : t('Сохранить на полку находок');
  return (
    <button
      type="button"
      className="r20a-msg__memory"
      aria-pressed={isSaved}
      aria-label={label}
      title={`${label} · ${t('это видите только вы, под значком 🔖 вверху')}`}
      onClick={toggle}
    >
      <Bookmark aria-hidden="true" fill={isSaved ? 'currentColor' : 'none'} />
    </button>
  );
}
