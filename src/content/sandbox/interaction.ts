/** How long ago, in ms, the user last pressed something in an app, and last hit a key there. */
export interface AppTouch {
  sincePress: number;
  sinceKey: number;
}

/** As long as browsers let a page act for its user after a touch. */
const TOUCH_LASTS = 5000;

/** Whether the user is just now busy with the app, or was less than two seconds ago. */
export function hasRecentActivation(
  lastInteraction: number,
  isFrameFocused: boolean,
  now = Date.now(),
): boolean {
  // Typing in the chat activates the window too, so that counts only with the focus in the frame.
  if (isFrameFocused && navigator.userActivation?.isActive) return true;
  const age = now - lastInteraction;
  return age >= 0 && age < 2000;
}

/**
 * Whether the user touched the app itself. `sinceTaken` is the time since the focus went from a
 * text field of the client to the app: keys that follow were meant for the field, unless it was a
 * press in the app that moved the focus.
 */
export function isAppTouched({ sincePress, sinceKey }: AppTouch, sinceTaken: number): boolean {
  const isKeyMeant = sincePress <= sinceTaken + 1000;
  return sincePress < TOUCH_LASTS || (isKeyMeant && sinceKey < TOUCH_LASTS);
}

export const isTextField = (target: unknown): boolean =>
  target instanceof Element && target.matches('input, textarea, [contenteditable]');

/** Watches how the user deals with the app in the frame and with what stands around it. */
export function watchInteraction(block: HTMLElement, frame: HTMLIFrameElement) {
  const watching = new AbortController();
  const { signal } = watching;
  let lastInteraction = Number.NEGATIVE_INFINITY;
  let takenAt = Number.NEGATIVE_INFINITY;
  let isTyping = isTextField(document.activeElement);

  const noteInteraction = () => {
    lastInteraction = Date.now();
  };
  for (const type of ['pointerdown', 'focusin', 'keydown']) {
    block.addEventListener(type, noteInteraction, { capture: true, signal });
  }
  const noteFocus = ({ target }: Event) => {
    isTyping = isTextField(target);
  };
  document.addEventListener('focusin', noteFocus, { signal });
  // A click inside the frame shows here only as a lost focus, and only a moment later.
  const onBlur = () =>
    window.setTimeout(() => {
      if (signal.aborted) return;
      const isEntered = document.activeElement === frame;
      // Another app may have a text field too, and what happens between frames does not show here.
      takenAt = isEntered && !isTyping ? Number.NEGATIVE_INFINITY : Date.now();
      if (isEntered) noteInteraction();
    });
  window.addEventListener('blur', onBlur, { signal });

  return {
    /** Whether a message of the app follows from what the user did. */
    isMeant(touch: AppTouch | undefined): boolean {
      if (touch && !isAppTouched(touch, Date.now() - takenAt)) return false;
      return hasRecentActivation(lastInteraction, document.activeElement === frame);
    },
    end: () => watching.abort(),
  };
}
