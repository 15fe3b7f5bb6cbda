/*
 * Renders the button that puts a room message on the device's bookmark list or takes it off again.
 * It holds no state of its own: the pressed look follows `useIsBookmarked`, while a press reads
 * the stored list, toggles the message in it and writes the result back.
 */
import { Bookmark } from 'lucide-react';
import type { Room, RoomMessage } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { showToast } from '../../../shell/kit/ToastHost';
import { readBookmarks, toggleBookmark, writeBookmarks } from './bookmarks';
import { useIsBookmarked } from './useBookmarks';

interface KeepForMeProps {
  room: Pick<Room, 'id' | 'title'>;
  message: RoomMessage;
}

/** Keeps a message of a room on the viewer's own shelf, of which the room learns nothing. */
export function KeepForMe({ room, message }: KeepForMeProps) {
  const { t } = useI18n();
  const { id, at, text, authorName: botName } = message;
  // Taken at render, before any press, so inside `toggle` a true value means that this press has
  // just removed the message.
  const isKept = useIsBookmarked(id);
  const toggle = () => {
    // Stored entries without a string `threadId` are dropped on reading, so the room's id fills
    // that field too. A room message has no bot, hence the empty `botId`.
    const place = { botId: '', threadId: room.id, roomId: room.id, roomName: room.title };
    const bookmark = { id, ...place, botName, text, at, savedAt: Date.now() };
    // The list is read at the time of the press, so bookmarks saved since the last render are
    // kept. A failed write is reported first, whichever way the toggle went.
    if (!writeBookmarks(toggleBookmark(readBookmarks(), bookmark))) {
      showToast(t('На этом устройстве нет места: полка не сохранится'));
    } else if (isKept) showToast(t('Убрано с полки находок'));
    else
      showToast(
        `${t('Сохранено на полке находок')} · ${t('это видите только вы, под значком 🔖 вверху')}`,
      );
  };
  const label = isKept ? t('Убрать с полки находок') : t('Сохранить на полку находок');
  return (
    <button
      type="button"
      className="r20a-msg__memory"
      aria-pressed={isKept}
      aria-label={label}
      title={`${label} · ${t('это видите только вы, под значком 🔖 вверху')}`}
      onClick={toggle}
    >
      <Bookmark aria-hidden="true" fill={isKept ? 'currentColor' : 'none'} />
    </button>
  );
}
