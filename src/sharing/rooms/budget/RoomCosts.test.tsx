// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider } from '../../../i18n/I18nProvider';
import { roomBudgetText } from '../roomRules';
import { makeRoom } from '../testing/makeRoom';
import { RoomCosts } from './RoomCosts';

afterEach(cleanup);

/**
 * Replaces the people of the room so that the user is an ordinary member and Ann, as owner, is the
 * one who pays.
 */
const asGuest = [
  { id: 'host', name: 'Ann', role: 'owner' },
  { id: 'me', name: 'Bea', role: 'member', isMe: true },
];
/**
 * Gives the room a single bot, because RoomCosts renders nothing unless at least one bot is paid
 * by the room.
 */
const payer = (id: string) => ({ bots: [{ id: 'owl', handle: 'owl', payer: id }] });

// Each row holds a label for the test name, the fields that differ from the base room, and the
// words that must appear. An empty list of words means that nothing may be rendered.
it.each([
  ['the host', {}, ['you pay.', '$3 spent so far. At $20', 'until you raise']],
  ['a guest', { people: asGuest }, ['Ann pays', 'you pay nothing', '$3 spent', 'until Ann raises']],
  [
    'the host without a limit',
    { budget: { usedUsd: 3 } },
    ['you pay.', '$3 spent', 'no limit', 'Access & Caps'],
  ],
  ['a guest without a limit', { people: asGuest, budget: {} }, ['Ann pays']],
  ['a guest only if the room pays', { people: asGuest, ...payer('bot_owner') }, []],
])(
  'shows the payer of the room, and what happens at the limit, to %s',
  (_, record, expectedTexts) => {
    // `record` is spread last, so its fields replace whole defaults. In the row with `{ usedUsd: 3
    // }` the budget therefore loses the limit of 20 and does not merge with it.
    const room = makeRoom({
      budget: { capUsd: 20, usedUsd: 3 },
      ...payer('room'),
      ...record,
    });
    const { container } = render(
      <I18nProvider>
        <RoomCosts room={room} />
      </I18nProvider>,
    );
    const text = container.textContent ?? '';
    for (const words of expectedTexts) expect(text).toContain(words);
    // The loop above checks nothing for an empty list, so this line is what proves that the
    // component stayed empty.
    expect(text === '').toBe(expectedTexts.length === 0);
    // The sentence about stopping belongs to a limit: it must appear for the host with $20 and be
    // absent for the host without one.
    expect(text.includes('the bots stop')).toBe(
      expectedTexts.length > 0 && room.budget.capUsd !== null,
    );
  },
);

// The same flag is explained in two ways: without a limit unknown prices are left out of the
// total, and with one they count at the highest price.
it.each([
  [null, 'They are not in this total'],
  [20, 'count as the most expensive ones'],
])('with a limit of %s, explains how unknown prices affect the total', (capUsd, words) => {
  const room = makeRoom({ budget: { capUsd, hasUnpriced: true }, ...payer('room') });
  render(
    <I18nProvider>
      <RoomCosts room={room} />
    </I18nProvider>,
  );
  expect(screen.getByText(new RegExp(words))).toBeTruthy();
});

it('explains that answers from a private server are not counted', () => {
  const room = makeRoom({ budget: { capUsd: 20, hasUncounted: true }, ...payer('room') });
  render(
    <I18nProvider>
      <RoomCosts room={room} />
    </I18nProvider>,
  );
  expect(roomBudgetText(room.budget)).toBe('Budget $0 / $20');
  expect(screen.getByText(/Answers from a private server cost nothing here/)).toBeTruthy();
});
