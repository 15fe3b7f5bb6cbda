/*
 * Checks who pays for a bot that a room member brings along, and what the room's messages and the
 * inbox show meanwhile. Before each test a fresh engine gets a room with an owner and one guest,
 * `ada`, whose first bot supplies `id`. The tests add this bot on her behalf and then read the
 * result mostly through the owner's view of the room.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';
import { answerRequest, openRoom, type RoomClient, type SeenRoom } from './testRoom';

let tolva: TestEngine;
let owner: RoomClient;
let ada: RoomClient;
let id: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  const room = await openRoom(tolva, ['ada@example.test']);
  owner = room.owner;
  [ada] = room.guests as [RoomClient];
  // Without a bot this would become the text "undefined", and the tests would fail only later,
  // when they add it.
  id = String((await (ada.person as Guest).bots())[0]?.id);
});
afterEach(() => tolva.remove());

/**
 * `payer` is what Ada asks for, not what takes effect: after "room" the bot still starts with
 * "bot_owner".
 */
const addBot = (payer: string) => ada.call('POST', '/participants', { kind: 'bot', id, payer });
const payer = async () => (await owner.read()).bots[0]?.payer;
const countInbox = async () => (await tolva.call('GET', '/api/inbox/count')).body.count;

test.each([
  ['approved', 'room', 'I belong to Ada, and Owner pays for my answers here.'],
  ['declined', 'bot_owner', 'I belong to Ada, who pays for my answers here.'],
] as const)(
  'a member pays for their bot until the host has %s payment by the room',
  async (decision, payerAfter, text) => {
    await addBot('room');
    expect([await payer(), await countInbox()]).toEqual(['bot_owner', 1]);
    const [firstMessage] = (await owner.read()).messages;
    expect(firstMessage).toMatchObject({
      authorName: '@tolva',
      turnState: 'awaiting_owner',
      text: expect.stringContaining('Ada, who pays for my answers here until Owner agrees'),
    });
    // Her own headers stay in, so the request still comes from Ada and only the language differs.
    const russian = { ...ada.headers, 'accept-language': 'ru' };
    const path = `/api/rooms/${ada.roomId}`;
    const { room } = (await tolva.call<{ room: SeenRoom }>('GET', path, undefined, russian)).body;
    expect(room.messages[0]?.text).toContain('Пока Владелец не согласится');
    expect(room.messages[0]?.text).toContain('Платить за «Tolva» в этой комнате?');
    const readInbox = (language: string) =>
      tolva.call('GET', '/api/inbox', undefined, { 'accept-language': language });
    const inbox = await readInbox('ru');
    await readInbox('en');
    const asked = { title: 'Платить за «Tolva» в этой комнате?' };
    expect(inbox.body.rows).toMatchObject([{ ...asked, text: expect.stringContaining('Пока') }]);
    // Ada made the request but cannot grant it herself. The payer is read again to show that the
    // refused call changed nothing.
    expect(await answerRequest(ada, 'approved')).toBe(403);
    expect(await payer()).toBe('bot_owner');
    expect(await answerRequest(owner, decision)).toBe(200);
    expect([await payer(), await countInbox()]).toEqual([payerAfter, 0]);
    // The expected list has one entry, so this also proves that the decision rewrote the
    // introduction and added no second message.
    expect((await owner.read()).messages).toMatchObject([{ turnState: 'done', text }]);
  },
);

test('a bot paid by its owner introduces itself and needs no approval', async () => {
  await addBot('bot_owner');
  const { messages, activeTurn } = await owner.read();
  expect(messages).toMatchObject([{ text: 'I belong to Ada, who pays for my answers here.' }]);
  expect([messages[0]?.decision, activeTurn, await countInbox()]).toEqual([undefined, null, 0]);
  // A repeated request adds no second introduction.
  await addBot('bot_owner');
  expect((await owner.read()).messages).toHaveLength(1);
});

test('a payment request is closed when its member withdraws it or removes the bot', async () => {
  await addBot('room');
  // An open payment request shows up as the active turn of the room, so stopping that turn
  // withdraws the request.
  const turnId = (await owner.read()).activeTurn?.turnId;
  expect((await ada.call('POST', `/turns/${turnId}/stop`)).status).toBe(200);
  expect([await payer(), await countInbox()]).toEqual(['bot_owner', 0]);
  const [introduction] = (await owner.read()).messages;
  expect(introduction?.text).toBe('I belong to Ada, who pays for my answers here.');
  // The payer is still "bot_owner" after the withdrawal, so asking for "room" again counts as a
  // new request.
  await addBot('room');
  await ada.call('POST', `/participants/${id}/revoke`);
  expect([await payer(), await countInbox()]).toEqual([undefined, 0]);
});
