/*
 * Shows the actions of one message in a menu beside its trigger button. On mounting, a layout
 * effect places the panel, focuses the first enabled item and listens on the document for reasons
 * to close. The parent owns the open state: the menu only calls onClose and is expected to be
 * unmounted then. Choosing an item runs its onClick and nothing else, so closing afterwards is up
 * to the item.
 */
import type { LucideIcon } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../../../i18n/I18nProvider';
import { placeMenu } from '../../../../shell/kit/placeMenu';
import { riseToTop } from '../../../../shell/kit/riseToTop';
import '../../../../shell/kit/MenuPanel.css';

export interface MessageMenuItem {
  /** The attribute by which the item is known, and its value. */
  mark: [name: `data-${string}`, value: string];
  label: string;
  Icon: LucideIcon;
  isDisabled?: boolean;
  onClick: () => void;
}

interface MessageMenuProps {
  messageId: string;
  items: MessageMenuItem[];
  trigger: RefObject<HTMLButtonElement | null>;
  /**
   * True after Escape or Tab, false after a press elsewhere, where focus should not be pulled back
   * to the trigger.
   */
  onClose: (returnsFocus: boolean) => void;
}

/**
 * The visual viewport shrinks with pinch zoom, and on some devices with the on-screen keyboard;
 * the window size is the fallback.
 */
const viewport = () => ({
  width: window.visualViewport?.width ?? window.innerWidth,
  height: window.visualViewport?.height ?? window.innerHeight,
});

export function MessageMenu({ messageId, items, trigger, onClose }: MessageMenuProps) {
  const { t } = useI18n();
  const menu = useRef<HTMLDivElement>(null);
  // Holds the newest callback, so the listeners below can stay registered when the parent passes a
  // new function on each render.
  const close = useRef(onClose);
  useEffect(() => {
    close.current = onClose;
  });

  // Runs before the browser paints, so the menu is not seen in an unplaced position.
  useLayoutEffect(() => {
    const [panel, button] = [menu.current, trigger.current];
    if (!panel || !button) return;
    riseToTop(panel);
    const place = () => {
      const boxes = [button, panel].map((element) => element.getBoundingClientRect());
      const { left, top } = placeMenu(boxes[0] as DOMRect, boxes[1] as DOMRect, viewport());
      panel.style.left = `${left}px`;
      panel.style.top = `${top}px`;
    };
    place();
    // The panel has its place by now; preventScroll keeps focusing from moving the page.
    panel.querySelector<HTMLElement>('[role="menuitem"]:enabled')?.focus({ preventScroll: true });

    const closeOutside = ({ target }: PointerEvent) => {
      // The trigger counts as inside. If a press on it closed the menu here, the click that
      // follows could open it again.
      const isInside = [panel, button].some((element) => element.contains(target as Node));
      if (!isInside) close.current(false);
    };
    const closeOnEscape = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // Only the topmost thing closes.
      event.preventDefault();
      // The listener runs in the capture phase, so handlers deeper in the page do not get this
      // Escape.
      event.stopPropagation();
      close.current(true);
    };
    document.addEventListener('pointerdown', closeOutside, true);
    document.addEventListener('keydown', closeOnEscape, true);
    window.addEventListener('resize', place);
    // Scroll events of inner elements do not bubble; capturing lets the menu follow its button
    // when the feed scrolls.
    window.addEventListener('scroll', place, true);
    return () => {
      document.removeEventListener('pointerdown', closeOutside, true);
      document.removeEventListener('keydown', closeOnEscape, true);
      window.removeEventListener('resize', place);
      window.removeEventListener('scroll', place, true);
    };
  }, [trigger]);

  const moveFocus = (event: KeyboardEvent) => {
    // Tab is not in the table below, so its default action is kept.
    if (event.key === 'Tab') onClose(true);
    const entries = [
      ...(menu.current?.querySelectorAll<HTMLElement>('[role="menuitem"]:enabled') ?? []),
    ];
    const now = entries.indexOf(document.activeElement as HTMLElement);
    // With three items, ArrowDown on the last gives (2 + 1) % 3 = 0 and ArrowUp on the first gives
    // 3 - 1 = 2. If no item has focus, now is -1, and the same keys lead to 0 and 2.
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
      ref={menu}
      className="menu"
      role="menu"
      tabIndex={-1}
      aria-label={t('Действия с сообщением')}
      data-message-menu-r17c={messageId}
      onKeyDown={moveFocus}
    >
      {items.map(({ mark: [name, value], label, Icon, isDisabled, onClick }) => (
        <button
          key={name}
          type="button"
          role="menuitem"
          tabIndex={-1}
          className="menu__item"
          {...{ [name]: value }}
          disabled={isDisabled}
          onClick={onClick}
        >
          <Icon aria-hidden="true" />
          <span className="menu__label">{label}</span>
        </button>
      ))}
    </div>
  );
}
