import { focusWhenEnabled } from './focusWhenEnabled';

/** These elements get the focus if the element that opened a dialog no longer exists. */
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

/** Returns the focus to the opener after a dialog has closed. */
export function restoreFocus(opener: Element | null): void {
  if (typeof document === 'undefined') return;
  const candidates = [
    opener,
    ...FOCUS_FALLBACK_SELECTORS.map((selector) => document.querySelector(selector)),
  ];
  const target = candidates.find(isVisibleTarget);
  // A text field that still has the focus after a dialog has closed shows no caret until it is
  // focused again.
  if (target === document.activeElement) target?.blur();
  target?.focus({ preventScroll: true });
  // An action that the dialog has started may still disable the opener.
  if (target?.matches(':disabled')) focusWhenEnabled(target);
}
