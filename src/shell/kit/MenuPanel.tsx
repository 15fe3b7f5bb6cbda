import {
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useLayoutEffect,
  useRef,
} from 'react';
import { findShown } from './findShown';
import { answerMenuKey, listMenuEntries } from './menuKeys';
import { placeMenu } from './placeMenu';
import { restoreFocus } from './restoreFocus';
import { riseToTop } from './riseToTop';
import { useOutsideClick } from './useOutsideClick';
import './MenuPanel.css';

/** Attributes by which others find an element. */
type Marks = Record<`data-${string}`, string>;

interface MenuPanelProps {
  label: string;
  /** The button that opens the menu. */
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
  className?: string;
  marks?: Marks;
  children: ReactNode;
}

const CloseMenu = createContext(() => {});

/** The open list of a menu, above everything else and inside the window. */
export function MenuPanel({
  label,
  trigger,
  onClose,
  className = '',
  marks,
  children,
}: MenuPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useOutsideClick(true, [panel, trigger], onClose);

  useLayoutEffect(() => {
    const menu = panel.current;
    if (!menu) return;
    const button = trigger.current;
    const opener = document.activeElement;
    riseToTop(menu);
    const place = () => {
      const anchor = findShown(button);
      if (!anchor) return;
      const spot = placeMenu(anchor.getBoundingClientRect(), menu.getBoundingClientRect(), {
        width: document.documentElement.clientWidth,
        height: window.innerHeight,
      });
      menu.style.left = `${spot.left}px`;
      menu.style.top = `${spot.top}px`;
    };
    place();
    listMenuEntries(menu)[0]?.focus({ preventScroll: true });
    window.addEventListener('resize', place);
    window.addEventListener('scroll', place, true);
    return () => {
      window.removeEventListener('resize', place);
      window.removeEventListener('scroll', place, true);
      if (!menu.contains(document.activeElement)) return;
      button?.focus({ preventScroll: true });
      // A hidden button takes no focus.
      if (document.activeElement !== button) restoreFocus(opener);
    };
  }, [trigger]);

  return (
    <div
      ref={panel}
      className={`menu ${className}`.trim()}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      {...marks}
      onKeyDown={(event) => answerMenuKey(event, onClose)}
    >
      <CloseMenu value={onClose}>{children}</CloseMenu>
    </div>
  );
}

interface MenuEntryProps {
  label: string;
  icon?: ReactNode;
  /** Stands at the end of the line: a count, the keys that do the same, or an arrow. */
  end?: ReactNode;
  className?: string;
  marks?: Marks;
  isDisabled?: boolean | undefined;
  /** Makes it an entry that is switched on and off. */
  isChecked?: boolean;
  onClick: () => void;
}

export function MenuEntry({
  label,
  icon,
  end,
  className = '',
  marks,
  isDisabled,
  isChecked,
  onClick,
}: MenuEntryProps) {
  const closeMenu = useContext(CloseMenu);
  return (
    <button
      type="button"
      {...(isChecked === undefined
        ? { role: 'menuitem' }
        : { role: 'menuitemcheckbox', 'aria-checked': isChecked })}
      tabIndex={-1}
      className={`menu__item ${className}`.trim()}
      {...marks}
      disabled={isDisabled}
      onClick={() => {
        closeMenu();
        onClick();
      }}
    >
      {icon}
      <span className="menu__label">{label}</span>
      {end}
    </button>
  );
}

export const MenuLine = () => <hr className="menu__line" />;
