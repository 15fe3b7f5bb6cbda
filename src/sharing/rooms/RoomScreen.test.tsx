/*
 * Renders RoomScreen for room r1 in a test workspace and checks it through the DOM, the calls to
 * RoomsApi and the page events. The API calls are spied on, and a fake event source stands in for
 * the live stream. Tests change the room in two ways: they emit stream events, as the server
 * would, or write to the store with upsertRoom and patchRoom. The store and the draft texts live
 * outside React, so they are reset after each test.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../engine/endpoints/rooms';
import { EngineError } from '../../engine/errors';
import { onPageEvent } from '../../engine/pageEvents';
import type { RawRecord } from '../../engine/records/coerce';
import { normalizeSentMessage } from '../../engine/records/room';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { roomTexts } from './chat/roomDrafts';
import { RoomScreen } from './RoomScreen';
import { patchRoom, resetRooms, upsertRoom } from './roomsStore';
import { FakeEventSource } from './testing/fakeEventSource';
import { makeRoom } from './testing/makeRoom';

const old = { id: 'old', seqNo: 1, authorId: 'guest', authorName: 'Guest One', text: 'Long ago' };

// The stubs come before the render, because the effects of the screen start with it. The room is
// put in the store first as well, otherwise the tests would begin with the loading skeleton.
beforeEach(() => {
  FakeEventSource.install();
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  vi.spyOn(RoomsApi, 'presence').mockResolvedValue({});
  vi.spyOn(RoomsApi, 'get').mockResolvedValue(null);
  upsertRoom(makeRoom({ messages: [old] }));
  render(inWorkspace(<RoomScreen roomId="r1" mobile={false} />));
});
afterEach(() => {
  // Unmounts first, so that the effects are cleaned up while the store, the stubbed globals and
  // the spies are still in place.
  cleanup();
  resetRooms();
  roomTexts.set('r1', '');
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Looks the field up again on each call, and throws unless there is exactly one text box.
 */
const field = () => screen.getByRole('textbox');

it('does not send on Enter while a word is being composed, also in Safari', () => {
  const send = vi.spyOn(RoomsApi, 'send').mockResolvedValue(normalizeSentMessage({}));
  fireEvent.change(field(), { target: { value: '你好' } });
  fireEvent.keyDown(field(), { key: 'Enter', isComposing: true });
  // Safari sends the Enter that ends a composition after the composition is over, so isComposing
  // is false. Only key code 229 still tells it apart.
  fireEvent.keyDown(field(), { key: 'Enter', keyCode: 229 });
  expect(send).not.toHaveBeenCalled();
  // The same text is sent by a plain Enter, so it was the composition that held it back before.
  fireEvent.keyDown(field(), { key: 'Enter', keyCode: 13 });
  expect(send).toHaveBeenCalledOnce();
});

it('announces each message once to screen readers, and a bot answer when it is complete', () => {
  const getAnnouncement = () => document.querySelector('[aria-live="polite"]')?.textContent;
  const receiveMessage = (message: RawRecord) =>
    act(() => FakeEventSource.last.emit('room.message', message));
  // Both versions of the answer share id and seqNo, so the second one updates the message instead
  // of adding another.
  const answer = { id: 'a', seqNo: 3, authorKind: 'bot', authorId: 'owl', authorName: '@owl' };
  expect(getAnnouncement()).toBe('');
  receiveMessage({ id: 'mine', seqNo: 2, authorId: 'me', authorName: 'Ann Lee', text: 'My own' });
  // A half-written answer must stay silent, otherwise a screen reader would read out each piece
  // that arrives.
  receiveMessage({ ...answer, text: 'It **gro', turnId: 't', turnState: 'working' });
  expect(getAnnouncement()).toBe('');
  receiveMessage({ ...answer, text: 'It **grows**.', turnId: 't', turnState: 'done' });
  expect(getAnnouncement()).toBe('@owl: It grows.');
  receiveMessage({ ...old, id: 'new', seqNo: 4, text: 'Thanks' });
  expect(getAnnouncement()).toBe('Guest One: Thanks');
  // The log role is a polite live region by default. Without the explicit off, the list would
  // announce the messages a second time.
  expect(screen.getByRole('log').getAttribute('aria-live')).toBe('off');
});

