/*
 * Tests `Viewers` together with the real `Viewer`, on fake responses and a fake clock. One test
 * lets a viewer fall silent until it is removed; the other holds up a connection to see which
 * pictures are still written.
 */
import { EventEmitter } from 'node:events';
import type { ServerResponse } from 'node:http';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Viewers } from './viewers';

// This also replaces `Date`, by which `Viewer` measures silence.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A response whose client can disappear without closing the connection. */
class FakeResponse extends EventEmitter {
  writeHead = vi.fn();
  write = vi.fn();
  end = vi.fn();
  destroy = () => this.emit('close');
  writableNeedDrain = false;
  writableLength = 0;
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
    // `find` is what marks the viewer as alive. `confirm` alone would not end its silence.
    viewers.find(connected.id).confirm(1);
    viewers.sendHeartbeats();
    vi.advanceTimersByTime(15_000);
  }
  // The silent viewer is shown its first picture at 0 s. At 120 s the limit is reached but not
  // exceeded, so the heartbeat at 135 s cuts it off. It is removed 60 s later, at 195 s, within
  // the 240 s of the loop.
  expect(removedIds).toEqual([silent.id]);
  expect(viewers.isConnected(connected.id)).toBe(true);
});

test('a viewer that confirms pictures without reading them does not fill the memory', () => {
  const viewers = new Viewers({ onWatchedChange() {}, onViewerLeft() {} });
  const response = new FakeResponse();
  const connection = { response: response as unknown as ServerResponse, isAllowed: () => true };
  const viewer = viewers.connect(connection, undefined);
  const sentPictures = () =>
    response.write.mock.calls.flatMap(([event]) => /"data":"(\w+)"/.exec(event)?.[1] ?? []);
  const show = (data: string) => {
    viewers.show({ data, metadata: {} });
    // The number is higher than that of any picture here, so no picture stays unconfirmed and only
    // the full connection can hold one back.
    viewer.confirm(1000);
  };
  show('first');
  response.writableNeedDrain = true;
  for (const data of ['second', 'third']) show(data);
  expect(sentPictures()).toEqual(['first']);
  // Has to be reset before `drain` is emitted, or the waiting picture would be held back again.
  // The third had replaced the second while both waited.
  response.writableNeedDrain = false;
  response.emit('drain');
  expect(sentPictures()).toEqual(['first', 'third']);

  // The mocked `write` does not change this length, so it is set by hand. The next write finds it
  // above the limit and destroys the response.
  response.writableLength = 100 * 1024 * 1024;
  viewers.broadcast('tabs', {});
  expect(viewer.isConnected).toBe(false);
});
