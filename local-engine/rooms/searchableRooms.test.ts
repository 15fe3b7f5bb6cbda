/*
 * Runs searches and message loading against a real engine that is started before a test and
 * removed after it, so no rooms or clock changes carry over. Rooms are filled through their
 * clients, then searched as different people, which shows that a result depends on who asks and on
 * their membership at that moment. The last test follows a hit back into the room and loads the
 * messages between it and those already on screen.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';
import { addBots, openRoom, type RoomClient, type SeenMessage } from './testRoom';

interface Hit {
  type: string;
  title: string;
  botName?: string;
  roomId?: string;
  messageId?: string;
}

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/**
 * `more` is appended to the query as it stands, so it has to start with `&` and be encoded
 * already.
 */
async function searchRooms(
  { person }: Pick<RoomClient, 'person'>,
  q: string,
  more = '',
): Promise<Hit[]> {
  const path = `/api/tolva-search?q=${encodeURIComponent(q)}${more}`;
  return (await person.call<{ results: Hit[] }>('GET', path)).body.results;
}

test('only current members of a room find the room and its messages', async () => {
  const wanted = { title: 'Harvest supper' };
  const { owner, guests } = await openRoom(tolva, ['ada@example.test', 'bob@example.test'], wanted);
  const [ada, bob] = guests as [RoomClient, RoomClient];
  const eve = { person: new Guest(tolva, 'eve@example.test') };
  await ada.send('The pumpkins are in the barn');
  const { messages } = await owner.read();
  const message = {
    type: 'message',
    title: 'Harvest supper',
    roomId: owner.roomId,
    botName: 'Ada',
  };
  // Gives three hits in a fixed order: the room by its title, the message by its text, and the
  // message again by words from both.
  const searchAs = async (member: Pick<RoomClient, 'person'>) => [
    ...(await searchRooms(member, 'harvest')),
    ...(await searchRooms(member, 'pumpkins', '&scope=messages')),
    // One word is part of the room's name, the other of the message.
    ...(await searchRooms(member, 'harvest barn')),
  ];
  const found = [
    { type: 'thread', title: 'Harvest supper', roomId: owner.roomId },
    { ...message, messageId: messages[0]?.id },
    { ...message, messageId: messages[0]?.id },
  ];
  for (const member of [owner, ada, bob]) expect(await searchAs(member)).toMatchObject(found);
  expect(await searchAs(eve)).toEqual([]);

  // Membership ends in both ways here: the owner removes Ada, and Bob removes himself.
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  await bob.call('POST', `/participants/${bob.id}/revoke`);
  for (const member of [ada, bob]) expect(await searchAs(member)).toEqual([]);
  expect(await searchAs(owner)).toHaveLength(3);
});

test('only the owner finds an expired room', async () => {
  const wanted = { title: 'Garden plan', trustTier: 'client_scoped' };
  const { owner, guests } = await openRoom(tolva, ['ada@example.test'], wanted);
  const [ada] = guests as [RoomClient];
  expect(await searchRooms(ada, 'garden')).toHaveLength(1);
  // Moves the clock by 15 × 24 × 3,600,000 ms, which is 15 days. The guest found the room just
  // before, so the empty result comes from the time that passed.
  tolva.engine.clock.advance(15 * 24 * 3600_000);
  const again = { person: new Guest(tolva, 'ada@example.test') };
  expect(await searchRooms(again, 'garden')).toEqual([]);
  expect(await searchRooms(owner, 'garden')).toHaveLength(1);
});

test('loads all messages since a search result, however old it is', async () => {
  const { owner } = await openRoom(tolva, []);
  const [bot = ''] = await addBots(tolva, owner, ['Owl']);
  await owner.send('@owl hello', [bot]);
  const [, reply] = (await owner.waitUntilIdle()).messages as [SeenMessage, SeenMessage];
  // Naming a person keeps the bot from answering, so these lines add 120 messages and no replies,
  // enough to push the bot's reply off the page that `read` returns.
  for (let line = 1; line <= 120; line += 1) await owner.send(`Line ${line}`, [owner.id]);
  const hits = await searchRooms(owner, 'show you around', '&scope=messages');
  expect(hits).toMatchObject([{ messageId: reply.id, botName: '@owl' }]);

  const [first] = (await owner.read()).messages as [SeenMessage];
  const ask = async (id: string, before: number) => {
    const path = `/messages?before=${before}&since=${id}`;
    return (await owner.call<{ messages: SeenMessage[] }>('GET', path)).body.messages;
  };
  // `since` includes its message and `before` leaves its own out, so the result ends right before
  // `first` without a gap or a duplicate.
  const earlier = await ask(reply.id, first.seqNo);
  expect(earlier.map(({ id }) => id)).toContain(reply.id);
  expect(earlier.at(-1)?.seqNo).toBe(first.seqNo - 1);
  expect(await ask(first.id, first.seqNo)).toEqual([]);
  // An unknown id gives nothing, not the whole history.
  expect(await ask('gone', first.seqNo)).toEqual([]);
});
