/** The time in ms since the user's last click and last key press in an app. */
export interface AppInteraction {
  sincePress: number;
  sinceKey: number;
}

/** Browsers keep the user activation of a page for the same time. */
const INTERACTION_VALID_MS = 5000;

/** Whether the user is interacting with the app or has done so within the last two seconds. */
export function hasRecentActivation(
  lastInteraction: number,
  isFrameFocused: boolean,
  now = Date.now(),
): boolean {
  // Typing in the chat also activates the window, so the activation only counts while the frame
  // has the focus.
  if (isFrameFocused && navigator.userActivation?.isActive) return true;
  const age = now - lastInteraction;
  return age >= 0 && age < 2000;
}

/**
 * Whether the user has recently clicked or typed in the app itself. `sinceFocusMoved` is the time
 * since the focus moved from a text field of the client to the app. Keys pressed after that were
 * meant for the text field, unless a click in the app has moved the focus.
 */
export function hasAppInteraction(
  { sincePress, sinceKey }: AppInteraction,
  sinceFocusMoved: number,
): boolean {
  const isKeyForApp = sincePress <= sinceFocusMoved + 1000;
  return sincePress < INTERACTION_VALID_MS || (isKeyForApp && sinceKey < INTERACTION_VALID_MS);
}

export const isTextField = (target: unknown): boolean =>
  target instanceof Element && target.matches('input, textarea, [contenteditable]');

/** Tracks the user's interaction with the app's frame and its surroundings. */
export function watchInteraction(container: HTMLElement, frame: HTMLIFrameElement) {
  const controller = new AbortController();
  const { signal } = controller;
  let lastInteraction = Number.NEGATIVE_INFINITY;
  let focusMovedAt = Number.NEGATIVE_INFINITY;
  let isTyping = isTextField(document.activeElement);

  const recordInteraction = () => {
    lastInteraction = Date.now();
  };
  for (const type of ['pointerdown', 'focusin', 'keydown']) {
    container.addEventListener(type, recordInteraction, { capture: true, signal });
  }
  const recordFocus = ({ target }: Event) => {
    isTyping = isTextField(target);
  };
  document.addEventListener('focusin', recordFocus, { signal });
  // A click inside the iframe is only visible here as a `blur` event. `activeElement` is updated
  // after it.
  const onBlur = () =>
    window.setTimeout(() => {
      if (signal.aborted) return;
      const hasFrameFocus = document.activeElement === frame;
      // Focus changes between iframes are not visible here, and another app may have a text field
      // too.
      focusMovedAt = hasFrameFocus && !isTyping ? Number.NEGATIVE_INFINITY : Date.now();
      if (hasFrameFocus) recordInteraction();
    });
  window.addEventListener('blur', onBlur, { signal });

  return {
    /** Whether a message of the app was caused by a user action. */
    isUserInitiated(touch: AppInteraction | undefined): boolean {
      if (touch && !hasAppInteraction(touch, Date.now() - focusMovedAt)) return false;
      return hasRecentActivation(lastInteraction, document.activeElement === frame);
    },
    end: () => controller.abort(),
  };
}
