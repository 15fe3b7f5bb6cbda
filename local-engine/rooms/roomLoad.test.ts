/*
 * Lets five members write to one room at the same time while their connections drop and some
 * responses get lost. Afterwards the server's list is checked for missing or repeated messages,
 * and each page must arrive at that same list.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { addBots, openRoom, type SeenMessage } from './testRoom';
import { RoomPage } from './testRoomPage';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/** The full load takes a minute, so ordinary test runs send fewer messages. */
const COUNT = Number(process.env.ROOM_MESSAGES) || 60;

/**
 * Includes the position, id and turn state, so that pages with the right texts in a different
 * order or with an unfinished answer do not pass.
 */
const formatMessage = ({ id, text, seqNo, authorName, turnState }: SeenMessage) =>
  [seqNo, id, authorName, turnState, text].join(' ');

test('with dropped connections, all members end up with the same messages, each once', async () => {
  const emails = ['ada', 'bob', 'cem', 'dora'].map((name) => `${name}@example.test`);
  const { owner, guests } = await openRoom(tolva, emails);
  const bots = await addBots(tolva, owner, ['Owl', 'Fox', 'Bee']);
  const members = [owner, ...guests];
  const pages = members.map((seat) => new RoomPage(tolva, seat));

  const talk = async (page: RoomPage, who: number) => {
    // The pages take turns by number, so no two send the same message: with five pages, page 1
    // sends 1, 6, 11 and so on.
    for (let next = who; next < COUNT; next += pages.length) {
      // A page disconnects before its first message and then before every seventh of its own, for
      // example page 1 before messages 1 and 36.
      if (next % 7 === who) page.disconnect();
      // Every tenth message mentions a bot, the others mention the owner. Some responses get
      // lost.
      const mentions = next % 10 === 0 ? [bots[(next / 10) % 3] ?? ''] : [owner.id];
      // Message 20 mentions the bot at index 2, Bee.
      await page.send(`Message ${next}`, mentions, next % 9 === 0);
    }
  };
  await Promise.all(pages.map(talk));

  await owner.waitUntilIdle();
  const messages = await owner.readAll();
  const sent = messages.filter(({ authorKind }) => authorKind === 'person').map(({ text }) => text);
  // Both lists are sorted because the pages send in parallel and their order varies. A message
  // stored twice after a lost response would make the lists differ.
  expect(sent.toSorted()).toEqual(
    Array.from({ length: COUNT }, (_, next) => `Message ${next}`).toSorted(),
  );
  const replies = messages.filter(({ turnState }) => turnState === 'done');
  // The numbers start at 0, so 60 messages contain 6 multiples of ten, and 61 would contain 7.
  expect(replies).toHaveLength(Math.ceil(COUNT / 10));
  const whole = messages.map(formatMessage);
  for (const page of pages) {
    await page.waitUntil(() => page.list().map(formatMessage).join() === whole.join());
    await page.close();
  }
}, 300_000);
