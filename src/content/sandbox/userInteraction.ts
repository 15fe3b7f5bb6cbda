/** The time in ms since the user's last click and last key press in an app. */
export interface AppInteraction {
  sincePress: number;
  sinceKey: number;
}

/**
 * How long a click or key press allows the app to send messages. Browsers also count a user as
 * active for this time.
 */
const INTERACTION_VALID_MS = 5000;

/** Returns whether the user is active in the app, or was within the last two seconds. */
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
 * Returns whether the user has recently clicked or typed in the app itself. An app can take the
 * focus while the user types in the chat, so keys do not count if the focus came from a text
 * field of the client, unless the user has also clicked in the app. `sinceFocusMoved` is the time
 * since then.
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
      // If the focus came from a text field, the next keys may have been meant for that field.
      // The same applies if it moved between two iframes, which this page cannot detect.
      focusMovedAt = hasFrameFocus && !isTyping ? Number.NEGATIVE_INFINITY : Date.now();
      if (hasFrameFocus) recordInteraction();
    });
  window.addEventListener('blur', onBlur, { signal });

  return {
    /**
     * Returns whether a click or key press of the user caused the app's message. `touch` contains
     * the times that the app has reported.
     */
    isUserInitiated(touch: AppInteraction | undefined): boolean {
      if (touch && !hasAppInteraction(touch, Date.now() - focusMovedAt)) return false;
      return hasRecentActivation(lastInteraction, document.activeElement === frame);
    },
    end: () => controller.abort(),
  };
}
