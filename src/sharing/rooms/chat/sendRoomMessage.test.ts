// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { normalizeSentMessage } from '../../../engine/records/room';
import { findRoom, resetRooms, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { roomTexts } from './roomDrafts';
import { sendRoomMessage } from './sendRoomMessage';

let send = vi.spyOn(RoomsApi, 'send');
/**
 * The client message id is the fourth argument of RoomsApi.send.
 */
const sentIds = () => send.mock.calls.map(([, , , id]) => id);

beforeEach(() => {
  send = vi.spyOn(RoomsApi, 'send');
  upsertRoom(makeRoom());
});
afterEach(() => {
  vi.restoreAllMocks();
  resetRooms();
  // Draft texts live in a module-level object, so both rooms used here are emptied by hand.
  for (const id of ['r1', 'r2']) roomTexts.set(id, '');
  sessionStorage.clear();
});

it('reuses the message id until sending is confirmed, then creates a new one', async () => {
  send.mockRejectedValue(new Error('offline'));
  roomTexts.set('r1', 'Hello ');
  await expect(sendRoomMessage(makeRoom())).rejects.toThrow();
  expect(roomTexts.get('r1')).toBe('Hello ');
  await expect(sendRoomMessage(makeRoom())).rejects.toThrow();
  send.mockResolvedValue(normalizeSentMessage({}));
  await sendRoomMessage(makeRoom());
  expect(roomTexts.get('r1')).toBe('');
  roomTexts.set('r1', 'Hello');
  await sendRoomMessage(makeRoom());
  // Calls one and two were rejected and call three went through, so all three carry one id. Call
  // four has the same text but comes after the confirmation.
  const [first, again, confirmed, next] = sentIds();
  expect([again, confirmed]).toEqual([first, first]);
  expect(next).not.toBe(first);
});

it('keeps text that is typed while the message is being sent', async () => {
  roomTexts.set('r2', 'For the others');
  roomTexts.set('r1', 'Hello');
  send.mockImplementation(async () => {
    // The draft grows while the request is open. Only the sent 'Hello' is taken off the front,
    // which leaves 'again', and the draft of r2 is not touched.
    roomTexts.set('r1', 'Hello again');
    return normalizeSentMessage({});
  });
  await sendRoomMessage(makeRoom());
  expect([roomTexts.get('r1'), roomTexts.get('r2')]).toEqual(['again', 'For the others']);
});

it('shows a working bot after sending, unless only people are mentioned', async () => {
  const answer = { message: { id: 'm', seqNo: 4, text: 'x' }, turnId: 't', status: 'working' };
  send.mockResolvedValue(normalizeSentMessage(answer));
  // The response reports a turn here too, but mentioning only a person leaves wakesBot false, so
  // no placeholder is added.
  roomTexts.set('r1', '@guest thanks');
  await sendRoomMessage(makeRoom());
  expect(send.mock.calls[0]?.[2]).toEqual(['guest']);
  expect(findRoom('r1')?.messages.map(({ id }) => id)).toEqual(['m']);
  roomTexts.set('r1', 'Who can help?');
  await sendRoomMessage(makeRoom());
  // Both sends return message 'm', which is merged into one entry. The placeholder gets 4.5, which
  // sorts after message 4 and before a later 5.
  expect(findRoom('r1')).toMatchObject({
    activeTurn: { turnId: 't', state: 'working', byMe: true },
    messages: [{ id: 'm' }, { seqNo: 4.5, authorName: '@owl', turnState: 'working' }],
  });
});

it('keeps a bot answer that arrives before the send confirmation', async () => {
  const reply = { id: 'b', seqNo: 5, authorKind: 'bot', turnId: 't', turnState: 'done', text: '4' };
  send.mockImplementation(async () => {
    // The store receives the finished answer before send resolves. Message 4 must still sort
    // before answer 5, and the finished turn must not become active again.
    upsertRoom(makeRoom({ messages: [reply] }));
    const message = { id: 'm', seqNo: 4, text: '2+2?' };
    return normalizeSentMessage({ message, turnId: 't', status: 'working' });
  });
  roomTexts.set('r1', '2+2?');
  await sendRoomMessage(makeRoom());
  expect(findRoom('r1')?.messages.map(({ id }) => id)).toEqual(['m', 'b']);
  expect(findRoom('r1')?.activeTurn).toBeNull();
});
