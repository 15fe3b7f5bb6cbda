/*
 * Tracks the reader's place in the outline by measuring the message rows inside the feed. It
 * measures once after mounting and again after scrolling, at most once per frame, and starts over
 * when the items change.
 */
import { type RefObject, useEffect, useState } from 'react';
import { activeOutlineItem, type OutlineItem } from './outline';

const prefix = 'message-';

/** Returns the id of the question that the reader has reached. */
export function useActiveItem(
  items: OutlineItem[],
  feedRef: RefObject<HTMLElement | null>,
): string | null {
  const [activeId, setActiveId] = useState<string | null>(null);
  useEffect(() => {
    const feed = feedRef.current;
    if (!feed || items.length === 0) return;
    const ids = new Set(items.map(({ id }) => id));
    let frame = 0;
    const measure = () => {
      const { top, height } = feed.getBoundingClientRect();
      // The rows come in document order, which activeOutlineItem needs because it takes the last
      // match.
      const rendered = [...feed.querySelectorAll(`[id^="${prefix}"]`)]
        .map((row) => ({ id: row.id.slice(prefix.length), top: row.getBoundingClientRect().top }))
        .filter(({ id }) => ids.has(id));
      setActiveId(activeOutlineItem(rendered, top, height));
    };
    const schedule = () => {
      // Replaces the pending frame, so a burst of scroll events leads to one measurement.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    schedule();
    feed.addEventListener('scroll', schedule, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      feed.removeEventListener('scroll', schedule);
    };
  }, [items, feedRef]);
  return activeId;
}
