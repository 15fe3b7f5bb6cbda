/*
 * Lets several pages talk in one room at once while their lines are cut and some answers get lost,
 * then checks that nothing is missing or doubled. The owner's full reading of the room is the
 * measure: first it is compared with what was sent, then each page's own list has to become equal
 * to it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { RoomPage } from './testPage';
import { bringBots, openRoom, type SeenMessage } from './testRoom';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/** The whole crowd takes a minute; each run of the tests is content with a few of its messages. */
const COUNT = Number(process.env.ROOM_MESSAGES) || 60;

/**
 * Holds the number, id, author, state and text, so two lists match only if order and content
 * agree.
 */
const inShort = ({ id, text, seqNo, authorName, turnState }: SeenMessage) =>
  [seqNo, id, authorName, turnState, text].join(' ');

test('on lines that break everybody ends with the same messages, each once', async () => {
  const emails = ['ada', 'bob', 'cem', 'dora'].map((name) => `${name}@example.test`);
  const { owner, guests } = await openRoom(tolva, emails);
  const bots = await bringBots(tolva, owner, ['Owl', 'Fox', 'Bee']);
  const seats = [owner, ...guests];
  const pages = seats.map((seat) => new RoomPage(tolva.url, seat));

  // Each page starts at its own index and steps by the number of pages, so together they send
  // every number below COUNT exactly once.
  const talk = async (page: RoomPage, who: number) => {
    for (let next = who; next < COUNT; next += pages.length) {
      if (next % 7 === who) page.cut();
      // Every tenth message wakes a bot, the others are for the owner. Some answers get lost.
      const mentions = next % 10 === 0 ? [bots[(next / 10) % 3] ?? ''] : [owner.id];
      await page.say(`Message ${next}`, mentions, next % 9 === 0);
    }
  };
  await Promise.all(pages.map(talk));

  // The bots may still be answering when the last message is sent, so the reading waits for quiet.
  await owner.quiet();
  const messages = await owner.readAll();
  const sent = messages.filter(({ authorKind }) => authorKind === 'person').map(({ text }) => text);
  // The pages send at the same time and their order is open, hence the sorting. A lost or doubled
  // message still makes the lists differ.
  expect(sent.toSorted()).toEqual(
    Array.from({ length: COUNT }, (_, next) => `Message ${next}`).toSorted(),
  );
  const replies = messages.filter(({ turnState }) => turnState === 'done');
  // Numbers 0, 10 and so on up to 50 wake a bot, which makes 6 replies for 60 messages. Rounding
  // up counts the one for message 0.
  expect(replies).toHaveLength(Math.ceil(COUNT / 10));
  const whole = messages.map(inShort);
  for (const page of pages) {
    // A page may lag behind after a cut, so this waits for it to catch up instead of comparing at
    // once.
    await page.until(() => page.list().map(inShort).join() === whole.join());
    await page.close();
  }
}, 300_000);