it('shows that a question to a bot waits while the room is paused', () => {
  const reply = { id: 'a', seqNo: 2, authorKind: 'bot', turnId: 't', turnState: 'queued' };
  act(() => upsertRoom(makeRoom({ messages: [old, reply] })));
  // Copies the budget, so that only the paused flag differs between the steps.
  const setPaused = (paused: boolean) =>
    act(() => patchRoom('r1', ({ budget }) => ({ budget: { ...budget, paused } })));
  const hints = () => screen.queryAllByText(/answer once the room is resumed/).length;
  expect(hints()).toBe(0);
  setPaused(true);
  expect(hints()).toBe(1);
  setPaused(false);
  expect(hints()).toBe(0);
});

it('undoes a pause that fails, and says so only in the ribbon', async () => {
  vi.spyOn(RoomsApi, 'pause').mockRejectedValue(new EngineError('down', 0));
  const showError = vi.fn();
  const stop = onPageEvent('tolva:r20a-toast', showError);
  const toggle = async (role: 'button' | 'switch', isOn: Partial<{ pressed: boolean }>) => {
    // The async act waits until the rejected request has been handled. The check after it
    // therefore sees the state after the undo, not the optimistic one.
    await act(async () => fireEvent.click(screen.getByRole(role, { name: /^Pause/ })));
    expect(screen.getByRole(role, { name: /^Pause/, ...isOn })).toBeTruthy();
  };
  await toggle('button', { pressed: false });
  expect(showError).toHaveBeenCalledOnce();
  fireEvent.click(screen.getByRole('tab', { name: /Access/ }));
  await toggle('switch', {});
  // The count is still one: the failed switch in the Access tab raises no second toast event.
  expect(showError).toHaveBeenCalledOnce();
  stop();
});

it('shows that sending is blocked instead of the recipients when the budget is used up', () => {
  // Checks that the text is there at first, so that its absence below means something.
  expect(screen.getByText('People will read this.')).toBeTruthy();
  act(() => patchRoom('r1', ({ budget }) => ({ budget: { ...budget, exhausted: true } })));
  expect(screen.queryByText('People will read this.')).toBeNull();
  expect(screen.getByText(/^You can send again once the limit is raised/)).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Continue on my own model' }));
  expect(screen.getByText('People will read this.')).toBeTruthy();
});

it('marks new messages as read when the list is scrolled to the end', () => {
  const read = vi.spyOn(RoomsApi, 'read').mockResolvedValue({});
  const feed = screen.getByRole('log');
  // The test DOM has no layout, so the sizes are set by hand. With a height of 3000 and a visible
  // part of 500, the end is reached at 2500.
  const scrollTo = (scrollTop: number) => {
    Object.defineProperties(feed, {
      scrollHeight: { value: 3000, configurable: true },
      clientHeight: { value: 500, configurable: true },
    });
    feed.scrollTop = scrollTop;
    fireEvent.scroll(feed);
  };
  // Moves away from the end before the message arrives, so that it does not count as seen at once.
  scrollTo(100);
  const news = { id: 'new', seqNo: 2, authorId: 'guest', authorName: 'Guest One', text: 'Hi' };
  act(() => upsertRoom(makeRoom({ messages: [old, news], unreadCount: 1 })));
  // At 900 the visible part ends at 1400, which leaves 1600 below it, so the new message is still
  // unread.
  scrollTo(900);
  expect(read).not.toHaveBeenCalled();
  act(() => scrollTo(2500));
  // The room is marked as read up to seqNo 2, the newest message.
  expect(read.mock.calls).toEqual([['r1', 2]]);
});

