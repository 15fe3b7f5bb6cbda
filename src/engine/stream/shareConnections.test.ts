// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { shareConnections } from './shareConnections';

let ends: (() => void)[];

beforeEach(() => {
  vi.useFakeTimers();
  ends = [];
});
afterEach(() => {
  for (const end of ends) end();
  vi.useRealTimers();
});

/** Opens a connection, as if in a new window. */
function open(kind: 'room' | 'screen') {
  // The rank contains the time in ms, so without this step windows opened in a row could tie, and
  // their random IDs would decide the order.
  vi.advanceTimersByTime(1);
  // The object has to exist first, because shareConnections calls settle before it returns the
  // function that ends the connection.
  const line = { isHeld: true, end: () => {} };
  line.end = shareConnections({
    kind,
    isHeld: () => line.isHeld,
    settle: (mayHold) => (line.isHeld = mayHold),
  });
  ends.push(line.end);
  return line;
}
const held = (lines: { isHeld: boolean }[]) => lines.map(({ isHeld }) => isHeld);

it('gives the three connections to the newest windows, and passes on a freed one', () => {
  const lines = Array.from({ length: 5 }, () => open('screen'));
  expect(held(lines)).toEqual([false, false, true, true, true]);
  lines[3]?.end();
  // Windows 0 and 1 both see only two higher ranks at first. Once window 1 broadcasts its own
  // rank, window 0 counts three and gives way.
  vi.advanceTimersByTime(4000);
  expect(held(lines.toSpliced(3, 1))).toEqual([false, true, true, true]);
});

it('prefers screen connections to newer room connections', () => {
  const lines = [open('room'), open('screen'), open('screen'), open('room')];
  expect(held(lines)).toEqual([false, true, true, true]);
  lines.push(open('screen'));
  // Every window broadcasts its connections every few seconds. Only then does the new window know
  // about the existing ones.
  vi.advanceTimersByTime(4000);
  expect(held(lines)).toEqual([false, true, true, false, true]);
});

it('frees the connections of a killed window after a timeout', () => {
  const lines = Array.from({ length: 3 }, () => open('screen'));
  const killed = new BroadcastChannel('tolva:lines');
  // Ranks are compared as text, so "screen 9" beats a current time, which starts with 1.
  killed.postMessage({ line: 'killed', rank: 'screen 9' });
  killed.close();
  expect(held(lines)).toEqual([false, true, true]);
  // At the broadcasts after 12 seconds the message is still younger than 12.5 seconds, so only
  // those after 16 seconds ignore it.
  vi.advanceTimersByTime(16_000);
  expect(held(lines)).toEqual([true, true, true]);
});
