// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { addRentedBot, getRentedBots } from './rentedBots';

// The loop adds bot-0 to bot-50, 51 ids for 50 places, so bot-0 drops out. The repeated bot-7
// changes nothing.
it('remembers the last fifty rented bots without duplicates', () => {
  for (let number = 0; number <= 50; number += 1) addRentedBot(`bot-${number}`);
  addRentedBot('bot-7');
  expect(getRentedBots()).toHaveLength(50);
  expect(getRentedBots()[0]).toBe('bot-1');
});
