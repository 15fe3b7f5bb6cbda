// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { jumpToMessage } from './jumpToMessage';

/**
 * Ids in the order of the scrollIntoView calls.
 */
const jumps: string[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  jumps.length = 0;
  document.body.replaceChildren();
});
afterEach(() => vi.useRealTimers());

function render(id: string): void {
  const message = document.createElement('div');
  message.id = `message-${id}`;
  message.scrollIntoView = () => jumps.push(id);
  document.body.append(message);
}

it('does not return to a message that has loaded after the user went on to another one', async () => {
  render('newer');
  const first = jumpToMessage('older');
  // The first jump polls after 60 ms and then every 100 ms, so at 200 ms it is still waiting.
  await vi.advanceTimersByTimeAsync(200);
  const second = jumpToMessage('newer');
  render('older');
  await vi.advanceTimersByTimeAsync(5000);
  expect(await Promise.all([first, second])).toEqual([true, true]);
  // jsdom reports zero-sized rectangles, so the second jump takes its target for out of sight and
  // can scroll twice. The set ignores the repeat.
  expect(new Set(jumps)).toEqual(new Set(['newer']));
});
