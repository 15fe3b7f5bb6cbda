/*
 * Shows a rail of ticks, one for each question in the thread, which opens into a list. Scrolling
 * the feed leads to a measurement of the rendered rows, and the result marks both the tick and the
 * list entry. Hover, keyboard focus, clicks and clicks outside share one open state.
 */
import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useOutsideClick } from '../../../shell/kit/useOutsideClick';
import { jumpToMessage } from './jumpToMessage';
import { OutlineList } from './OutlineList';
import { activeOutlineItem, type OutlineItem, outlineProgress } from './outline';
import { useOutline } from './useOutline';

/**
 * Rows in the feed carry this prefix before the message id. The query finds them by it, and it is
 * cut off again to compare ids.
 */
const idPrefix = 'message-';

/** Returns the id of the question that the reader has reached. */
function useActiveItem(
  items: OutlineItem[],
  feedRef: RefObject<HTMLElement | null>,
): string | null {
  const [activeId, setActiveId] = useState<string | null>(null);
  useEffect(() => {
    // Effects run after React has attached the refs, so the feed may be an element of a parent
    // component.
    const feed = feedRef.current;
    if (!feed || items.length === 0) return;
    const ids = new Set(items.map(({ id }) => id));
    let frame = 0;
    const measure = () => {
      const { top, height } = feed.getBoundingClientRect();
      // Measures only rows that are in the page now and belong to a question. Their positions and
      // the feed's are both relative to the window, so they can be compared directly.
      const rendered = [...feed.querySelectorAll(`[id^="${idPrefix}"]`)]
        .map((row) => ({ id: row.id.slice(idPrefix.length), top: row.getBoundingClientRect().top }))
        .filter(({ id }) => ids.has(id));
      setActiveId(activeOutlineItem(rendered, top, height));
    };
    // Many scroll events within a frame lead to one measurement, because each event replaces the
    // pending one. Cancelling the initial 0 does nothing.
    const schedule = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    // Finds the active question before the reader has scrolled.
    schedule();
    feed.addEventListener('scroll', schedule, { passive: true });
    return () => {
      // Without this, a pending frame would still measure after the effect has ended.
      cancelAnimationFrame(frame);
      feed.removeEventListener('scroll', schedule);
    };
  }, [items, feedRef]);
  return activeId;
}

export interface TocRailProps {
  messages: Message[];
  feedRef: RefObject<HTMLElement | null>;
}

function Ticks({ items, activeId }: { items: OutlineItem[]; activeId: string | null }) {
  return items.map(({ id }, position) => {
    // The tick's place along the rail: a progress of 0.5 becomes "50.00%".
    const top = `${(outlineProgress(position, items.length) * 100).toFixed(2)}%`;
    return <span key={id} className={id === activeId ? 'is-active' : undefined} style={{ top }} />;
  });
}

/**
 * The table of contents at the edge of a long thread. It marks the question that the reader has
 * reached.
 */
export function TocRail({ messages, feedRef }: TocRailProps) {
  const { t } = useI18n();
  const items = useOutline(messages, 'rail');
  const activeId = useActiveItem(items, feedRef);
  const [isOpen, setIsOpen] = useState(false);
  const rail = useRef<HTMLDivElement>(null);
  const ticks = useRef<HTMLButtonElement>(null);

  // Takes the focus back to the ticks only if it is within the rail, since an entry that has the
  // focus disappears with the list. Focus elsewhere on the page stays where it is.
  const close = () => {
    // The list closes after the focus has moved, because the focus event opens it.
    if (rail.current?.contains(document.activeElement)) ticks.current?.focus();
    setIsOpen(false);
  };
  useOutsideClick(isOpen, rail, close, true);
  if (items.length === 0) return null;

  const name = t('Оглавление чата');
  // Without the check for a mouse, a tap could open the list on entering and close it again with
  // the click that follows.
  const hover = (willOpen: boolean) => (event: PointerEvent) => {
    // A mouse opens the list by hovering. On touch devices a tap opens it.
    if (event.pointerType === 'mouse') setIsOpen(willOpen);
  };
  return (
    <div
      ref={rail}
      className={isOpen ? 'toc-rail-seq69 is-open' : 'toc-rail-seq69'}
      data-toc-rail-seq69={items.length}
      onPointerEnter={hover(true)}
      onPointerLeave={hover(false)}
    >
      <button
        ref={ticks}
        type="button"
        className="toc-rail-seq69__ticks"
        aria-label={name}
        aria-expanded={isOpen}
        title={t('Вопросы в этом чате: {value0}', { value0: items.length })}
        onClick={() => setIsOpen(!isOpen)}
        onFocus={({ currentTarget }) => currentTarget.matches(':focus-visible') && setIsOpen(true)}
      >
        <Ticks items={items} activeId={activeId} />
      </button>
      {isOpen && (
        <nav className="toc-panel-seq69" aria-label={name} data-toc-panel-seq69>
          <h2>{t('Оглавление')}</h2>
          <OutlineList items={items} activeId={activeId} onPick={jumpToMessage} />
        </nav>
      )}
    </div>
  );
}