it('sends dropped and pasted files after they have been uploaded', async () => {
  const send = vi.spyOn(RoomsApi, 'send').mockResolvedValue(normalizeSentMessage({}));
  const refuse = vi.fn();
  const stop = onPageEvent('tolva:r20a-toast', refuse);
  const upload = vi.spyOn(RoomsApi, 'upload');
  upload.mockImplementation(async (_, { name }) => `files/${name}`);
  const drop = (name: string) =>
    fireEvent.drop(screen.getByRole('log'), {
      dataTransfer: { types: ['Files'], files: [new File(['x'], name)], items: [] },
    });
  // fireEvent returns false when a handler has prevented the default action, which for a dropped
  // file would be that the browser opens it.
  expect(drop('plan.pdf')).toBe(false);
  const pasted = [new File(['x'], 'photo.png')];
  // Both pastes carry photo.png, yet the message expected below lists it once: a clipboard that
  // also has HTML is meant to count as copied text.
  const copiedText = ['text/html', 'text/plain', 'Files'];
  fireEvent.paste(field(), { clipboardData: { types: copiedText, files: pasted } });
  fireEvent.paste(field(), { clipboardData: { types: ['text/plain', 'Files'], files: pasted } });
  fireEvent.keyDown(field(), { key: 'Enter' });
  // The uploads are still running, so Enter must not send a message without its files.
  expect(send).not.toHaveBeenCalled();
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Send' });
  await waitFor(() => expect(button.disabled).toBe(false));
  // Affects only later uploads. The first two files are already done and stay in the draft.
  upload.mockRejectedValue(new EngineError('file_too_large', 413, 'file_too_large'));
  drop('film.mov');
  await waitFor(() => expect(refuse).toHaveBeenCalledOnce());
  fireEvent.keyDown(field(), { key: 'Enter' });
  await waitFor(() => expect(screen.queryByText('plan.pdf')).toBeNull());
  // The refused film.mov is left out, and files alone are enough to send. The fourth argument
  // differs between runs, so only its type is checked.
  const sent = ['r1', '', [], expect.any(String), ['files/plan.pdf', 'files/photo.png']];
  expect(send.mock.calls).toEqual([sent]);
  stop();
});

it('shows the text of a bot answer unchanged, and a button to open the answer', () => {
  // Markdown marks and tags would disappear from textContent if they were rendered, so an equal
  // string proves that the text is shown as it is.
  const text = '**Rents**\n<b>1</b>';
  const reply = { ...old, authorKind: 'bot', authorName: '@owl', turnId: 't', text };
  act(() => upsertRoom(makeRoom({ messages: [{ ...reply, turnState: 'done' }] })));
  expect(document.querySelector('.r20a-msg__body > p')?.textContent).toBe(text);
  expect(screen.getByText('@owl replied')).toBeTruthy();
  expect(screen.getByRole('button', { name: 'Open reply' })).toBeTruthy();
});

it('ignores clicks briefly after access to the room was revoked or restored', async () => {
  const isNew = () => document.querySelector('.r20a-room')?.getAttribute('data-new');
  expect(isNew()).toBe('false');
  // Covers both directions: the notice about lost access and the room that returns are different
  // elements, and both have to carry the mark.
  for (const accessRevoked of [true, false]) {
    act(() => patchRoom('r1', () => ({ accessRevoked })));
    expect(isNew()).toBe('true');
    await waitFor(() => expect(isNew()).toBe('false'));
  }
});

it('offers to add a bot in an empty room without bots', async () => {
  vi.spyOn(RoomsApi, 'directory').mockResolvedValue([]);
  const add = () => screen.queryByRole('button', { name: 'Add bot' });
  act(() => patchRoom('r1', () => ({ messages: [] })));
  expect(add()).toBeNull();
  act(() => patchRoom('r1', () => ({ bots: [] })));
  // `firstNewId` is missing until the messages have loaded. Before that, it is unknown whether
  // the room is empty.
  expect(add()).toBeNull();
  // Null, unlike a missing value, means that the messages have loaded, so the room is now known to
  // be empty.
  act(() => patchRoom('r1', () => ({ firstNewId: null })));
  fireEvent.click(add() as HTMLElement);
  expect(await screen.findByRole('dialog', { name: 'Add people & bots' })).toBeTruthy();
});
