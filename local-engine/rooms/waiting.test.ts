/*
 * Checks when a room puts a row into somebody's inbox and what takes it out again: approvals,
 * budget requests, mentions and being added by somebody else. Each test starts with a new engine,
 * an owner and one guest, Ada. The tests act through the API as one person and then read the inbox
 * of both or either. Where a change reaches the inbox by way of an event, the stream is opened
 * before the step that causes it, and the test waits on it before it looks.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { RoomPage } from './testPage';
import { bringBots, openRoom, type Seat } from './testRoom';

interface Row {
  id: string;
  title: string;
  text: string;
  unread: boolean;
  room?: { id: string; title: string };
}

let tolva: TestEngine;
let owner: Seat;
let ada: Seat;
beforeEach(async () => {
  tolva = await TestEngine.start();
  const room = await openRoom(tolva, ['ada@example.test']);
  owner = room.owner;
  [ada] = room.guests as [Seat];
});
afterEach(() => tolva.remove());

/**
 * Only rows that belong to a room are returned, while the count is the engine's own figure for the
 * whole inbox.
 */
async function inboxOf({ person }: Seat) {
  const { rows } = (await person.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  const { count } = (await person.call('GET', '/api/inbox/count')).body;
  return { rows: rows.filter(({ room }) => room), count };
}
const mark = ({ person }: Seat, row: Row | undefined, as: string) =>
  person.call('POST', `/api/inbox/${row?.id}/${as}`, {});

test('a bot that waits for a yes in a room waits in the inbox of its admin, until it has it', async () => {
  const [owl] = (await bringBots(tolva, owner, ['Owl'])) as [string];
  // Opened before Ada asks, so that the event cannot pass unheard.
  const pages = [await tolva.stream()];
  const { turnId } = (await ada.say('ask', [owl])).body;
  await pages[0]?.next(({ kind }) => kind === 'inbox');
  const { rows, count } = await inboxOf(owner);
  expect(count).toBe(1);
  expect(rows).toMatchObject([{ unread: true, room: { id: owner.roomId, title: 'Launch' } }]);
  // Ada asked but cannot approve, so nothing waits for her.
  expect(await inboxOf(ada)).toEqual({ rows: [], count: 0 });

  await mark(owner, rows[0], 'read');
  // Reading lowers the count but keeps the row, since the approval is still open.
  expect(await inboxOf(owner)).toMatchObject({ rows: [{ unread: false }], count: 0 });
  const asked = (await owner.quiet()).messages.at(-1);
  const { approvalId } = asked?.decision ?? {};
  // A stream of its own for the second wait, so that an inbox event still unread on the first is
  // not taken for the one that follows the approval.
  pages.push(await tolva.stream());
  await owner.call('POST', `/turns/${turnId}/c9`, { approvalId, decision: 'approved' });
  await pages[1]?.next(({ kind }) => kind === 'inbox');
  expect((await inboxOf(owner)).rows).toEqual([]);
  for (const page of pages) page.close();

  // A bot that is gone waits for nothing.
  await ada.say('ask', [owl]);
  await owner.quiet();
  expect((await inboxOf(owner)).count).toBe(1);
  await owner.call('POST', `/participants/${owl}/revoke`);
  expect((await inboxOf(owner)).rows).toEqual([]);
  // The open request must vanish from the room as well, not just from the inbox.
  expect((await owner.read()).messages.at(-1)?.decision).toBeUndefined();
});

test('who asks for a larger budget waits for those who can give it, and leads them into the room', async () => {
  await ada.call('POST', '/topup-request');
  const { rows, count } = await inboxOf(owner);
  expect([count, rows]).toMatchObject([1, [{ title: 'Ada', room: { id: owner.roomId } }]]);
  expect((await inboxOf(ada)).rows).toEqual([]);
  await mark(owner, rows[0], 'read');
  expect(await inboxOf(owner)).toMatchObject({ count: 0, rows: [{ unread: false }] });
  // Who asks again means the same.
  await ada.call('POST', '/topup-request');
  // The row was marked as read above, and the repeated request must not make it unread again.
  expect((await inboxOf(owner)).count).toBe(0);
  await mark(owner, rows[0], 'unread');
  expect((await inboxOf(owner)).count).toBe(1);
  // Setting the limit settles the request, so the row goes away even though it was unread.
  await owner.call('POST', '/budget', { roomBudgetCapUsd: 80 });
  expect(await inboxOf(owner)).toEqual({ rows: [], count: 0 });

  await ada.call('POST', '/topup-request');
  // This row was fetched before the budget was set. That marking it still works on the new request
  // shows that both requests of one person share an id.
  await mark(owner, rows[0], 'done');
  expect((await inboxOf(owner)).rows).toEqual([]);

  // Who is gone waits for nothing.
  await ada.call('POST', '/topup-request');
  // Opened only after the request, so the event awaited below is the one from the removal.
  const page = await tolva.stream();
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  await page.next(({ kind }) => kind === 'inbox');
  expect(await inboxOf(owner)).toEqual({ rows: [], count: 0 });
  page.close();
});

test('whoever is named while they are elsewhere finds it in their inbox, until they have read it', async () => {
  const say = (text: string) => owner.say(text, [ada.id]);
  await say('@Ada first');
  const { message } = (await say('@Ada can you come?')).body as { message: { seqNo: number } };
  // Names nobody, so it must neither add a row nor replace the text of the one that is there.
  await owner.say('Nobody in particular');
  const waiting = await inboxOf(ada);
  // Two mentions make one row, which shows the later text.
  expect(waiting).toMatchObject({
    count: 1,
    rows: [{ title: 'Owner', text: '@Ada can you come?' }],
  });
  // The boundary counts: with the mention at seqNo 7, reading up to 6 leaves it waiting and
  // reading up to 7 clears it.
  await ada.call('POST', '/read', { lastReadSeq: message.seqNo - 1 });
  expect((await inboxOf(ada)).count).toBe(1);
  await ada.call('POST', '/read', { lastReadSeq: message.seqNo });
  expect(await inboxOf(ada)).toEqual({ rows: [], count: 0 });

  await say('@Ada again');
  // The row can also be put away without reading the message.
  await mark(ada, (await inboxOf(ada)).rows[0], 'done');
  expect((await inboxOf(ada)).rows).toEqual([]);

  // She reads it where it is said.
  const page = new RoomPage(tolva.url, ada);
  // A message in the list proves that the page has connected. Without this wait the mention could
  // be sent before Ada is there.
  await page.until(() => page.list().length > 0);
  await say('@Ada here you are');
  expect((await inboxOf(ada)).rows).toEqual([]);
  await page.close();
});

test('whoever is let in by somebody else is told at once, and until they have looked in', async () => {
  const listRooms = async () =>
    (await ada.person.call<{ rooms: object[] }>('GET', '/api/rooms')).body.rooms.length;
  const person = { kind: 'person', id: ada.id, payer: 'room' };
  const letIn = () => owner.call('POST', '/participants', person);
  // She has come by the link herself, and whoever is there cannot be let in again.
  await letIn();
  expect(await inboxOf(ada)).toEqual({ rows: [], count: 0 });

  // Needs Ada's headers, as the changes awaited here are those of her inbox. The same stream
  // serves three waits in turn: removed, let in, looked in.
  const page = await tolva.stream(undefined, ada.headers);
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  await page.next(({ kind }) => kind === 'inbox');
  expect(await listRooms()).toBe(0);
  await letIn();
  await page.next(({ kind }) => kind === 'inbox');
  expect(await listRooms()).toBe(1);
  const { rows, count } = await inboxOf(ada);
  expect([count, rows]).toMatchObject([
    1,
    [{ text: '**Owner** added you to the room “Launch”.', room: { id: ada.roomId } }],
  ]);
  expect((await inboxOf(owner)).rows).toEqual([]);
  // Opening the page is enough to clear the row; no read request is sent.
  const room = new RoomPage(tolva.url, ada);
  await page.next(({ kind }) => kind === 'inbox');
  expect(await inboxOf(ada)).toEqual({ rows: [], count: 0 });
  await room.close();
  page.close();
});
