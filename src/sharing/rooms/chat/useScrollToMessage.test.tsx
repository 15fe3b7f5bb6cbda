/*
 * Renders a small list with the hook and checks how long the hook holds on to its target. The
 * stubbed ResizeObserver hands its callback to resize, which the test calls where a browser would
 * report a new height. Opening the room at a message sets the target, and a wheel event clears it.
 */
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openRoom, roomsStore, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { useScrollToMessage } from './useScrollToMessage';

const messages = ['a', 'b'].map((id, at) => ({
  id,
  seqNo: at + 1,
  text: id,
  authorKind: 'person',
}));
const room = makeRoom({ messages });

/** Simulates that content in the list has changed its height. */
let resize = () => {};
const scrollIntoView = vi.fn();
/**
 * jsdom elements have no scrollIntoView of their own, so each paragraph gets the mock.
 */
const follow = (message: HTMLElement | null) => {
  if (message) message.scrollIntoView = scrollIntoView;
};

function List() {
  useScrollToMessage(room, 60, () => {});
  return room.messages.map(({ id }) => <p key={id} ref={follow} data-r20a-msg={id} />);
}

beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(onResize: () => void) {
        resize = onResize;
      }
      observe() {}
      disconnect() {
        resize = () => {};
      }
    },
  );
  vi.stubGlobal('CSS', { escape: String });
  upsertRoom(room);
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('keeps a linked message in view when the layout changes, until the user scrolls', () => {
  vi.useFakeTimers();
  render(<List />);
  act(() => openRoom(room.id, 'chat', 'a'));
  resize();
  vi.advanceTimersByTime(5000);
  // Drops the earlier calls, so that only the next resize is counted.
  scrollIntoView.mockClear();
  resize();
  expect(scrollIntoView).toHaveBeenCalledOnce();
  act(() => void window.dispatchEvent(new Event('wheel')));
  // Clearing the target ran the cleanup of the effect, and its disconnect emptied resize, so the
  // count stays at one.
  resize();
  expect(scrollIntoView).toHaveBeenCalledOnce();
  expect(roomsStore.get().targetMessageId).toBeNull();
});
