import { focusWhenEnabled } from './returnFocus';

/** Where the focus goes when the opener of a window is gone. */
export const FOCUS_FALLBACK_SELECTORS = [
  '.chat-mobile-menu566',
  '.sidebar-settings',
  '#tolva-composer',
];

function isVisibleTarget(element: Element | null): element is HTMLElement {
  if (!(element instanceof HTMLElement) || !element.isConnected) return false;
  if (element === document.body || element === document.documentElement) return false;
  const { width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0 && !element.closest('[inert], [hidden]');
}

/** Moves the focus back after a window has closed. */
export function restoreFocus(opener: Element | null): void {
  if (typeof document === 'undefined') return;
  const candidates = [
    opener,
    ...FOCUS_FALLBACK_SELECTORS.map((selector) => document.querySelector(selector)),
  ];
  const target = candidates.find(isVisibleTarget);
  // A text field that the closing window left focused has no caret until it gets the focus anew.
  if (target === document.activeElement) target?.blur();
  target?.focus({ preventScroll: true });
  // What the window has started may still keep its opener busy.
  if (target?.matches(':disabled')) focusWhenEnabled(target);
}
