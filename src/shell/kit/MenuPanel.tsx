import { type KeyboardEvent, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { placeMenu } from './placeMenu';
import { riseToTop } from './riseToTop';
import './MenuPanel.css';

export interface MenuItem {
  label: string;
  onClick: () => void;
  danger?: boolean;
  testId?: string;
  icon?: ReactNode;
  /** A key that does the same, shown at the end of the line. */
  shortcut?: string;
}

interface MenuPanelProps {
  items: MenuItem[];
  /** The element that the menu belongs to. */
  anchor: RefObject<HTMLElement | null>;
  onClose: () => void;
  className?: string;
  label?: string;
}

/** The open list of a menu, above everything else and inside the window. */
export function MenuPanel({ items, anchor, onClose, className = '', label }: MenuPanelProps) {
  const panel = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const menu = panel.current;
    const button = anchor.current;
    if (!menu || !button) return;
    riseToTop(menu);
    const place = () => {
      const spot = placeMenu(button.getBoundingClientRect(), menu.getBoundingClientRect(), {
        width: document.documentElement.clientWidth,
        height: window.innerHeight,
      });
      menu.style.left = `${spot.left}px`;
      menu.style.top = `${spot.top}px`;
    };
    place();
    menu.querySelector<HTMLElement>('[role="menuitem"]')?.focus({ preventScroll: true });
    window.addEventListener('resize', place);
    window.addEventListener('scroll', place, true);
    return () => {
      window.removeEventListener('resize', place);
      window.removeEventListener('scroll', place, true);
      if (menu.contains(document.activeElement)) button.focus({ preventScroll: true });
    };
  }, [anchor]);

  const moveFocus = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.key === 'Tab') onClose();
    const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="menuitem"]')];
    const now = entries.indexOf(document.activeElement as HTMLElement);
    const next = {
      ArrowDown: (now + 1) % entries.length,
      ArrowUp: (now <= 0 ? entries.length : now) - 1,
      Home: 0,
      End: entries.length - 1,
    }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    entries[next]?.focus();
  };

  return (
    <div
      ref={panel}
      className={`menu ${className}`.trim()}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      onKeyDown={moveFocus}
    >
      {items.map((item) => (
        <button
          key={item.label}
          type="button"
          role="menuitem"
          tabIndex={-1}
          className={item.danger ? 'menu__item is-danger' : 'menu__item'}
          data-r20a-menuitem={item.testId}
          onClick={() => {
            onClose();
            item.onClick();
          }}
        >
          {item.icon}
          <span className="menu__label">{item.label}</span>
          {item.shortcut && <kbd>{item.shortcut}</kbd>}
        </button>
      ))}
    </div>
  );
}
