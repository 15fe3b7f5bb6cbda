/*
 * Checks how raw computer entries are cleaned up, and how a label from the engine becomes a row
 * title.
 */
import { expect, it } from 'vitest';
import { computerRowTitle, parseComputerList } from './computerRecord';
import { readComputer, readComputers } from './testing/readComputers';

it('ignores invalid computers, and replaces unknown values by defaults', () => {
  // The first three entries are dropped for an unknown type, an id of 97 characters and an id with
  // a slash. The last two stay, with an unknown status read as `error`.
  const entries = [
    { type: 'toaster' },
    { computerId: 'x'.repeat(97) },
    { computerId: 'a/b' },
    { status: 'melting', capabilities: { liveScreen: 0 } },
    { status: 'takeover' },
  ];
  expect(readComputers(...entries)).toMatchObject([
    { status: 'error', screenMode: 'BOT_ACTIVE', liveScreen: true },
    { status: 'takeover', screenMode: 'HUMAN_TAKEOVER' },
  ]);
  // `items` is read when `computers` is absent; an empty `computers` list still takes precedence.
  const items = [{ computerId: 'a', type: 'byo_vps' }];
  expect(parseComputerList({ items }).computers).toHaveLength(1);
  expect(parseComputerList({ computers: [], items }).computers).toHaveLength(0);
});

// Addresses, slot names and labels of 81 characters give way to the plain type name, and a
// repeated type prefix is removed.
it.each([
  ['dev-box', 'Cloud computer · dev-box'],
  ['Cloud computer · dev-box', 'Cloud computer · dev-box'],
  ['Cloud computer - Cloud computer · box', 'Cloud computer · box'],
  ['Облачный компьютер', 'Cloud computer'],
  ['https://a.example', 'Cloud computer'],
  ['node 10.0.0.12', 'Cloud computer'],
  ['Slot 3', 'Cloud computer'],
  ['KVM-1', 'Cloud computer'],
  ['KVMs', 'Cloud computer · KVMs'],
  ['x'.repeat(81), 'Cloud computer'],
])('builds the title of a computer with the label %s', (label, title) => {
  expect(computerRowTitle(readComputer({ label }))).toBe(title);
});
