/*
 * Starts an engine before each test, gives it messages and checks the frames that arrive on its
 * event streams. A stream begins with a greeting, then either continues after a known cursor or
 * repeats the running turn, and carries live events from there on. Frames arrive asynchronously
 * and collect in `frames`, so the tests wait with `next()` where a stream must have got to a
 * certain point.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { type ReceivedFrame, TestEngine } from '../../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const isEnd = (frame: ReceivedFrame) => frame.event?.type === 'turn.completed';
const isText = (frame: ReceivedFrame) => frame.event?.streamKind === 'assistant_text';
const textOf = (frames: ReceivedFrame[]) =>
  frames
    .filter(isText)
    .map((frame) => frame.event?.delta)
    .join('');

/** Names each frame by its content. Consecutive pieces of the same text count once. */
const describeFrames = (frames: ReceivedFrame[]): string[] => {
  const names = frames.map(({ kind, event, message, bot }) => {
    if (message) return `${kind} ${message.role} ${message.kind}`;
    if (bot) return `bot ${(bot as { busy: boolean }).busy ? 'busy' : 'idle'}`;
    return [event?.type ?? kind, event?.streamKind ?? event?.itemType].filter(Boolean).join(' ');
  });
  // Only neighbours are compared, so a name that returns after a different one is listed again.
  return names.filter((name, index) => name !== names[index - 1]);
};

test('sends the events of a turn in the order that the client expects', async () => {
  const stream = await tolva.stream();
  await tolva.send('image');
  await stream.next(isEnd);
  // The bot becomes idle after the end of the turn. Without this wait, the last expected name
  // could still be missing.
  await stream.next((frame) => frame.kind === 'bot' && !(frame.bot as { busy: boolean }).busy);
  expect(describeFrames(stream.frames)).toEqual([
    'hello',
    'message user text',
    'turn.started',
    'bot busy',
    'content.delta reasoning_text',
    'item.started tool_call',
    'item.completed tool_call',
    'message bot activity',
    'content.delta assistant_text',
    'item.completed assistant_text',
    'message bot text',
    'turn.completed',
    'bot idle',
  ]);
  const answer = stream.frames.findLast((frame) => frame.message)?.message;
  const written = stream.frames.find(isText)?.event;
  expect(answer).toMatchObject({ itemId: written?.itemId, turnId: written?.turnId });
  expect(answer).toMatchObject({ text: textOf(stream.frames), turnTerminal: true });
  stream.close();
});

test('resumes from a cursor without gaps or repetitions', async () => {
  const whole = await tolva.stream();
  const first = await tolva.stream();
  await tolva.send('table');
  await first.next(isText);
  // Drops both open streams. With 0 ms the closed period is over at once, so the next stream can
  // connect immediately.
  tolva.engine.events.cut(0);
  const second = await tolva.stream(first.lastId);
  await second.next(isEnd);
  // The turn has ended by now, so this stream must get its end from the log, not live.
  const rest = await tolva.stream(whole.lastId);
  await rest.next(isEnd);

  const ids = [...first.frames, ...second.frames].flatMap(({ id }) => id ?? []);
  const numbers = ids.map((id) => Number(id.split('-')[1]));
  // Each logged event raises the number by one. If the first is 5, the third must be 7; a gap or a
  // repetition where the two streams meet breaks the row.
  expect(numbers).toEqual(numbers.map((_, index) => (numbers[0] ?? 0) + index));
  expect(second.frames[0]).toMatchObject({ kind: 'hello', resumed: true });
  expect(textOf([...first.frames, ...second.frames])).toBe((await tolva.messages()).at(-1)?.text);
});

// A cursor joins the name of the log and an event number. The first case has a wrong name, the
// second a number beyond the last event. In the third the cursor stays as it was, but clearing the
// log gives the log a new name.
test.each([
  ['of another engine', () => 'another-12'],
  ['that is newer than all events', (known: string) => known.replace(/-.*/, '-99999')],
  ['that was forgotten', (known: string) => known],
])('does not resume from a cursor %s', async (which, change) => {
  await tolva.ask('hello');
  const known = (await tolva.stream()).frames[0]?.cursor as string;
  if (which.includes('forgotten')) tolva.engine.events.forgetCursors();
  const stream = await tolva.stream(change(known));
  expect(stream.frames[0]).toMatchObject({ kind: 'hello', resumed: false });
});

