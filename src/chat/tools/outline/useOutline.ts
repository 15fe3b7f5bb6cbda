import { useMemo, useSyncExternalStore } from 'react';
import type { Message } from '../../../engine/records/types';
import { watchResize } from '../../split/useWindowWidth';
import { isOutlineUseful, type OutlineItem, outlineItems, outlineMode } from './outline';

/**
 * Returns the table of contents if the current window width uses this place, otherwise an empty
 * list.
 */
export function useOutline(messages: Message[], place: 'rail' | 'button'): OutlineItem[] {
  const isActivePlace = useSyncExternalStore(
    watchResize,
    () => outlineMode(window.innerWidth) === place,
  );
  return useMemo(() => {
    const items = isActivePlace ? outlineItems(messages) : [];
    return isOutlineUseful(items) ? items : [];
  }, [messages, isActivePlace]);
}
