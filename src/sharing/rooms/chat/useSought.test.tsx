/*
 * Checks that the hook scrolls back to the sought message after every height change, and lets go
 * at the first gesture of the reader. The list below has real elements for the hook to find, while
 * grow plays the part of the browser's resize report. The store links both ends: openRoom sets
 * soughtId, and the wheel event sets it back to null.
 */
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openRoom, roomsStore, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { useSought } from './useSought';

const messages = ['a', 'b'].map((id, at) => ({
  id,
  seqNo: at + 1,
  text: id,
  authorKind: 'person',
}));
const room = makeRoom({ messages });

/** Something in the list has found its height. */
let grow = () => {};
const bring = vi.fn();
const follow = (message: HTMLElement | null) => {
  if (message) message.scrollIntoView = bring;
};

function List() {
  useSought(room, 60, () => {});
  return room.messages.map(({ id }) => <p key={id} ref={follow} data-r20a-msg={id} />);
}

beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(told: () => void) {
        // Kept outside the class, so that the test can fire the observer that the hook has made.
        grow = told;
      }
      observe() {}
      disconnect() {
        grow = () => {};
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

it('keeps a message that was searched for in view, however late a picture comes, until its reader moves', () => {
  vi.useFakeTimers();
  render(<List />);
  act(() => openRoom(room.id, 'chat', 'a'));
  grow();
  // Five seconds pass to show that the observer does not give up after a while.
  vi.advanceTimersByTime(5000);
  bring.mockClear();
  grow();
  expect(bring).toHaveBeenCalledOnce();
  act(() => void window.dispatchEvent(new Event('wheel')));
  // By now disconnect has replaced grow with an empty function, so no second scroll is counted.
  grow();
  expect(bring).toHaveBeenCalledOnce();
  expect(roomsStore.get().soughtId).toBeNull();
});
