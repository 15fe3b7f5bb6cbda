// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../engine/endpoints/rooms';
import { EngineError } from '../../engine/errors';
import type { Room } from '../../engine/records/roomTypes';
import { shareConnections } from '../../engine/stream/shareConnections';
import { findRoom, openRoom, resetRooms, roomsStore, upsertRoom } from './roomsStore';
import { syncRoom } from './syncRoom';
import { FakeEventSource } from './testing/fakeEventSource';
import { makeRoom } from './testing/makeRoom';

/**
 * The text equals the id. The position in the room comes from seqNo, not from the order of
 * arrival.
 */
const createMessage = (id: string, seqNo: number, more = {}) => ({
  id,
  seqNo,
  at: 1,
  text: id,
  ...more,
});
const ids = () => findRoom('r1')?.messages.map(({ id }) => id);

/** The pending requests for the room. */
let pendingRequests: { answer: (room: Room) => void; fail: (error: Error) => void }[] = [];
/**
 * Ends the sync that the test started last. Does nothing until a test has called syncRoom.
 */
let stop = () => {};

/**
 * Answers the oldest pending request, then advances the fake clock by 0 ms so that the code
 * waiting for the response has run before the next assertion. Does nothing to the room if no
 * request is pending.
 */
async function respond(room: Room): Promise<void> {
  pendingRequests.shift()?.answer(room);
  await vi.advanceTimersByTimeAsync(0);
}

