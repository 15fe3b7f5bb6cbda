// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider } from '../../../i18n/I18nProvider';
import { roomBudgetText } from '../roomRules';
import { makeRoom } from '../testing/makeRoom';
import { RoomMoney } from './RoomMoney';

afterEach(cleanup);

/**
 * The user is the second person here, so the payer must be named as Ann and not addressed as
 * "you".
 */
const asGuest = [
  { id: 'host', name: 'Ann', role: 'owner' },
  { id: 'me', name: 'Bea', role: 'member', isMe: true },
];
/**
 * The id goes into the bot's `payer` field: "room" for shared costs, "bot_owner" for a bot that
 * its owner pays for.
 */
const payer = (id: string) => ({ bots: [{ id: 'owl', handle: 'owl', payer: id }] });

it.each([
  ['the host', {}, ['you pay.', 'have spent $20', 'until you raise']],
  ['a guest', { people: asGuest }, ['Ann pays', 'you pay nothing', 'until Ann raises']],
  ['the host without a limit', { budget: {} }, ['you pay.', 'no limit', 'Access & Caps']],
  ['a guest without a limit', { people: asGuest, budget: {} }, ['Ann pays']],
  ['a guest whose bot is paid by its owner', { people: asGuest, ...payer('bot_owner') }, []],
])('tells %s who pays, and what happens at the end', (_, record, said) => {
  // The row's fields come last and replace those before them. `{ budget: {} }` thus takes the
  // limit of 20 away, and `payer('bot_owner')` replaces the bot paid by the room.
  const room = makeRoom({ budget: { capUsd: 20 }, ...payer('room'), ...record });
  const { container } = render(
    <I18nProvider>
      <RoomMoney room={room} />
    </I18nProvider>,
  );
  const text = container.textContent ?? '';
  for (const words of said) expect(text).toContain(words);
  // An empty `said` leaves the loop without a check, so silence is asserted separately.
  expect(text === '').toBe(said.length === 0);
  // Mentioning an amount to be spent makes sense only with a limit, so a row with text but no
  // limit must not contain it.
  expect(text.includes('have spent')).toBe(said.length > 0 && room.budget.capUsd !== null);
});

// Both rows use the same limit and the same flag for uncounted answers, so the amount used is the
// only difference between them.
it.each([
  ['nothing else', 0, 'Not counted', false],
  ['also what costs money', 2, 'Budget $2 / $20', true],
])('promises to count only what it counts: an own server and %s', (_, usedUsd, line, isCounted) => {
  const room = makeRoom({ budget: { capUsd: 20, usedUsd, hasUncounted: true }, ...payer('room') });
  render(
    <I18nProvider>
      <RoomMoney room={room} />
    </I18nProvider>,
  );
  expect(roomBudgetText(room.budget)).toBe(line);
  // The dollar sign is escaped because it would otherwise mean the end of the text in the pattern.
  expect(screen.queryByText(/have spent \$20/) !== null).toBe(isCounted);
  expect(screen.getByText(/own server are not counted/)).toBeTruthy();
});
