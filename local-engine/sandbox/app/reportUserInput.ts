/**
 * Reports every press and key of the user in the app to the page around it. It runs before the
 * app's first script, so the app can neither intercept the events nor read the secret that
 * authenticates the reports.
 */
export function reportUserInput(secret: string): void {
  // The app could replace `window.parent` later.
  const { parent } = window;
  const reportAs =
    (touch: 'press' | 'key') =>
    ({ isTrusted }: Event) => {
      if (isTrusted) parent.postMessage({ type: 'touched', secret, touch }, '*');
    };
  window.addEventListener('pointerdown', reportAs('press'), true);
  // Screen readers press without pointer events.
  window.addEventListener('mousedown', reportAs('press'), true);
  window.addEventListener('keydown', reportAs('key'), true);
}