// Fake timers are installed before a test calls syncRoom, so its delays and polling follow the
// test clock. Requests for the room stay pending until a test answers them, which lets events
// arrive in between.
beforeEach(() => {
  vi.useFakeTimers();
  pendingRequests = [];
  FakeEventSource.install();
  vi.spyOn(RoomsApi, 'presence').mockResolvedValue({});
  vi.spyOn(RoomsApi, 'get').mockImplementation(
    () => new Promise((resolve, reject) => pendingRequests.push({ answer: resolve, fail: reject })),
  );
});
// The sync ends while its room is still in the store and the timers are still fake. Then the store
// is emptied and the real globals return.
afterEach(() => {
  stop();
  resetRooms();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('keeps messages that are newer than a refresh, and sends one refresh at a time', async () => {
  stop = syncRoom('r1');
  await respond(makeRoom({ messages: [createMessage('a', 1)] }));
  // The first request has been answered, so this event starts the one that is counted below.
  FakeEventSource.last.emit('room.budget', {});
  // A message may be wrapped in a field or be the payload itself. "c" arrives before "b", but they
  // are sorted by seqNo.
  FakeEventSource.last.emit('room.message', { message: createMessage('c', 3) });
  FakeEventSource.last.emit('room.message', createMessage('b', 2));
  FakeEventSource.last.emit('room.memory', {});
  expect(ids()).toEqual(['a', 'b', 'c']);
  // The memory event asks for another refresh, which has to wait until the running request is
  // answered.
  expect(pendingRequests).toHaveLength(1);
  // Simulates a response that the engine created before it sent the events.
  await respond(makeRoom({ messages: [createMessage('a', 1)] }));
  // "b" and "c" arrived after the request was sent, so their absence from the response does not
  // remove them.
  expect(ids()).toEqual(['a', 'b', 'c']);
  // This is the postponed refresh.
  expect(pendingRequests).toHaveLength(1);
  await respond(makeRoom({ messages: [createMessage('a', 1), createMessage('b', 2)] }));
  // "c" was known before this request was sent, so now its absence means that it is gone.
  expect(ids()).toEqual(['a', 'b']);
  expect(pendingRequests).toHaveLength(0);
});

it('keeps earlier messages only if there is no gap to the new page', async () => {
  stop = syncRoom('r1');
  await respond(makeRoom({ messages: [createMessage('a', 1), createMessage('b', 2)] }));
  FakeEventSource.last.emit('room.budget', {});
  // The page shares "b" with the known messages, so nothing can be missing between them and "a" is
  // kept.
  await respond(makeRoom({ messages: [createMessage('b', 2), createMessage('c', 3)] }));
  expect(ids()).toEqual(['a', 'b', 'c']);
  FakeEventSource.last.emit('room.budget', {});
  // The known messages end at 3 and the page starts at 150. Keeping the old ones would hide the
  // gap, so they are dropped.
  await respond(makeRoom({ messages: [createMessage('x', 150), createMessage('y', 151)] }));
  expect(ids()).toEqual(['x', 'y']);
});

// The marker is set from readTo when the room is entered, and moves later only for messages that
// were missed.
it('marks the first new message since the last visit, but no message seen arriving', async () => {
  const firstNew = () => findRoom('r1')?.firstNewId;
  const mine = createMessage('b', 2, { authorId: 'me' });
  const messages = [createMessage('a', 1), mine, createMessage('c', 3)];
  stop = syncRoom('r1');
  await respond(makeRoom({ readTo: 0 }));
  FakeEventSource.last.emit('room.message', createMessage('a', 1));
  // The message came through the stream while the room was open, so it is not marked although
  // readTo is 0.
  expect(firstNew()).toBeNull();
  stop();
  stop = syncRoom('r1');
  await respond(makeRoom({ messages, readTo: 1 }));
  // "a" is read, because its seqNo is not above readTo 1, and "b" is the user's own message. That
  // leaves "c".
  expect(firstNew()).toBe('c');
  FakeEventSource.last.emit('room.message', createMessage('d', 4));
  FakeEventSource.last.emit('room.budget', {});
  await respond(makeRoom({ messages: [...messages, createMessage('d', 4)], readTo: 3 }));
  // "d" is above readTo 3, but it was seen arriving, so the marker stays.
  expect(firstNew()).toBe('c');
  // Coming back online triggers a refresh. "e" is known only from its response, not from the
  // stream, so the marker moves to it.
  window.dispatchEvent(new Event('online'));
  await respond(
    makeRoom({ messages: [...messages, createMessage('d', 4), createMessage('e', 5)], readTo: 4 }),
  );
  expect(firstNew()).toBe('e');
});

it('counts messages of others as unread, and a bot answer once it is complete', async () => {
  const unread = () => findRoom('r1')?.unreadCount;
  const emitMessage = (...message: Parameters<typeof createMessage>) =>
    FakeEventSource.last.emit('room.message', createMessage(...message));
  stop = syncRoom('r1');
  await respond(makeRoom());
  emitMessage('a', 1);
  // The same id again is an update of a known message and is not counted twice.
  emitMessage('a', 1, { savedToMemory: true });
  emitMessage('b', 2, { authorId: 'me' });
  expect(unread()).toBe(1);
  const reply = { authorKind: 'bot', turnId: 't' };
  // The unfinished answer is already in the room, but it counts only when the same message arrives
  // as done.
  emitMessage('turn-t', 3, { ...reply, turnState: 'working' });
  expect(unread()).toBe(1);
  emitMessage('turn-t', 3, { ...reply, turnState: 'done' });
  expect(unread()).toBe(2);
});

it('drops old messages of a long room after leaving it', async () => {
  stop = syncRoom('r1');
  // The seqNo is one higher than the id, so the newest message has the id "999".
  const messages = Array.from({ length: 1000 }, (_, index) => createMessage(`${index}`, index + 1));
  await respond(makeRoom({ messages }));
  expect(ids()).toHaveLength(1000);
  stop();
  expect(ids()?.at(-1)).toBe('999');
  // The bound is deliberately loose: the test checks that the list shrinks from the old end, not
  // the exact number that stays.
  expect(ids()?.length).toBeLessThan(200);
});

it('reopens a broken stream, and loads the missed messages', async () => {
  stop = syncRoom('r1');
  await respond(makeRoom());
  const first = FakeEventSource.last;
  first.onerror?.();
  expect(first.isClosed).toBe(true);
  // Long enough for the delay before the stream is reopened.
  await vi.advanceTimersByTimeAsync(600);
  expect(FakeEventSource.all).toHaveLength(2);
  await respond(makeRoom({ messages: [createMessage('missed', 1)] }));
  expect(ids()).toEqual(['missed']);
});

it('closes the stream while the page is hidden, and refreshes when it is shown again', async () => {
  const show = (isHidden: boolean) => {
    // Changing the property fires no event, so the event is dispatched by hand.
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  stop = syncRoom('r1');
  await respond(makeRoom());
  show(true);
  // Being online again must not reopen the stream or send a request while the page is hidden:
  // there is still one source, and no request is pending.
  window.dispatchEvent(new Event('online'));
  expect([
    FakeEventSource.last.isClosed,
    FakeEventSource.all.length,
    pendingRequests.length,
  ]).toEqual([true, 1, 0]);
  show(false);
  await respond(makeRoom({ messages: [createMessage('meanwhile', 1)] }));
  expect([FakeEventSource.last.isClosed, ids()]).toEqual([false, ['meanwhile']]);
});

it('polls while other windows use the connections, then reopens the stream', async () => {
  stop = syncRoom('r1');
  await respond(makeRoom({ messages: [createMessage('a', 1)], readTo: 0 }));
  // Three other holders take up the shared connections, so the room has to give up its stream.
  const others = Array.from({ length: 3 }, () =>
    shareConnections({ kind: 'screen', isHeld: () => true, settle: () => {} }),
  );
  await vi.waitUntil(() => FakeEventSource.last.isClosed);
  // The first request comes when polling starts, and the next one within 3 seconds. No second
  // event source is created meanwhile.
  await respond(makeRoom({ messages: [createMessage('a', 1)], readTo: 1 }));
  await vi.advanceTimersByTimeAsync(3000);
  await respond(makeRoom({ messages: [createMessage('a', 1), createMessage('b', 2)], readTo: 1 }));
  expect([ids(), FakeEventSource.all.length]).toEqual([['a', 'b'], 1]);
  // The marker of the first unread message stays while the room is open.
  expect(findRoom('r1')?.firstNewId).toBe('a');
  // Once the others release their connections, the room gets a stream again.
  for (const end of others) end();
  await vi.waitUntil(() => !FakeEventSource.last.isClosed);
});

it.each([
  ['no event streams', undefined],
  [
    'event streams without named events',
    class {
      /**
       * The class can be constructed and closed, but has no addEventListener, so named events
       * cannot be received.
       */
      close() {}
    },
  ],
])('polls for new messages if the browser has %s', async (_, source) => {
  // Replaces the fake from beforeEach and has to happen before syncRoom looks for event streams.
  vi.stubGlobal('EventSource', source);
  stop = syncRoom('r1');
  await respond(makeRoom());
  await vi.advanceTimersByTimeAsync(600);
  await respond(makeRoom({ messages: [createMessage('new', 1)] }));
  expect(ids()).toEqual(['new']);
});

it('updates an answer from turn events, and refreshes for an unknown turn', async () => {
  const turn = { turnId: 't', authorKind: 'bot', turnState: 'working' };
  const room = makeRoom({ messages: [createMessage('a', 1, turn)], activeTurn: { turnId: 't' } });
  stop = syncRoom('r1');
  await respond(room);
  FakeEventSource.last.emit('room.turn', { turnId: 't', state: 'thinking', text: 'So far' });
  // The state "thinking" of the event leaves the message as "working".
  expect(findRoom('r1')?.messages[0]).toMatchObject({ text: 'So far', turnState: 'working' });
  FakeEventSource.last.emit('room.turn', { turnId: 't', state: 'done' });
  // The end of the turn shows at once, before a response arrives.
  expect(findRoom('r1')).toMatchObject({ activeTurn: null, messages: [{ turnState: 'done' }] });
  await respond(room);
  // Compares with the number before the event, so requests that are still pending from earlier
  // steps do not matter.
  const before = pendingRequests.length;
  FakeEventSource.last.emit('room.turn', { turnId: 'of somebody else', state: 'working' });
  expect(pendingRequests).toHaveLength(before + 1);
});

it.each([
  ['a question to a paused bot is queued', null, 'room.message', 'queued'],
  ['a bot starts working', 'queued', 'room.turn', 'working'],
  ['a bot waits for an approval', 'working', 'room.turn', 'awaiting_owner'],
])('refreshes the active turn once when %s', async (_, before, name, state) => {
  // The same state is used in the message and in the event, so each row works with either kind of
  // event.
  const reply = createMessage('turn-t', 2, { authorKind: 'bot', turnId: 't', turnState: state });
  stop = syncRoom('r1');
  await respond(makeRoom({ activeTurn: before && { turnId: 't', state: before } }));
  const payload = name === 'room.turn' ? { turnId: 't', state } : reply;
  // Sends the event twice to show that a repetition starts no second request at the same time.
  for (let times = 0; times < 2; times += 1) FakeEventSource.last.emit(name, payload);
  expect(pendingRequests).toHaveLength(1);
  const activeTurn = { turnId: 't', state, byMe: true };
  await respond(makeRoom({ activeTurn, messages: [reply] }));
  // The repeated event may have postponed another refresh. It is answered too, so that the count
  // below starts at zero.
  if (pendingRequests.length > 0) await respond(makeRoom({ activeTurn, messages: [reply] }));
  expect(findRoom('r1')?.activeTurn).toMatchObject(activeTurn);
  // An event without a change must not trigger a refresh.
  FakeEventSource.last.emit(name, payload);
  expect(pendingRequests).toHaveLength(0);
});

it('stops syncing after access was revoked, until the user is invited again', async () => {
  stop = syncRoom('r1');
  await respond(makeRoom());
  FakeEventSource.last.emit('room.revoked', { participantId: 'guest' });
  // The event names another participant, so the user keeps access.
  expect(findRoom('r1')?.accessRevoked).toBe(false);
  FakeEventSource.last.emit('room.revoked', { participantId: 'me' });
  // Simulates a response that arrives after the user has lost access.
  await respond(makeRoom({ messages: [createMessage('secret', 1)] }));
  // Normally this event makes a visible room refresh, but after the revocation it must start
  // neither a stream nor a request.
  document.dispatchEvent(new Event('visibilitychange'));
  expect(FakeEventSource.last.isClosed).toBe(true);
  expect(findRoom('r1')).toMatchObject({ accessRevoked: true, messages: [] });
  expect(pendingRequests).toHaveLength(0);
  // The user was invited again.
  stop = syncRoom('r1');
  await respond(makeRoom());
  expect(findRoom('r1')?.accessRevoked).toBe(false);
});

it('marks a room as revoked after a 404, and closes a room that was never loaded', async () => {
  // The room has to be in the store, because only a known room can be marked as revoked and stay
  // visible.
  upsertRoom(makeRoom());
  stop = syncRoom('r1');
  pendingRequests.shift()?.fail(new EngineError('room', 404));
  await vi.advanceTimersByTimeAsync(0);
  expect(findRoom('r1')?.accessRevoked).toBe(true);

  // Sets the open id although the store has no such room. After the 404 there is nothing to mark,
  // so the room is closed instead.
  openRoom('never seen');
  stop = syncRoom('never seen');
  pendingRequests.shift()?.fail(new EngineError('room', 404));
  await vi.advanceTimersByTimeAsync(0);
  expect(roomsStore.get().openRoomId).toBeNull();
});
