// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { EngineError } from '../../../engine/errors';
import { emitPageEvent } from '../../../engine/pageEvents';
import * as toasts from '../../../shell/kit/ToastHost';
import { makeRoom } from '../testing/makeRoom';
import {
  addRoomDraftFiles,
  describeUploadError,
  removeRoomDraftFiles,
  roomFiles,
} from './roomDraftFiles';

const signOut = () => emitPageEvent('tolva:signed-out', { reason: 'signed-out' });

afterEach(() => {
  vi.restoreAllMocks();
  // Signing out also empties the visible draft files, so each test starts without those of the one
  // before.
  signOut();
});

it.each([
  ['was not removed', () => {}, ['plan.pdf']],
  [
    'was removed by the user',
    () => removeRoomDraftFiles('r1', [roomFiles.get('r1')[0]?.uploadId ?? '']),
    [],
  ],
  ['was hidden when the user signed out', signOut, []],
])(
  'shows an upload error only for a file still in the draft: the file %s',
  async (_, changeDraft, shownErrors) => {
    const toast = vi.spyOn(toasts, 'showToast').mockReturnValue();
    // Replaced as soon as the upload is called. addRoomDraftFiles runs up to that call
    // synchronously, so `fail` already rejects the right promise when it is used below.
    let fail = (_: Error) => {};
    vi.spyOn(RoomsApi, 'upload').mockReturnValue(
      new Promise((_, reject) => {
        fail = reject;
      }),
    );
    addRoomDraftFiles('r1', [new File(['x'], 'plan.pdf')]);
    expect(roomFiles.get('r1')).toMatchObject([{ name: 'plan.pdf' }]);
    changeDraft();
    fail(new Error('offline'));
    // Where the file was removed or hidden, the list is empty already and this passes at once. The
    // timer after it lets the rejection be handled first, otherwise a wrong toast could come too
    // late to be noticed.
    await vi.waitFor(() => expect(roomFiles.get('r1')).toEqual([]));
    await new Promise((resolve) => setTimeout(resolve));
    // A toast reads “plan.pdf: reason”, so the part before the colon is the file name.
    expect(toast.mock.calls.map(([text]) => text.split(':')[0])).toEqual(shownErrors);
  },
);

it('restores uploaded draft files after a reload, until they are removed', async () => {
  const openPage = async () => {
    // Forgets the loaded modules but not the browser storage, as a reload does. RoomsApi must
    // therefore be imported again here: a spy on the instance imported at the top would not reach
    // the new roomDraftFiles.
    vi.resetModules();
    const { RoomsApi } = await import('../../../engine/endpoints/rooms');
    const upload = vi.spyOn(RoomsApi, 'upload').mockResolvedValueOnce('files/1/plan.pdf');
    // Applies from the second upload on, so plan.pdf finishes and late.pdf stays pending.
    upload.mockReturnValue(new Promise(() => {}));
    const files = await import('./roomDraftFiles');
    const list = () =>
      files.roomFiles.get('r1').map(({ name, uploaded }) => [name, uploaded?.path]);
    return { ...files, list };
  };
  const first = await openPage();
  first.addRoomDraftFiles('r1', [new File(['x'], 'plan.pdf'), new File(['x'], 'late.pdf')]);
  const ready = ['plan.pdf', 'files/1/plan.pdf'];
  await vi.waitFor(() => expect(first.list()).toEqual([ready, ['late.pdf', undefined]]));

  const second = await openPage();
  // The pending late.pdf is gone, because only a finished upload has a path that can be restored.
  expect(second.list()).toEqual([ready]);
  second.removeRoomDraftFiles('r1', [second.roomFiles.get('r1')[0]?.uploadId ?? '']);
  expect((await openPage()).list()).toEqual([]);
});

// Ann Lee owns the room. A guest reads her name for the two limits that she can change, while she
// herself gets the general text that mentions “Limits”. The code disk_full is not one of these
// limits, so even a guest gets the general text.
it.each([
  ['storage_full', 'guest', /no space left for files\. Ann Lee can/],
  ['file_too_large', 'guest', /larger than the room allows\. Ann Lee can/],
  ['storage_full', 'me', /“Limits”/],
  ['disk_full', 'guest', /^The disk is full/],
])('describes the upload error %s to the member %s', (code, viewer, text) => {
  const people = makeRoom().people.map((one) => ({ ...one, isMe: one.id === viewer }));
  expect(describeUploadError(new EngineError(code, 507, code), people)).toMatch(text);
});
