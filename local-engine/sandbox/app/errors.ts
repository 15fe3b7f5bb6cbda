import type { Send } from '../message';

/** Reports what the app's scripts did not catch. */
export function reportErrors(send: Send): void {
  const report = (message: string, line?: number) =>
    send({ type: 'tolva-canvas:error', message, line });
  window.addEventListener('error', ({ message, lineno }) => {
    // A notice of the browser about a late measurement, no failure of the app.
    if (!message || message.startsWith('ResizeObserver loop')) return;
    report(message.replace(/^Uncaught /, ''), lineno);
  });
  window.addEventListener('unhandledrejection', ({ reason }) => report(String(reason)));
}