test('repeats a running turn for a page that connects later', async () => {
  const first = await tolva.stream();
  await tolva.send('file slow');
  await first.next((frame) => isText(frame) && textOf(first.frames).length > 200);
  const second = await tolva.stream();
  await second.next(isText);
  // The greeting and the repeated frames are written without an id, while events from the log have
  // one.
  const again = second.frames.filter(({ id }) => id === undefined);
  expect(describeFrames(again)).toEqual([
    'hello',
    'turn.started',
    'item.completed tool_call',
    'content.delta assistant_text',
  ]);
  expect(textOf(first.frames)).toContain(textOf(again));
  const known = new Set(first.frames.map(({ event }) => event?.eventId));
  expect(again.some(({ event }) => event && known.has(event.eventId))).toBe(false);
  await second.next(isEnd);
  // The repeated text and the live pieces after it must add up to the stored answer, so nothing is
  // lost or doubled where they meet.
  expect(textOf(second.frames)).toBe((await tolva.messages()).at(-1)?.text);
});

test('sends all streams of an account the same cursor when another stream opens', async () => {
  const first = await tolva.stream();
  await tolva.ask('hello');
  // Opening it pings both streams of this person with the same cursor, without waiting for the
  // 15-second timer.
  const second = await tolva.stream();
  const isPing = ({ kind }: ReceivedFrame) => kind === 'ping';
  const [before, after] = [await first.next(isPing), await second.next(isPing)];
  // Two missing ids would also be equal, so this one must exist.
  expect(before.id).toBeTruthy();
  expect(after.id).toBe(before.id);
});

test('sends only the first and the latest of many rapid updates', async () => {
  const stream = await tolva.stream();
  // The loop never yields, so the 100 ms timer cannot fire before it ends. Update 1 goes out at
  // once, and each later one replaces the `read` that waits, until only that of 400 is left.
  for (let length = 1; length <= 400; length += 1) {
    const read = () => ({ kind: 'bot.queued' as const, queues: { t: Array(length).fill('') } });
    tolva.engine.events.publishLatest(LOOPBACK_ACCOUNT, 'queues', read);
  }
  const lengthOf = ({ queues }: ReceivedFrame) => (queues as { t: string[] } | undefined)?.t.length;
  await stream.next((frame) => lengthOf(frame) === 400);
  // The greeting has no queues and gives undefined.
  expect(stream.frames.map(lengthOf)).toEqual([undefined, 1, 400]);
  stream.close();
});

test('hides the events of an account from others, and ends the stream after the sign-out', async () => {
  await tolva.call('POST', '/api/auth/email/start', { email: 'ada@example.com' });
  const code = tolva.readMailedCode();
  const signedIn = await tolva.call('POST', '/api/auth/email/verify', {
    email: 'ada@example.com',
    code,
  });
  const cookie = signedIn.headers.get('set-cookie')?.split(';')[0] ?? '';
  const otherStream = await tolva.stream(undefined, { cookie });
  await tolva.ask('hello');
  const feedback = await tolva.call('POST', '/api/feedback', { text: 'Nice' }, { cookie });
  expect(feedback.status).toBe(404);
  // The turn belongs to another account, so nothing may follow the greeting here.
  expect(otherStream.frames.map(({ kind }) => kind)).toEqual(['hello']);

  await tolva.call('POST', '/api/auth/logout', undefined, { cookie });
  // No frame matches, so only the end of the stream can settle this wait. Access is checked once a
  // second, so the end may come a moment after the sign-out.
  await expect(otherStream.next((frame) => frame.kind === 'never')).rejects.toThrow('ended');
  expect((await tolva.call('GET', '/api/bots', undefined, { cookie })).status).toBe(401);
});
