/*
 * Lists the questions of a thread as buttons and reports the id of the one picked. The caller
 * decides which entry is active and what picking does.
 */
import { useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { OutlineItem } from './outline';
import './outline.css';

interface OutlineListProps {
  items: OutlineItem[];
  activeId?: string | null;
  onPick: (id: string) => void;
}

export function OutlineList({ items, activeId, onPick }: OutlineListProps) {
  const { t } = useI18n();
  const list = useRef<HTMLOListElement>(null);

  // Scrolls a long list to the active entry.
  useLayoutEffect(() => {
    const box = list.current;
    const active = box?.querySelector<HTMLElement>('.is-active');
    // Puts the top of the entry at half the height: offset 500 in a box of 200 scrolls to 400. The
    // browser turns a negative result into 0. This runs only on mounting, so the list does not
    // move when the active entry changes later.
    if (box && active) box.scrollTop = active.offsetTop - box.clientHeight / 2;
  }, []);

  return (
    <ol className="toc-list-seq69" ref={list}>
      {items.map(({ id, label }) => (
        <li key={id}>
          <button
            type="button"
            data-toc-item-seq69={id}
            className={id === activeId ? 'is-active' : undefined}
            aria-current={id === activeId || undefined}
            title={t('Перейти к вопросу')}
            onClick={() => onPick(id)}
          >
            {label}
          </button>
        </li>
      ))}
    </ol>
  );
}
