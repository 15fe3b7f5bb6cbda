/*
 * Follows a member's bot into a room over the HTTP API and checks who pays for it. Before each
 * test a new engine opens a room with one guest, Ada, whose own bot is the one brought; `bring`
 * acts as her, while `payer` and the room's messages are read as the owner. The tests share
 * nothing beyond that setup: one has the wish answered, one makes no wish, and one takes it back.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';
import { answerWish, openRoom, type Seat, type SeenRoom } from './testRoom';

let tolva: TestEngine;
let owner: Seat;
let ada: Seat;
let id: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  const room = await openRoom(tolva, ['ada@example.test']);
  owner = room.owner;
  [ada] = room.guests as [Seat];
  id = String((await (ada.person as Guest).bots())[0]?.id);
});
afterEach(() => tolva.remove());

const bring = (payer: string) => ada.call('POST', '/participants', { kind: 'bot', id, payer });
const payer = async () => (await owner.read()).bots[0]?.payer;
const waiting = async () => (await tolva.call('GET', '/api/inbox/count')).body.count;

test.each([
  ['approved', 'room', 'I belong to Ada, and Owner pays for my answers here.'],
  ['declined', 'bot_owner', 'I belong to Ada, who pays for my answers here.'],
] as const)(
  'a member pays for their bot until the host has %s that the room does',
  async (decision, then, text) => {
    await bring('room');
    expect([await payer(), await waiting()]).toEqual(['bot_owner', 1]);
    const [said] = (await owner.read()).messages;
    expect(said).toMatchObject({
      authorName: '@tolva',
      turnState: 'awaiting_owner',
      text: expect.stringContaining('Ada, who pays for my answers here until Owner agrees'),
    });
    const russian = { ...ada.headers, 'accept-language': 'ru' };
    const path = `/api/rooms/${ada.roomId}`;
    const { room } = (await tolva.call<{ room: SeenRoom }>('GET', path, undefined, russian)).body;
    expect(room.messages[0]?.text).toContain('Пока Владелец не согласится');
    expect(room.messages[0]?.text).toContain('Платить за Tolva в этой комнате?');
    const readInbox = (language: string) =>
      tolva.call('GET', '/api/inbox', undefined, { 'accept-language': language });
    const inbox = await readInbox('ru');
    await readInbox('en');
    const asked = { title: 'Платить за Tolva в этой комнате?' };
    expect(inbox.body.rows).toMatchObject([{ ...asked, text: expect.stringContaining('Пока') }]);
    // The one who wishes cannot grant it: Ada's own answer is refused and changes nothing, so the
    // owner's answer below still finds the wish open.
    expect(await answerWish(ada, 'approved')).toBe(403);
    expect(await payer()).toBe('bot_owner');
    expect(await answerWish(owner, decision)).toBe(200);
    expect([await payer(), await waiting()]).toEqual([then, 0]);
    // `toMatchObject` also compares array lengths, so this shows that the answer rewrote the first
    // message and added no second one.
    expect((await owner.read()).messages).toMatchObject([{ turnState: 'done', text }]);
  },
);

test('a bot whose owner pays says so in the room, and asks nobody', async () => {
  await bring('bot_owner');
  const { messages, activeTurn } = await owner.read();
  expect(messages).toMatchObject([{ text: 'I belong to Ada, who pays for my answers here.' }]);
  expect([messages[0]?.decision, activeTurn, await waiting()]).toEqual([undefined, null, 0]);
  // Said once, however often it is pressed.
  await bring('bot_owner');
  // `bringAsMember` returns early when the payer is already the one asked for.
  expect((await owner.read()).messages).toHaveLength(1);
});

test('a wish goes with the bot, and whoever brings it can take it back', async () => {
  await bring('room');
  const turnId = (await owner.read()).activeTurn?.turnId;
  expect((await ada.call('POST', `/turns/${turnId}/stop`)).status).toBe(200);
  expect([await payer(), await waiting()]).toEqual(['bot_owner', 0]);
  // The stopped wish left the payer at `bot_owner`, so this call gets past the early return and
  // opens a second wish, which then has to go with the bot.
  await bring('room');
  await ada.call('POST', `/participants/${id}/revoke`);
  // With the bot gone the list is empty, hence `undefined`.
  expect([await payer(), await waiting()]).toEqual([undefined, 0]);
});
