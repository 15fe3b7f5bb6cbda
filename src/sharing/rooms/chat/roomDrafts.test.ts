// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../../../engine/pageEvents';
import {
  archivePersonalData,
  restorePersonalData,
} from '../../../shell/engineState/session/personalStorage';

/** Simulates a page load. A reload keeps the tab storage, a new tab starts without it. */
async function openPage(stored: Record<string, string> = {}) {
  // The local storage is left alone, since all tabs share it. Only the tab storage decides whether
  // this page counts as a reload or as a new tab.
  sessionStorage.clear();
  for (const [key, value] of Object.entries(stored)) sessionStorage.setItem(key, value);
  // The imports have to follow this reset, so that the page starts with fresh modules and knows
  // just what the storage holds.
  vi.resetModules();
  const { roomTexts } = await import('./roomDrafts');
  const { useDraft } = await import('../../../shell/kit/useDraft');
  const { openRoom, roomsStore } = await import('../roomsStore');
  return {
    readDraft: roomTexts.get,
    writeDraft: roomTexts.set,
    getSendId: roomTexts.getSendId,
    confirmSent: roomTexts.confirmSent,
    useDraft: (roomId: string) => useDraft(roomTexts, roomId),
    openRoom,
    roomsStore,
  };
}

const text = 'Half a thought';

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it('restores an unsent draft and its send id after the tab was closed', async () => {
  const closed = await openPage();
  closed.writeDraft('r1', text);
  const id = closed.getSendId('r1', text);

  const page = await openPage();
  expect([page.readDraft('r1'), page.readDraft('r2')]).toEqual([text, '']);
  // The same text keeps its send id after the tab was closed, so a repeated attempt can be
  // recognised as the same message. Once the sending is confirmed, the same text gets a new id.
  expect(page.getSendId('r1', text)).toBe(id);
  page.confirmSent('r1', id);

  const next = await openPage();
  expect(next.readDraft('r1')).toBe('');
  expect(next.getSendId('r1', text)).not.toBe(id);
});

it('keeps separate drafts in two tabs', async () => {
  (await openPage()).writeDraft('r1', 'first');
  // Copied now, because opening the next page clears the tab storage. Passing the copy to openPage
  // later turns that page into a reload of the first tab.
  const first = { ...sessionStorage };
  (await openPage()).writeDraft('r1', 'second');

  const reloaded = await openPage(first);
  expect(reloaded.readDraft('r1')).toBe('first');
  reloaded.confirmSent('r1', reloaded.getSendId('r1', 'first'));
  expect(reloaded.readDraft('r1')).toBe('');
  // Confirming “first” must not remove “second”, which the other tab has left in the shared
  // storage.
  expect((await openPage()).readDraft('r1')).toBe('second');
});

it('does not show the draft of another tab in an open room', async () => {
  const page = await openPage();
  const { result, rerender, unmount } = renderHook(() => page.useDraft('r1'));
  (await openPage()).writeDraft('r1', 'of the other tab');
  // Both simulated tabs use one tab storage here. Without clearing it, the first page could find
  // the other tab's entry there, which cannot happen between real tabs.
  sessionStorage.clear();
  rerender();
  expect([result.current, page.readDraft('r1')]).toEqual(['', '']);
  unmount();
});

const signOut = (reason: 'signed-out' | 'other-session') => {
  // The data is archived before the event, and only for a real sign-out. When another session
  // takes over, it stays where it is.
  if (reason === 'signed-out') archivePersonalData();
  emitPageEvent('tolva:signed-out', { reason });
};

it.each([
  ['another session has replaced this one', 'other-session', true],
  ['the user has signed out', 'signed-out', false],
] as const)('restores the draft only for its author when %s', async (_, reason, isKept) => {
  restorePersonalData('bea');
  // openPage clears the tab storage, so a copy is passed in to keep what it held after the
  // restore.
  const page = await openPage({ ...sessionStorage });
  page.openRoom('r1');
  page.writeDraft('r1', text);
  const sendId = page.getSendId('r1', text);
  signOut(reason);
  // In the first case bea comes back and finds her draft, open room and send id. In the second cy
  // signs in and must find none of them.
  restorePersonalData(isKept ? 'bea' : 'cy');
  expect(page.readDraft('r1')).toBe(isKept ? text : '');
  expect(page.roomsStore.get().openRoomId).toBe(isKept ? 'r1' : null);
  expect(page.getSendId('r1', text) === sendId).toBe(isKept);

  // In both cases bea gets the draft back in the end, which shows that it was hidden from cy and
  // not deleted.
  signOut('signed-out');
  restorePersonalData('bea');
  expect(page.readDraft('r1')).toBe(text);
});
