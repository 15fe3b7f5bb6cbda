import { useSyncExternalStore } from 'react';
import {
  BOOKMARKS_EVENT,
  BOOKMARKS_KEY,
  type Bookmark,
  isBookmarked,
  readBookmarks,
} from './bookmarks';

// Every answer on screen asks for the shelf, which may hold megabytes: it is read once for all.
let shelf: Bookmark[] | null = null;
const listeners = new Set<() => void>();

const getShelf = (): Bookmark[] => {
  shelf ??= readBookmarks();
  return shelf;
};

function change(list: Bookmark[] | null): void {
  shelf = list;
  for (const listener of [...listeners]) listener();
}

const follow = (event: Event) => change((event as CustomEvent<Bookmark[] | null>).detail);
const followTabs = ({ key }: StorageEvent) => {
  if (key === BOOKMARKS_KEY || key === null) change(null);
};

function subscribe(listener: () => void): () => void {
  if (listeners.size === 0) {
    window.addEventListener(BOOKMARKS_EVENT, follow);
    window.addEventListener('storage', followTabs);
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    window.removeEventListener(BOOKMARKS_EVENT, follow);
    window.removeEventListener('storage', followTabs);
    shelf = null;
  };
}

/** The shelf, as this tab or another one has left it. */
export const useBookmarks = (): Bookmark[] => useSyncExternalStore(subscribe, getShelf);

export const useIsBookmarked = (id: string): boolean =>
  useSyncExternalStore(subscribe, () => isBookmarked(getShelf(), id));
