import { useMemo, useSyncExternalStore } from 'react';
import type { Message } from '../../../engine/records/types';
import { watchResize } from '../../split/useWindowWidth';
import { isOutlineOffered, type OutlineItem, outlineItems, outlineMode } from './outline';

/** The table of contents, for the one of its two places that this window has; else nothing. */
export function useOutline(messages: Message[], place: 'rail' | 'button'): OutlineItem[] {
  const isHere = useSyncExternalStore(watchResize, () => outlineMode(window.innerWidth) === place);
  return useMemo(() => {
    const items = isHere ? outlineItems(messages) : [];
    return isOutlineOffered(items) ? items : [];
  }, [messages, isHere]);
}
