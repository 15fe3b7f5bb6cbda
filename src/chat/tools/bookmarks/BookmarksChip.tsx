/*
 * Renders the header button of the bookmark shelf with its count and, while the shelf is open, the
 * panel. Whether it is open is kept in the navigation store and not in the component, so other
 * code with access to the store can open it too.
 */
import { Bookmark } from 'lucide-react';
import { Suspense, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { CountBadge } from '../../../shell/kit/CountBadge';
import { lazyNamed } from '../../../shell/kit/lazyNamed';
import { useOutsideClick } from '../../../shell/kit/useOutsideClick';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useBookmarks } from './bookmarks';
import '../../screen/HeaderTools.css';

/**
 * The panel's code is loaded when the shelf is first opened; until then Suspense shows nothing in
 * its place.
 */
const BookmarksPanel = lazyNamed(() => import('./BookmarksPanel'), 'BookmarksPanel');

/** Shows the number of bookmarks and opens their list. */
export function BookmarksChip() {
  const { t } = useI18n();
  const count = useBookmarks().length;
  const { navigation } = useWorkspace();
  const isOpen = useStore(navigation, (state) => state.isShelfOpen);
  // Wraps both the button and the panel. If the button lay outside, a press on it could close the
  // shelf as an outside click and then open it again.
  const wrapper = useRef<HTMLDivElement>(null);
  const close = () => navigation.showShelf(false);
  useOutsideClick(isOpen, wrapper, close);
  return (
    <div className="w3b-pop-seq69" ref={wrapper}>
      <button
        type="button"
        className={`w3b-chip-seq69 bookmarks-chip-seq69${isOpen ? ' is-open' : ''}`}
        data-bookmarks-chip-seq69={count}
        aria-label={t('Полка находок: {value0}', { value0: count })}
        aria-expanded={isOpen}
        title={t('Полка находок')}
        onClick={() => navigation.showShelf(!isOpen)}
      >
        <Bookmark aria-hidden="true" />
        {count > 0 && <CountBadge className="w3b-count-seq69 count--over" value={count} />}
      </button>
      {isOpen && (
        <Suspense fallback={null}>
          <BookmarksPanel onClose={close} />
        </Suspense>
      )}
    </div>
  );
}
