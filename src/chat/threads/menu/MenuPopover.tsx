/*
 * Draws a menu panel that hangs from an anchor element and handles its keyboard control.
 * MenuPopover positions the panel after it mounts and again whenever the window is resized, while
 * moveFocus walks through whatever has the menuitem role inside it. MenuEntry supplies that role,
 * so the two work together through the DOM and not through props.
 */
import { type KeyboardEvent, type ReactNode, useLayoutEffect } from 'react';
import { placeMenu } from '../../../shell/kit/placeMenu';
import { riseToTop } from '../../../shell/kit/riseToTop';
import { useLayer } from '../../../shell/kit/useLayer';
import '../../../shell/kit/MenuPanel.css';
import './MenuPopover.css';

interface MenuPopoverProps {
  label: string;
  className: string;
  /** Attributes by which others find the menu. */
  marks?: Record<`data-${string}`, string>;
  /** What the menu hangs from. */
  anchor: () => Element | null | undefined;
  onClose: () => void;
  children: ReactNode;
}

/**
 * Queried afresh on every call, so entries that appear or vanish while the menu is open are taken
 * into account.
 */
const entriesOf = (menu: Element) => [...menu.querySelectorAll<HTMLElement>('[role="menuitem"]')];

function moveFocus(event: KeyboardEvent<HTMLDivElement>): void {
  const entries = entriesOf(event.currentTarget);
  const now = entries.indexOf(document.activeElement as HTMLElement);
  // Both arrows wrap around. With three entries, down from index 2 gives 3 % 3 = 0, and up from
  // index 0 gives 3 - 1 = 2. If no entry has focus, indexOf gives -1, so down starts at the first
  // and up at the last.
  const next = {
    ArrowDown: (now + 1) % entries.length,
    ArrowUp: (now <= 0 ? entries.length : now) - 1,
    Home: 0,
    End: entries.length - 1,
  }[event.key];
  // Other keys keep their default behaviour.
  if (next === undefined) return;
  event.preventDefault();
  // In a menu without entries the computed index matches nothing, and the optional call skips the
  // focus.
  entries[next]?.focus();
}

/** The open list of a menu of the chat's header; its entries are `MenuEntry`. */
export function MenuPopover({
  label,
  className,
  marks,
  anchor,
  onClose,
  children,
}: MenuPopoverProps) {
  const menu = useLayer(onClose, (element) => entriesOf(element)[0] ?? null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is placed once, and then by events
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the panel is not seen at an unplaced
    // position.
    const panel = menu.current;
    if (!panel) return;
    riseToTop(panel);
    const place = () => {
      const box = anchor()?.getBoundingClientRect();
      // Without an anchor in the page the panel keeps its last position.
      if (!box) return;
      const { left, top } = placeMenu(box, panel.getBoundingClientRect(), {
        width: document.documentElement.clientWidth,
        height: window.innerHeight,
      });
      panel.style.left = `${left}px`;
      panel.style.top = `${top}px`;
    };
    place();
    window.addEventListener('resize', place);
    return () => window.removeEventListener('resize', place);
  }, []);

  return (
    <div
      ref={menu}
      className={`menu ${className}`}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      {...marks}
      onKeyDown={(event) => (event.key === 'Tab' ? onClose() : moveFocus(event))}
    >
      {children}
    </div>
  );
}

interface MenuEntryProps {
  icon: ReactNode;
  label: string;
  /** Stands at the end of the line: a count, the keys that do the same, or an arrow. */
  end?: ReactNode;
  className?: string;
  marks?: Record<`data-${string}`, string>;
  onClick: () => void;
}

/**
 * A tabIndex of -1 keeps entries out of the Tab order; the arrow keys reach them through
 * moveFocus.
 */
export function MenuEntry({ icon, label, end, className = '', marks, onClick }: MenuEntryProps) {
  return (
    <button
      type="button"
      role="menuitem"
      tabIndex={-1}
      className={`menu__item ${className}`.trim()}
      {...marks}
      onClick={onClick}
    >
      {icon}
      <span className="menu__label">{label}</span>
      {end}
    </button>
  );
}

export const MenuLine = () => <hr className="menu__line" />;
