// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { tell } from '../../../engine/pageEvents';
import * as toasts from '../../../shell/kit/ToastHost';
import { addFiles, dropFiles, readFiles } from './roomFiles';

/**
 * Roomfiles.ts listens for this event at module level, so telling it is enough to run its sign-out
 * handler.
 */
const signOut = () => tell('tolva:signed-out', { reason: 'signed-out' });

// Signing out unsets the room's entry in the module-level store, which would otherwise outlive a
// case.
afterEach(() => {
  vi.restoreAllMocks();
  signOut();
});

it.each([
  ['waits for its message', () => {}, ['plan.pdf']],
  ['was taken away again', () => dropFiles('r1', [readFiles('r1')[0]?.id ?? '']), []],
  ['belongs to somebody who has signed out', signOut, []],
])('a failed file that %s', async (_, happen, told) => {
  const toast = vi.spyOn(toasts, 'showToast').mockReturnValue();
  // The promise executor below runs at once and puts its reject here, so the test decides when the
  // upload fails.
  let fail = (_: Error) => {};
  vi.spyOn(RoomsApi, 'upload').mockReturnValue(
    new Promise((_, reject) => {
      fail = reject;
    }),
  );
  addFiles('r1', [new File(['x'], 'plan.pdf')]);
  expect(readFiles('r1')).toMatchObject([{ name: 'plan.pdf', path: null }]);
  happen();
  fail(new Error('offline'));
  await vi.waitFor(() => expect(readFiles('r1')).toEqual([]));
  // After a drop or a sign-out the list may be empty before the rejection is handled, so one more
  // timer turn gives an unwanted toast time to show up.
  await new Promise((resolve) => setTimeout(resolve));
  expect(toast.mock.calls.map(([text]) => text.split(':')[0])).toEqual(told);
});
