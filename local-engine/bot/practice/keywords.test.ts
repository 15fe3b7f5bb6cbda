/*
 * Checks which keywords findKeywords picks from English and Russian messages, and in which order.
 */
import { expect, test } from 'vitest';
import { findKeywords } from './keywords';

// The expected words are joined by spaces, and an empty string means no keyword. The budget rows
// also contain the word for a page, which kindOf removes.
test.each([
  ['Team', 'team'],
  ['Ask the team', 'ask team'],
  ['And then a table', 'table'],
  ['Help, a table, ask, a question and then a form, please', 'table ask question form'],
  ['The whole code, please, and tell me how long it is', 'code'],
  ['Table, code and a diagram, as soon as you can', 'table code diagram'],
  ['Make me a small page that adds up a budget', 'budget'],
  ['Сделай страницу, которая складывает бюджет', 'budget'],
  ['team: work handed to a teammate', 'team'],
  ['My team moves to a new office next week', ''],
  ['Can you read the file that I sent to my colleague?', 'file'],
  ['Покажи мне таблицу и схему на сегодня', 'table diagram'],
  ['Вчера наша команда выиграла важный матч', ''],
])('finds in “%s” the keywords “%s”', (message, keywords) => {
  expect(
    findKeywords(message)
      .map(({ word }) => word)
      .join(' '),
  ).toBe(keywords);
});
