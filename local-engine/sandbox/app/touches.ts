/**
 * Tells the page of every press and key of the user in the app. This runs before the app's first
 * line, so the app can neither get in front of it nor learn the secret that proves its reports.
 */
export function reportTouches(secret: string): void {
  // The app may put something of its own in the place of `parent`.
  const { parent } = window;
  const reportAs =
    (touch: 'press' | 'key') =>
    ({ isTrusted }: Event) => {
      if (isTrusted) parent.postMessage({ type: 'touched', secret, touch }, '*');
    };
  window.addEventListener('pointerdown', reportAs('press'), true);
  // A screen reader presses without a pointer.
  window.addEventListener('mousedown', reportAs('press'), true);
  window.addEventListener('keydown', reportAs('key'), true);
}
