import { Bookmark } from 'lucide-react';
import type { RoomMessage } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { showToast } from '../../../shell/kit/ToastHost';
import { readBookmarks, toggleBookmark, writeBookmarks } from './bookmarks';
import { useIsBookmarked } from './useBookmarks';

interface KeepForMeProps {
  roomId: string;
  message: RoomMessage;
}

/** Keeps a message of a room on the viewer's own shelf, of which the room learns nothing. */
export function KeepForMe({ roomId, message }: KeepForMeProps) {
  const { t } = useI18n();
  const { id, at, text, authorName: botName } = message;
  const isKept = useIsBookmarked(id);
  const toggle = () => {
    const place = { botId: '', threadId: roomId, roomId };
    const bookmark = { id, ...place, botName, text, at, savedAt: Date.now() };
    if (!writeBookmarks(toggleBookmark(readBookmarks(), bookmark))) {
      showToast(t('На этом устройстве нет места: полка не сохранится'));
    } else if (isKept) showToast(t('Убрано с полки находок'));
    else
      showToast(
        `${t('Сохранено на полке находок')} · ${t('это видите только вы, в меню диалогов с ботами')}`,
      );
  };
  const label = isKept ? t('Убрать с полки находок') : t('Сохранить на полку находок');
  return (
    <button
      type="button"
      className="r20a-msg__memory"
      aria-pressed={isKept}
      aria-label={label}
      title={`${label} · ${t('это видите только вы, в меню диалогов с ботами')}`}
      onClick={toggle}
    >
      <Bookmark aria-hidden="true" fill={isKept ? 'currentColor' : 'none'} />
    </button>
  );
}
