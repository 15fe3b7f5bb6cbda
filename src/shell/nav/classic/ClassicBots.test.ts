// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { matchesBotFilter, readPinnedBots } from './ClassicBots';

beforeEach(() => localStorage.clear());

// The filter "…!" holds no letters or digits, so it shrinks to an empty string and matches. "o-o"
// and "O.O." both become "o o". The last row makes sure that a missing role is not searched as the
// word "undefined".
it.each([
  ['yul', 'Юля', '', true],
  ['ЮЛ', 'Юля', '', true],
  ['юля', 'Yulya', '', true],
  ['sergei', 'Сергей', '', true],
  ['sergey', 'Сергей', '', true],
  ['счёт', 'Бухгалтерия', 'счета за квартиру', true],
  ['cafe', 'Café', '', true],
  ['o-o', 'Otto', 'O.O.', true],
  ['…!', 'Mira', '', true],
  ['mira otto', 'Mira', '', false],
  ['undefined', 'Mira', undefined, false],
])('the filter %s matches the bot %s (%s): %s', (filter, name, role, isFound) => {
  expect(matchesBotFilter(filter, name, role)).toBe(isFound);
});

// In the last row "" and 3 are dropped, the second "a" is removed, and the cut to four then leaves
// out "e".
it.each([
  [null, null],
  ['{"a":1}', null],
  ['[1', null],
  ['[]', []],
  ['["a","","b","a",3,"c","d","e"]', ['a', 'b', 'c', 'd']],
])('reads the stored pins %s', (stored, pins) => {
  if (stored) localStorage.setItem('tolva-2a-ui-pinned-bots', stored);
  expect(readPinnedBots()).toEqual(pins);
});
