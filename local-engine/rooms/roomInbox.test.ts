/*
 * Drives a started engine through its HTTP API as the owner and guests of a room, and checks which
 * inbox rows those people then get. The engine, the owner and Ada are set up anew before each
 * test, so marks and budgets do not carry over. Rows and the unread count are read together,
 * because marking a row may change one without the other. Where a change reaches the inbox with a
 * delay, a test opens an event stream first, triggers the change, and reads again only after an
 * inbox event.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { addBots, openRoom, type RoomClient } from './testRoom';
import { RoomPage } from './testRoomPage';

/**
 * Holds just the fields that the tests look at. `room` is optional because the inbox also returns
 * rows that belong to no room, which `readInbox` drops.
 */
interface Row {
  id: string;
  title: string;
  text: string;
  unread: boolean;
  room?: { id: string; title: string };
}

let tolva: TestEngine;
let owner: RoomClient;
let ada: RoomClient;
beforeEach(async () => {
  tolva = await TestEngine.start();
  const room = await openRoom(tolva, ['ada@example.test']);
  owner = room.owner;
  [ada] = room.guests as [RoomClient];
});
afterEach(() => tolva.remove());

/**
 * The count comes from its own endpoint and is not derived from the filtered rows, so the tests
 * notice when the two disagree.
 */
