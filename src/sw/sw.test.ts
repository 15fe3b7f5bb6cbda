/*
 * Checks what a click on a notification does, both with an open page and without one. Importing
 * `./sw` registers the worker's listeners as a side effect, so `self` must be stubbed before the
 * import. The module reset after each test makes the next import register its listeners on the new
 * stub.
 */
import { afterEach, expect, it, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

const data = { botId: 'a', threadId: 'a&b' };
const show = { type: 'OPEN_CHAT', ...data };

it.each([
  ['in the open page', true, [show, 'focus']],
  ['in a new page', false, ['https://tolva.example/app/?bot=a&thread=a%26b']],
])('a click on a notification opens its chat %s', async (_, hasPage, expected) => {
  const done: unknown[] = [];
  const note = async (what: unknown) => void done.push(what);
  const listeners = new Map<string, (event: object) => void>();
  vi.stubGlobal('self', {
    registration: { scope: 'https://tolva.example/app/' },
    clients: {
      matchAll: async () => (hasPage ? [{ postMessage: note, focus: () => note('focus') }] : []),
      openWindow: note,
    },
    addEventListener: (type: string, listener: () => void) => listeners.set(type, listener),
  });
  await import('./sw');
  const waitUntil = vi.fn();
  listeners.get('notificationclick')?.({ notification: { data, close() {} }, waitUntil });
  // The handler passes its promise to `waitUntil`, so awaiting it lets the click finish before
  // `done` is compared.
  await waitUntil.mock.calls[0]?.[0];
  expect(done).toEqual(expected);
});
