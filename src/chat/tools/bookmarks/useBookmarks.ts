import { useStore } from '../../../shell/kit/useStore';
import { type Bookmark, bookmarks, isBookmarked } from './bookmarks';

/** The shelf, as this tab or another one has left it. */
export const useBookmarks = (): Bookmark[] => useStore(bookmarks, (list) => list);

export const useIsBookmarked = (id: string): boolean =>
  useStore(bookmarks, (list) => isBookmarked(list, id));
