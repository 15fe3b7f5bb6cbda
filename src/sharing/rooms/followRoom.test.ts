// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../engine/endpoints/rooms';
import { EngineError } from '../../engine/errors';
import type { Room } from '../../engine/records/roomTypes';
import { shareConnections } from '../../engine/stream/shareConnections';
import { followRoom } from './followRoom';
import { findRoom, forgetRooms, openRoom, roomsStore, upsertRoom } from './roomsStore';
import { FakeSource } from './testing/fakeSource';
import { makeRoom } from './testing/makeRoom';

/**
 * The id doubles as the text, so a message made here is not empty and counts as complete, unless
 * `more` gives it a turn state of queued or working.
 */
const said = (id: string, seqNo: number, more = {}) => ({ id, seqNo, at: 1, text: id, ...more });
const ids = () => findRoom('r1')?.messages.map(({ id }) => id);

/** The requests for the room that are still open, each with its answer to give. */
let asked: { answer: (room: Room) => void; fail: (error: Error) => void }[] = [];
/**
 * Does nothing until a test follows a room, so that `afterEach` can call it in any case.
 */
let stop = () => {};

/**
 * Answers the oldest open request. Advancing by 0 ms lets the promises run on, so the answer is
 * merged, and a follow-up request for a stale one is already in `asked`, when this returns.
 */
