/*
 * Checks who has to answer in a room, with `ada` as the user who writes.
 */
import { expect, it } from 'vitest';
import { findAddressees } from './roomAddressees';

const ada = { id: 'ada', name: 'Ada Lovelace' };
const ben = { id: 'ben', name: 'Ben' };
const bots = [
  { id: 'owl', name: 'Night Owl' },
  { id: 'fox', name: 'Fox' },
];

// “Fox hunting” has no punctuation after the name, so it addresses nobody. Ben is a person, so his
// name selects no bot.
it.each([
  ['Shall we meet at nine?', []],
  ['night owl, when do we meet?', ['owl']],
  ['Fox hunting is banned', []],
  ['Ben, how many days have you got?', []],
])('finds the addressed bots in “%s” when several people are in the room', (text, addressees) => {
  expect(findAddressees(text, { people: [ada, ben], bots }, 'ada')).toEqual(addressees);
});

it('returns null for an unaddressed message when one person is in the room', () => {
  expect(findAddressees('Hello', { people: [ada], bots }, 'ada')).toBeNull();
  expect(findAddressees('Fox, hello', { people: [ada], bots }, 'ada')).toEqual(['fox']);
});
