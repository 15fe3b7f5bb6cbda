/*
 * Checks that the practice bot answers in the language of the page, using messages sent to a fresh
 * engine, and that the Russian catalogue keeps the placeholders of its English texts.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { russian } from './samples/russian';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/**
 * The sendId joins text and language, so the same word sent once per language counts as two
 * messages. The result is the last message after the engine has become idle.
 */
const say = async (text: string, language: string) => {
  const { id, threadId } = await tolva.mainBot();
  const message = { text, threadId, sendId: text + language };
  await tolva.call('POST', `/api/bots/${id}/messages`, message, { 'accept-language': language });
  return (await tolva.idle()).at(-1);
};

// The accept-language header decides the language of the answer, while the trigger word may come
// from either language.
test('answers in the language in which the page is read, and knows its words in both', async () => {
  expect((await say('таблица', 'ru'))?.text).toContain('| Понедельник |');
  expect((await say('table', 'ru'))?.text).toContain('| Понедельник |');
  expect((await say('таблица', 'en'))?.text).toContain('| Monday |');
  expect((await say('помощь', 'ru'))?.text).toContain(
    '| **команда** | работа, переданная коллеге |',
  );
  const question = await say('вопрос', 'ru');
  expect(question?.card).toMatchObject({
    title: 'Какой день спланировать?',
    requestType: 'question',
  });
  // Relies on the question asked just before: an ordinary chat message serves as its answer, and
  // the plan repeats the day as typed.
  expect((await say('Суббота', 'ru'))?.text).toContain('План на **Суббота**');
});

test('every translation has the places of its text', () => {
  // Gives the distinct placeholders in sorted order, so a translation may move or repeat them.
  // "{name} copy" yields ["{name}"]; a text without any yields an empty list, because a Set built
  // from null is empty.
  const places = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort();
  for (const [text, own] of Object.entries(russian))
    expect(places(own), text).toEqual(places(text));
});
