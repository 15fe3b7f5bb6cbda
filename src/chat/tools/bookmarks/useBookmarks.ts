import { useStore } from '../../../shell/kit/useStore';
import { type Bookmark, bookmarks, isBookmarked } from './bookmarks';

/** Returns the bookmarks. Also updates when another tab changes them. */
export const useBookmarks = (): Bookmark[] => useStore(bookmarks, (list) => list);

export const useIsBookmarked = (id: string): boolean =>
  useStore(bookmarks, (list) => isBookmarked(list, id));
