// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { emitPageEvent, onPageEvents } from './pageEvents';

it('sends and receives page events, and receives none after it is stopped', () => {
  const outside = vi.fn();
  const listener = ({ type, detail }: Event & { detail?: unknown }) => outside(type, detail);
  // This listener is registered without onPageEvents, so `stop()` doesn't affect it.
  window.addEventListener('tolva:open-settings', listener);
  const [settings, fresh] = [vi.fn(), vi.fn()];
  const stop = onPageEvents({
    'tolva:open-settings': (detail) => settings(detail),
    'tolva:start-fresh': () => fresh(),
  });

  emitPageEvent('tolva:open-settings', { tab: 'ai' });
  // A number doesn't fit the declared type, but it still reaches the listener, which gets its
  // detail as unknown.
  window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail: 7 }));
  window.dispatchEvent(new Event('tolva:start-fresh'));
  stop();
  emitPageEvent('tolva:open-settings');
  emitPageEvent('tolva:start-fresh');

  expect(settings.mock.calls).toEqual([[{ tab: 'ai' }], [7]]);
  expect(fresh).toHaveBeenCalledOnce();
  // The third call comes after `stop()`. Its detail is null because CustomEvent turns a missing
  // detail into null.
  expect(outside.mock.calls.map(([, detail]) => detail)).toEqual([{ tab: 'ai' }, 7, null]);
  window.removeEventListener('tolva:open-settings', listener);
});