async function readInbox({ person }: RoomClient) {
  const { rows } = (await person.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  const { count } = (await person.call('GET', '/api/inbox/count')).body;
  return { rows: rows.filter(({ room }) => room), count };
}
const markRow = ({ person }: RoomClient, row: Row | undefined, as: string) =>
  person.call('POST', `/api/inbox/${row?.id}/${as}`, {});

test('an approval request in a room stays in the inbox of its admin until it is answered', async () => {
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  // The stream is opened before the message is sent, so that the inbox event cannot pass before
  // anyone listens.
  const pages = [await tolva.stream()];
  const { turnId } = (await ada.send('ask', [owl])).body;
  await pages[0]?.next(({ kind }) => kind === 'inbox');
  const { rows, count } = await readInbox(owner);
  expect(count).toBe(1);
  expect(rows).toMatchObject([{ unread: true, room: { id: owner.roomId, title: 'Launch' } }]);
  expect(await readInbox(ada)).toEqual({ rows: [], count: 0 });

  // Reading an approval request clears the count but keeps the row, because the request itself is
  // still open.
  await markRow(owner, rows[0], 'read');
  expect(await readInbox(owner)).toMatchObject({ rows: [{ unread: false }], count: 0 });
  const asked = (await owner.waitUntilIdle()).messages.at(-1);
  const { approvalId } = asked?.decision ?? {};
  // A second stream is used because marking the row above also publishes inbox events. Waiting on
  // the first stream could end with one of those, before the answer has taken effect.
  pages.push(await tolva.stream());
  await owner.call('POST', `/turns/${turnId}/c9`, { approvalId, decision: 'approved' });
  await pages[1]?.next(({ kind }) => kind === 'inbox');
  expect((await readInbox(owner)).rows).toEqual([]);
  for (const page of pages) page.close();

  // The second request is never answered. Removing the bot must close it, which clears the inbox
  // row and also takes the decision off the message in the room.
  await ada.send('ask', [owl]);
  await owner.waitUntilIdle();
  expect((await readInbox(owner)).count).toBe(1);
  await owner.call('POST', `/participants/${owl}/revoke`);
  expect((await readInbox(owner)).rows).toEqual([]);
  expect((await owner.read()).messages.at(-1)?.decision).toBeUndefined();
});

test('a request for a larger room budget appears in the inbox of the owner until it is resolved', async () => {
  await ada.call('POST', '/topup-request');
  const { rows, count } = await readInbox(owner);
  expect([count, rows]).toMatchObject([1, [{ title: 'Ada', room: { id: owner.roomId } }]]);
  expect((await readInbox(ada)).rows).toEqual([]);
  await markRow(owner, rows[0], 'read');
  expect(await readInbox(owner)).toMatchObject({ count: 0, rows: [{ unread: false }] });
  // Asking again while a request is open must not make it unread for an owner who has read it, so
  // the count stays at 0.
  await ada.call('POST', '/topup-request');
  expect((await readInbox(owner)).count).toBe(0);
  await markRow(owner, rows[0], 'unread');
  expect((await readInbox(owner)).count).toBe(1);
  await owner.call('POST', '/budget', { roomBudgetCapUsd: 80 });
  expect(await readInbox(owner)).toEqual({ rows: [], count: 0 });

  // The row id is built from the room and the person, so `rows[0]` from the first request also
  // addresses this new one.
  await ada.call('POST', '/topup-request');
  await markRow(owner, rows[0], 'done');
  expect((await readInbox(owner)).rows).toEqual([]);

  // A request must also go away when the person who made it is removed from the room.
  await ada.call('POST', '/topup-request');
  const page = await tolva.stream();
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  await page.next(({ kind }) => kind === 'inbox');
  expect(await readInbox(owner)).toEqual({ rows: [], count: 0 });
  page.close();
});

test('each person who asks for a larger room budget has a request of their own', async () => {
  // This owner hides the one from the setup. The test needs a room with two guests who can both
  // ask.
  const { owner, guests } = await openRoom(tolva, ['ben@example.test', 'eve@example.test']);
  const titles = async () => (await readInbox(owner)).rows.map(({ title }) => title);
  for (const guest of guests) await guest.call('POST', '/topup-request');
  expect(await titles()).toEqual(['Ben', 'Eve']);
  const [fromBen] = (await readInbox(owner)).rows;
  await markRow(owner, fromBen, 'read');
  // The empty object matches whatever the second row contains, so this checks that there are two
  // rows, that Ben's is read and that one unread row is left, which is Eve's.
  expect(await readInbox(owner)).toMatchObject({ count: 1, rows: [{ unread: false }, {}] });
  await markRow(owner, fromBen, 'done');
  expect(await titles()).toEqual(['Eve']);

  // Earlier versions stored a single request.
  const sql = "UPDATE rooms SET record = json_set(record, '$.budgetAsked', json(?)) WHERE id = ?";
  // Ben's request is stored as a bare object, and `json()` in the statement keeps it from becoming
  // a quoted string. When Eve asks, her request must be added to it instead of replacing it.
  const stored = JSON.stringify({ by: guests[0]?.id, at: 5 });
  tolva.engine.db.run(sql, stored, owner.roomId);
  await guests[1]?.call('POST', '/topup-request');
  expect(await titles()).toEqual(['Ben', 'Eve']);
  await owner.call('POST', '/budget', { roomBudgetCapUsd: 80 });
  expect(await titles()).toEqual([]);
});

test('a mention appears in the inbox until it is read, but not while the room is open', async () => {
  const sendMention = (text: string) => owner.send(text, [ada.id]);
  await sendMention('@Ada first');
  const { message } = (await sendMention('@Ada can you come?')).body as {
    message: { seqNo: number };
  };
  // A message without a mention must leave the waiting mention in place. The two mentions before
  // it give a single row with the later text, because a member's entry holds one mention.
  await owner.send('Nobody in particular');
  const waiting = await readInbox(ada);
  expect(waiting).toMatchObject({
    count: 1,
    rows: [{ title: 'Owner', text: '@Ada can you come?' }],
  });
  // The boundary is inclusive: reading up to the message before the mention keeps the row, and
  // reading up to the mention itself clears it.
  await ada.call('POST', '/read', { lastReadSeq: message.seqNo - 1 });
  expect((await readInbox(ada)).count).toBe(1);
  await ada.call('POST', '/read', { lastReadSeq: message.seqNo });
  expect(await readInbox(ada)).toEqual({ rows: [], count: 0 });

  await sendMention('@Ada again');
  await markRow(ada, (await readInbox(ada)).rows[0], 'done');
  expect((await readInbox(ada)).rows).toEqual([]);

  // A mention in an open room adds no row to the inbox.
  const page = new RoomPage(tolva, ada);
  // The mention is skipped only for people who are listening to the room when it is sent, so the
  // page must have loaded first.
  await page.waitUntil(() => page.list().length > 0);
  await sendMention('@Ada here you are');
  expect((await readInbox(ada)).rows).toEqual([]);
  await page.close();
});

test('a person added to a room gets an inbox row until they open the room', async () => {
  const listRooms = async () =>
    (await ada.person.call<{ rooms: object[] }>('GET', '/api/rooms')).body.rooms.length;
  const person = { kind: 'person', id: ada.id, payer: 'room' };
  const addAda = () => owner.call('POST', '/participants', person);
  // Ada joined by the link and is a member already, so adding her again causes no notice.
  await addAda();
  expect(await readInbox(ada)).toEqual({ rows: [], count: 0 });

  // This stream uses Ada's headers and is separate from the room, so it can report her inbox
  // changes while she is not a member.
  const page = await tolva.stream(undefined, ada.headers);
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  await page.next(({ kind }) => kind === 'inbox');
  expect(await listRooms()).toBe(0);
  await addAda();
  await page.next(({ kind }) => kind === 'inbox');
  expect(await listRooms()).toBe(1);
  const { rows, count } = await readInbox(ada);
  expect([count, rows]).toMatchObject([
    1,
    [{ text: '**Owner** added you to the room “Launch”.', room: { id: ada.roomId } }],
  ]);
  expect((await readInbox(owner)).rows).toEqual([]);
  // Opening the room is what clears the notice. The inbox event shows that this has happened, so
  // the rows are read only after it.
  const room = new RoomPage(tolva, ada);
  await page.next(({ kind }) => kind === 'inbox');
  expect(await readInbox(ada)).toEqual({ rows: [], count: 0 });
  await room.close();
  page.close();
});
