/*
 * Lets two windows receive the same picture under a fake clock, of which only one answers, and
 * checks that the silent one is dropped while the other stays connected.
 */
import { EventEmitter } from 'node:events';
import type { ServerResponse } from 'node:http';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Viewers } from './viewers';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A line whose other end may be gone without a word. */
class Line extends EventEmitter {
  writeHead = vi.fn();
  write = vi.fn();
  end = vi.fn();
  destroy = () => this.emit('close');
}

test('a window that does not answer is gone after a while, and one that does stays', () => {
  const left: string[] = [];
  const viewers = new Viewers({ watchedChanged() {}, left: (id) => left.push(id) });
  const open = () => {
    const response = new Line() as unknown as ServerResponse;
    return viewers.open({ response, isWelcome: () => true }, undefined);
  };
  const [here, gone] = [open(), open()];
  viewers.show({ data: 'AAAA', metadata: {} });
  // Nothing moves in the page any more.
  for (let minute = 0; minute < 4; minute += 0.25) {
    viewers.find(here.id).confirm(1);
    viewers.beat();
    vi.advanceTimersByTime(15_000);
  }
  expect(left).toEqual([gone.id]);
  expect(viewers.isHere(here.id)).toBe(true);
});
