import { EventEmitter } from 'node:events';
import type { ServerResponse } from 'node:http';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Viewers } from './viewers';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A response whose client can disappear without closing the connection. */
class FakeResponse extends EventEmitter {
  writeHead = vi.fn();
  write = vi.fn();
  end = vi.fn();
  destroy = () => this.emit('close');
}

test('removes a viewer that stops answering, and keeps one that answers', () => {
  const removedIds: string[] = [];
  const viewers = new Viewers({ onWatchedChange() {}, onViewerLeft: (id) => removedIds.push(id) });
  const open = () => {
    const response = new FakeResponse() as unknown as ServerResponse;
    return viewers.connect({ response, isAllowed: () => true }, undefined);
  };
  const [connected, silent] = [open(), open()];
  viewers.show({ data: 'AAAA', metadata: {} });
  // Only heartbeats send pictures, because the page does not change.
  for (let minute = 0; minute < 4; minute += 0.25) {
    viewers.find(connected.id).confirm(1);
    viewers.sendHeartbeats();
    vi.advanceTimersByTime(15_000);
  }
  expect(removedIds).toEqual([silent.id]);
  expect(viewers.isConnected(connected.id)).toBe(true);
});
