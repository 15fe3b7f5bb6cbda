import type { Send } from '../message';

/** Reports uncaught errors of the app's scripts. */
export function reportErrors(send: Send): void {
  const report = (message: string, line?: number) =>
    send({ type: 'tolva-canvas:error', message, line });
  window.addEventListener('error', ({ message, lineno }) => {
    // Browsers report a delayed size measurement as an error. The app has not failed.
    if (!message || message.startsWith('ResizeObserver loop')) return;
    report(message.replace(/^Uncaught /, ''), lineno);
  });
  window.addEventListener('unhandledrejection', ({ reason }) => report(String(reason)));
}
