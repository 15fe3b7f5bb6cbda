/*
 * Renders the bookmark toggle of an answer. A click builds a bookmark from the message and its
 * thread, toggles it in the stored list and writes the list back; the pressed look comes from
 * useIsBookmarked.
 */
import { Bookmark } from 'lucide-react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useMobileV4 } from '../../../shell/device/useMobileV4';
import { showToast } from '../../../shell/kit/ToastHost';
import { useChat } from '../../ChatParts';
import { getDisplayText } from '../../message/displayText';
import { readBookmarks, toggleBookmark, useIsBookmarked, writeBookmarks } from './bookmarks';
import './bookmarks.css';

export interface BookmarkButtonProps {
  message: Message;
  botId: string;
  threadId: string;
  botName: string;
}

/** Adds an answer to the bookmarks or removes it. */
export function BookmarkButton({ message, botId, threadId, botName }: BookmarkButtonProps) {
  const { t } = useI18n();
  const { engine } = useChat();
  const isPhone = useMobileV4();
  const { id, at } = message;
  const text = getDisplayText(message);
  const isSaved = useIsBookmarked(id);
  // An answer without visible text or without a thread cannot be bookmarked. The check stands
  // below the hooks because React needs them to run in the same order on every render.
  if (!threadId || !text.trim()) return null;

  const toggle = () => {
    // The bookmark carries its own copy of the text and the names, so the list can show it without
    // the message. The stored list is read at the click, not at the render, so that recent changes
    // are kept.
    const bookmark = { id, botId, threadId, botName, text, at, savedAt: Date.now() };
    if (!writeBookmarks(toggleBookmark(readBookmarks(), bookmark))) {
      engine.setNotice(t('На этом устройстве нет места: полка не сохранится'));
    } else if (isPhone) {
      // On phones this button is hidden and the menu clicks it, so a toast confirms the change.
      showToast(isSaved ? t('Убрано с полки находок') : t('Сохранено на полке находок'));
    }
  };
  // The label names what the next click does, not the present state.
  const label = isSaved ? t('Убрать с полки находок') : t('Сохранить на полку находок');
  return (
    <button
      type="button"
      className={isSaved ? 'msg-r17c__btn bookmark-seq69 is-saved' : 'msg-r17c__btn bookmark-seq69'}
      data-bookmark-seq69={id}
      aria-pressed={isSaved}
      aria-label={label}
      title={label}
      onClick={toggle}
    >
      <Bookmark aria-hidden="true" fill={isSaved ? 'currentColor' : 'none'} />
    </button>
  );
}
