/*
 * Shows the saved bookmarks in a dialog with a search field and lets the user open, copy or remove
 * each one. The list comes from the bookmark store through useBookmarks, so a removal goes through
 * the store and returns as a new list. Query and copy mark are local and are lost when the panel
 * closes.
 */
import { Copy, Search, X } from 'lucide-react';
import { useLayoutEffect, useState } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import { formatTime } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { CopyLabel } from '../../../shell/kit/CopyLabel';
import { IconButton } from '../../../shell/kit/IconButton';
import { Row } from '../../../shell/kit/Row';
import { useLayer } from '../../../shell/kit/useLayer';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import {
  type Bookmark,
  bookmarkSnippet,
  formatSource,
  readBookmarks,
  searchBookmarks,
  useBookmarks,
  writeBookmarks,
} from './bookmarks';
import { openBookmark } from './openBookmark';
import '../../../shell/kit/SearchLine.css';

export interface BookmarksPanelProps {
  onClose: () => void;
}

/**
 * How long, in milliseconds, the copy button shows that the text was copied.
 */
const COPIED_MS = 1400;

/**
 * A time of 0 means that there is no date to show; formatting it would print a day in 1970 or just
 * before.
 */
const formatDate = (at: number) => (at === 0 ? '' : formatTime(at, { dateStyle: 'medium' }));

export function BookmarksPanel({ onClose }: BookmarksPanelProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const list = useBookmarks();
  const [query, setQuery] = useState('');
  // Holds the id of one bookmark, so copying a second entry moves the mark to it.
  const [copiedId, showCopied] = useTransientValue<string>(COPIED_MS);
  // Picks the first button in the header, which is the close button, and not the search field.
  const sheet = useLayer(onClose, (element) => element.querySelector('header button'));
  // Computed anew on each render, so the result follows both typing and changes of the stored
  // bookmarks.
  const found = searchBookmarks(list, query);
  // Keeps the height while the search filters the list. On phones the panel is attached to the
  // bottom, so the search field would otherwise move away from the finger.
  useLayoutEffect(() => {
    const element = sheet.current;
    // A panel 400 px high gets a minimum of 400 px and does not shrink when rows drop out. The
    // limit of 72vh keeps a tall one on the screen: in a window 800 px high, 700 px is cut to 576
    // px. The effect has no dependency list, so it measures after every render and also follows a
    // list that grows.
    if (element) element.style.minHeight = `min(${element.offsetHeight}px, 72vh)`;
  });
  const search = t('Поиск по полке');
  const copy = async ({ id, text }: Bookmark) => {
    // The mark appears only after the clipboard has accepted the text; a refused copy leaves the
    // label as it was.
    if (await writeClipboardText(text)) showCopied(id);
  };
  const openEntry = (bookmark: Bookmark) => {
    // The panel closes first and does not wait for the bookmark to open, so it does not cover the
    // chat in the meantime.
    onClose();
    void openBookmark(engine, bookmark);
  };
  const remove = (id: string) => {
    // Reads the stored list afresh and filters by id, so a bookmark added since the last render is
    // not lost.
    writeBookmarks(readBookmarks().filter((bookmark) => bookmark.id !== id));
    // The clicked button disappears with its row, so the panel takes the focus.
    sheet.current?.focus({ preventScroll: true });
  };

  // The data attribute on the dialog counts all bookmarks, not the found ones. An empty result has
  // two texts: a hint on how to save when the shelf is empty, and "nothing found" when only the
  // search has no match.
  return (
    <div
      ref={sheet}
      className="w3b-sheet-seq69 bookmarks-panel-seq69"
      role="dialog"
      aria-label={t('Полка находок')}
      data-bookmarks-panel-seq69={list.length}
    >
      <header>
        {t('🔖 Полка находок')}
        <IconButton label={t('Закрыть полку находок')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <label className="w3b-search-seq69 search-line">
        <Search aria-hidden="true" />
        <input
          type="search"
          data-bookmarks-search-seq69
          placeholder={search}
          aria-label={search}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
      </label>
      {found.length === 0 ? (
        <p className="w3b-empty-seq69">
          {list.length === 0
            ? t('Пока пусто. Нажмите 🔖 под удачным ответом, чтобы сохранить его здесь.')
            : t('Ничего не найдено')}
        </p>
      ) : (
        <ul className="rows rows--plain bookmarks-list-seq69">
          {found.map((bookmark) => (
            <Row
              key={bookmark.id}
              as="li"
              data-bookmark-item-seq69={bookmark.id}
              isMultiline
              title={<strong>{formatSource(bookmark)}</strong>}
              aside={<time>{formatDate(bookmark.at)}</time>}
              note={bookmarkSnippet(bookmark.text)}
            >
              <Button
                size="sm"
                data-bookmark-open-seq69={bookmark.id}
                onClick={() => openEntry(bookmark)}
              >
                {t('Перейти')}
              </Button>
              <Button
                variant="ghost"
                size="sm"
                data-bookmark-copy-seq69={bookmark.id}
                onClick={() => copy(bookmark)}
              >
                <Copy aria-hidden="true" />
                <CopyLabel isCopied={copiedId === bookmark.id}>{t('Копировать')}</CopyLabel>
              </Button>
              <Button
                variant="ghost"
                size="sm"
                data-bookmark-remove-seq69={bookmark.id}
                onClick={() => remove(bookmark.id)}
              >
                {t('Убрать')}
              </Button>
            </Row>
          ))}
        </ul>
      )}
    </div>
  );
}
