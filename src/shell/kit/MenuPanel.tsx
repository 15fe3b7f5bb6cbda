import {
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useLayoutEffect,
  useRef,
} from 'react';
import { findVisibleAncestor } from './findVisibleAncestor';
import { handleMenuKey, listMenuEntries } from './menuKeys';
import { placeMenu } from './placeMenu';
import { restoreFocus } from './restoreFocus';
import { showInTopLayer } from './showInTopLayer';
import { useOutsideClick } from './useOutsideClick';
import './MenuPanel.css';

/** Attributes by which styles, tests and other code find an element. */
type DataAttributes = Record<`data-${string}`, string>;

interface MenuPanelProps {
  label: string;
  /** The button that opens the menu. */
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
  className?: string;
  dataAttributes?: DataAttributes;
  children: ReactNode;
}

const CloseMenuContext = createContext(() => {});

/** An open menu, above all other elements and inside the window. */
export function MenuPanel({
  label,
  trigger,
  onClose,
  className = '',
  dataAttributes,
  children,
}: MenuPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useOutsideClick(true, [panel, trigger], onClose);

  useLayoutEffect(() => {
    const menu = panel.current;
    if (!menu) return;
    const button = trigger.current;
    const opener = document.activeElement;
    showInTopLayer(menu);
    const place = () => {
      const anchor = findVisibleAncestor(button);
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
      // If the button is hidden, it cannot take the focus, and the element that had the focus
      // before gets it back.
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
      {...dataAttributes}
      onKeyDown={(event) => handleMenuKey(event, onClose)}
    >
      <CloseMenuContext value={onClose}>{children}</CloseMenuContext>
    </div>
  );
}

interface MenuEntryProps {
  label: string;
  icon?: ReactNode;
  /** Content at the end of the line: a count, a keyboard shortcut or an arrow. */
  end?: ReactNode;
  className?: string;
  dataAttributes?: DataAttributes;
  isDisabled?: boolean | undefined;
  /** Makes the entry a check box. */
  isChecked?: boolean;
  onClick: () => void;
}

export function MenuEntry({
  label,
  icon,
  end,
  className = '',
  dataAttributes,
  isDisabled,
  isChecked,
  onClick,
}: MenuEntryProps) {
  const closeMenu = useContext(CloseMenuContext);
  return (
    <button
      type="button"
      {...(isChecked === undefined
        ? { role: 'menuitem' }
        : { role: 'menuitemcheckbox', 'aria-checked': isChecked })}
      tabIndex={-1}
      className={`menu__item ${className}`.trim()}
      {...dataAttributes}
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

export const MenuSeparator = () => <hr className="menu__line" />;