async function answer(room: Room): Promise<void> {
  asked.shift()?.answer(room);
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  FakeSource.install();
  vi.spyOn(RoomsApi, 'presence').mockResolvedValue({});
  // A request stays open until the test answers it, so events can be placed between the request
  // and its answer.
  vi.spyOn(RoomsApi, 'get').mockImplementation(
    () => new Promise((resolve, reject) => asked.push({ answer: resolve, fail: reject })),
  );
});
afterEach(() => {
  // Comes before the real timers return, because stopping clears a timer that was set with the
  // fake ones.
  stop();
  forgetRooms();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('keeps what was said after a refresh had left, and asks one at a time', async () => {
  stop = followRoom('r1');
  await answer(makeRoom({ messages: [said('a', 1)] }));
  // A budget event changes no field by itself, so it sends a refresh. At that moment only `a` is
  // known.
  FakeSource.last.say('room.budget', {});
  FakeSource.last.say('room.message', { message: said('c', 3) });
  // The message may come wrapped in `message` or bare, as here. It also comes after number 3 and
  // has to be sorted in before it.
  FakeSource.last.say('room.message', said('b', 2));
  // A request is still open, so this one only marks it as stale instead of sending a second.
  FakeSource.last.say('room.memory', {});
  expect(ids()).toEqual(['a', 'b', 'c']);
  expect(asked).toHaveLength(1);
  // The answer is older than the events.
  await answer(makeRoom({ messages: [said('a', 1)] }));
  expect(ids()).toEqual(['a', 'b', 'c']);
  // The stale mark makes the loop ask once more after the first answer.
  expect(asked).toHaveLength(1);
  await answer(makeRoom({ messages: [said('a', 1), said('b', 2)] }));
  // This time `c` was known when the request left, and its number 3 is not below the oldest in the
  // answer, 1. So its absence counts, and it goes.
  expect(ids()).toEqual(['a', 'b']);
  expect(asked).toHaveLength(0);
});

it('keeps earlier messages only where none is missing between', async () => {
  stop = followRoom('r1');
  await answer(makeRoom({ messages: [said('a', 1), said('b', 2)] }));
  FakeSource.last.say('room.budget', {});
  await answer(makeRoom({ messages: [said('b', 2), said('c', 3)] }));
  // The answer starts with `b`, which was known at the request, so there is no gap and `a` stays.
  expect(ids()).toEqual(['a', 'b', 'c']);
  FakeSource.last.say('room.budget', {});
  await answer(makeRoom({ messages: [said('x', 150), said('y', 151)] }));
  // Number 150 was not known at the request. Messages between 3 and 150 may be missing, so the
  // earlier ones are dropped.
  expect(ids()).toEqual(['x', 'y']);
});

it('shows what is new since the viewer came or came back, and never what they see arrive', async () => {
  const firstNew = () => findRoom('r1')?.firstNewId;
  const mine = said('b', 2, { authorId: 'me' });
  const messages = [said('a', 1), mine, said('c', 3)];
  stop = followRoom('r1');
  await answer(makeRoom({ readTo: 0 }));
  FakeSource.last.say('room.message', said('a', 1));
  // The first answer was empty and set the mark to null. What arrives after it leaves the mark
  // alone.
  expect(firstNew()).toBeNull();
  stop();
  stop = followRoom('r1');
  await answer(makeRoom({ messages, readTo: 1 }));
  // With `readTo` 1, number 2 would be the first new one, but it is the viewer's own, so the mark
  // goes to number 3.
  expect(firstNew()).toBe('c');
  FakeSource.last.say('room.message', said('d', 4));
  FakeSource.last.say('room.budget', {});
  await answer(makeRoom({ messages: [...messages, said('d', 4)], readTo: 3 }));
  // Worked out anew from `readTo` 3, the mark would jump to `d`. A refresh during the same visit
  // leaves it where it was.
  expect(firstNew()).toBe('c');
  // Coming back online counts as a new arrival, so the next answer sets the mark again, now from
  // `readTo` 4.
  window.dispatchEvent(new Event('online'));
  await answer(makeRoom({ messages: [...messages, said('d', 4), said('e', 5)], readTo: 4 }));
  expect(firstNew()).toBe('e');
});

it('counts what others say as unread, each answer once it is finished', async () => {
  const unread = () => findRoom('r1')?.unreadCount;
  const say = (...message: Parameters<typeof said>) =>
    FakeSource.last.say('room.message', said(...message));
  stop = followRoom('r1');
  await answer(makeRoom());
  say('a', 1);
  // The same id again is a change to a known message and adds nothing to the count.
  say('a', 1, { savedToMemory: true });
  say('b', 2, { authorId: 'me' });
  expect(unread()).toBe(1);
  const reply = { authorKind: 'bot', turnId: 't' };
  say('turn-t', 3, { ...reply, turnState: 'working' });
  expect(unread()).toBe(1);
  // The unfinished answer was not among the complete messages, so the same id counts now: its
  // number 3 is above 2, the last complete one.
  say('turn-t', 3, { ...reply, turnState: 'done' });
  expect(unread()).toBe(2);
});

it('frees what a long room holds once it is left', async () => {
  stop = followRoom('r1');
  const messages = Array.from({ length: 1000 }, (_, index) => said(`${index}`, index + 1));
  await answer(makeRoom({ messages }));
  expect(ids()).toHaveLength(1000);
  stop();
  expect(ids()?.at(-1)).toBe('999');
  // Leaving keeps the last 100 messages. The bound is loose, so that the exact number can change.
  expect(ids()?.length).toBeLessThan(200);
});

it('opens a stream that broke off again, and asks what it has missed', async () => {
  stop = followRoom('r1');
  await answer(makeRoom());
  const first = FakeSource.last;
  first.onerror?.();
  expect(first.isClosed).toBe(true);
  // The first pause is 500 ms, and it doubles with each further failure, up to ten seconds.
  await vi.advanceTimersByTimeAsync(600);
  expect(FakeSource.all).toHaveLength(2);
  await answer(makeRoom({ messages: [said('missed', 1)] }));
  expect(ids()).toEqual(['missed']);
});

it('reads the room only while somebody can see it', async () => {
  const show = (isHidden: boolean) => {
    // The getter has to change before the event is sent, because the listener reads
    // `document.hidden`.
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  stop = followRoom('r1');
  await answer(makeRoom());
  show(true);
  window.dispatchEvent(new Event('online'));
  // Being online again does not help a hidden page: no second stream is opened and nothing is
  // asked.
  expect([FakeSource.last.isClosed, FakeSource.all.length, asked.length]).toEqual([true, 1, 0]);
  show(false);
  await answer(makeRoom({ messages: [said('meanwhile', 1)] }));
  expect([FakeSource.last.isClosed, ids()]).toEqual([false, ['meanwhile']]);
});

it('asks now and then while other windows need the connections', async () => {
  stop = followRoom('r1');
  await answer(makeRoom({ messages: [said('a', 1)], readTo: 0 }));
  const others = Array.from({ length: 3 }, () =>
    shareConnections({ kind: 'screen', isHeld: () => true, settle: () => {} }),
  );
  // Once the room gives way, it closes its stream and asks at once, then again after 3000 ms.
  await vi.waitUntil(() => FakeSource.last.isClosed);
  await answer(makeRoom({ messages: [said('a', 1)], readTo: 1 }));
  await vi.advanceTimersByTimeAsync(3000);
  await answer(makeRoom({ messages: [said('a', 1), said('b', 2)], readTo: 1 }));
  expect([ids(), FakeSource.all.length]).toEqual([['a', 'b'], 1]);
  // The mark of what was new stays where the viewer has seen it.
  expect(findRoom('r1')?.firstNewId).toBe('a');
  for (const end of others) end();
  await vi.waitUntil(() => !FakeSource.last.isClosed);
});

// Without `EventSource` the constructor call throws; without `addEventListener` the stream fails
// after it was opened. Both end in a retry, which asks for the room again after 500 ms.
it.each([
  ['no streams', undefined],
  [
    'streams that know no names',
    class {
      /**
       * Needed because the retry closes the half-made stream first.
       */
      close() {}
    },
  ],
])('goes on by asking where there are %s', async (_, source) => {
  vi.stubGlobal('EventSource', source);
  stop = followRoom('r1');
  await answer(makeRoom());
  await vi.advanceTimersByTimeAsync(600);
  await answer(makeRoom({ messages: [said('new', 1)] }));
  expect(ids()).toEqual(['new']);
});

it('knows how far an answer is, and asks who may stop it', async () => {
  const turn = { turnId: 't', authorKind: 'bot', turnState: 'working' };
  const room = makeRoom({ messages: [said('a', 1, turn)], activeTurn: { turnId: 't' } });
  stop = followRoom('r1');
  await answer(room);
  FakeSource.last.say('room.turn', { turnId: 't', state: 'thinking', text: 'So far' });
  expect(findRoom('r1')?.messages[0]).toMatchObject({ text: 'So far', turnState: 'working' });
  FakeSource.last.say('room.turn', { turnId: 't', state: 'done' });
  expect(findRoom('r1')).toMatchObject({ activeTurn: null, messages: [{ turnState: 'done' }] });
  // The end of the turn has sent a refresh. It must be answered first, since an event during an
  // open request asks nothing yet.
  await answer(room);
  const before = asked.length;
  FakeSource.last.say('room.turn', { turnId: 'of somebody else', state: 'working' });
  expect(asked).toHaveLength(before + 1);
});

it.each([
  ['a bot is asked that waits until the pause ends', null, 'room.message', 'queued'],
  ['a bot begins', 'queued', 'room.turn', 'working'],
  ['a bot waits for a yes', 'working', 'room.turn', 'awaiting_owner'],
])('asks who may stop what, and who works, when %s', async (_, before, name, state) => {
  const reply = said('turn-t', 2, { authorKind: 'bot', turnId: 't', turnState: state });
  stop = followRoom('r1');
  await answer(makeRoom({ activeTurn: before && { turnId: 't', state: before } }));
  const payload = name === 'room.turn' ? { turnId: 't', state } : reply;
  // The repeated event matters for the queued message: there is still no active turn, so it marks
  // the open request as stale, and a second answer is due below. In the other cases the state is
  // already the same.
  for (let times = 0; times < 2; times += 1) FakeSource.last.say(name, payload);
  expect(asked).toHaveLength(1);
  const activeTurn = { turnId: 't', state, byMe: true };
  await answer(makeRoom({ activeTurn, messages: [reply] }));
  if (asked.length > 0) await answer(makeRoom({ activeTurn, messages: [reply] }));
  expect(findRoom('r1')?.activeTurn).toMatchObject(activeTurn);
  // What goes on as it was changes nothing else.
  FakeSource.last.say(name, payload);
  expect(asked).toHaveLength(0);
});

it('hears nothing more of a room that the viewer was put out of', async () => {
  stop = followRoom('r1');
  await answer(makeRoom());
  // Somebody else's removal just causes a refresh, which stays open for the late answer below.
  FakeSource.last.say('room.revoked', { participantId: 'guest' });
  expect(findRoom('r1')?.accessRevoked).toBe(false);
  FakeSource.last.say('room.revoked', { participantId: 'me' });
  // This answer was on its way.
  await answer(makeRoom({ messages: [said('secret', 1)] }));
  // The listeners went with the stream, so coming into view does not connect again.
  document.dispatchEvent(new Event('visibilitychange'));
  expect(FakeSource.last.isClosed).toBe(true);
  expect(findRoom('r1')).toMatchObject({ accessRevoked: true, messages: [] });
  expect(asked).toHaveLength(0);
  // Invited again.
  stop = followRoom('r1');
  await answer(makeRoom());
  expect(findRoom('r1')?.accessRevoked).toBe(false);
});

it('learns from a refusal that the room is closed to the viewer', async () => {
  upsertRoom(makeRoom());
  stop = followRoom('r1');
  asked.shift()?.fail(new EngineError('room', 404));
  await vi.advanceTimersByTimeAsync(0);
  expect(findRoom('r1')?.accessRevoked).toBe(true);

  // There is no record of this room to mark as revoked, so the refusal closes the open room
  // instead.
  openRoom('never seen');
  stop = followRoom('never seen');
  asked.shift()?.fail(new EngineError('room', 404));
  await vi.advanceTimersByTimeAsync(0);
  expect(roomsStore.get().openRoomId).toBeNull();
});
