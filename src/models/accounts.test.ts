/*
 * Checks how provider accounts are filtered, sorted into families and labelled. The cases build
 * instances with `makeInstance`, called here as `account` with an id, a display name and
 * overrides, and pass them straight to the pure functions, so no rendering or engine is needed.
 * The expected values fix which accounts count as usable, when a number is added to a label and
 * how much of a model name is cut away.
 */
import { expect, it } from 'vitest';
import { shareableInstances } from '../engine/records/shareableInstances';
import { accountLabelFor, instanceFamily, providerAccountLabel, shortModelLabel } from './accounts';
import { makeInstance as account } from './testing/makeInstance';

// Starting from a list with one property changed per entry pins each exclusion separately. An
// account that is not signed in still passes with custom access, while an agent passes only once
// it is signed in.
it("lists only the user's own accounts that are ready to use", () => {
  const ready = shareableInstances([
    account('plain'),
    account('off', 'off', { available: false }),
    account('signed out', 'x', { authenticated: false }),
    account('own server', 'x', { authenticated: false, access: 'custom' }),
    account('agent', 'x', { driverKind: 'clineAgent' }),
    account('signed-in agent', 'x', { driverKind: 'clineAgent', authenticated: true }),
    account('unchecked', 'x', { unverified: true }),
    account('gone', 'x', { missing: true }),
    account('sponsor:friend'),
  ]);
  expect(ready.map((one) => one.instanceId)).toEqual(['plain', 'own server', 'signed-in agent']);
});

// Each row holds the display name, the driver kind, the expected family and the expected label.
// `OpenAI / Codex` consists of provider words alone and shrinks to `Codex`, whereas `Team` makes
// the name the user's own, so it is kept whole. `Claudette` shows that `claude` must be a complete
// word.
it.each([
  ['Google Antigravity', '', 'gemini', 'Gemini'],
  ['ChatGPT Plus', '', 'codex', 'Codex'],
  ['OpenAI Team / Codex', '', 'codex', 'OpenAI Team / Codex'],
  ['OpenAI / Codex', '', 'codex', 'Codex'],
  ['Claude (subscription)', '', 'claude', 'Claude'],
  ['Claude Anna (api key)', '', 'claude', 'Claude Anna'],
  ['Work', 'claudeAgent', 'claude', 'Work'],
  ['Claudette', '', 'other', 'Claudette'],
])(
  'detects the family of "%s" (%s) and builds its label',
  (displayName, driverKind, family, label) => {
    const one = account('id-1', displayName, { driverKind });
    expect(instanceFamily(one)).toBe(family);
    expect(providerAccountLabel(one, [one])).toBe(label);
  },
);

// The first two names both reduce to `Codex` and are numbered in list order, while `Codex Home` is
// already distinct. The two `Server` accounts belong to the family `other`, which gets no numbers.
it('numbers accounts only if their names are ambiguous', () => {
  const shown = [
    account('codex', 'Codex'),
    account('c2', 'OpenAI Codex'),
    account('c3', 'Codex Home'),
    account('s1', 'Server'),
    account('s2', 'Server'),
  ];
  expect(shown.map((one) => providerAccountLabel(one, shown))).toEqual([
    'Codex #1',
    'Codex #2',
    'Codex Home',
    'Server',
    'Server',
  ]);
  // An account missing from the list counts as coming after the two that share its label, hence
  // number 3.
  expect(providerAccountLabel(account('c4', 'Codex'), shown)).toBe('Codex #3');
});

it.each([
  ['Google Gemini 2.5 Pro', 'Gemini 2.5 Pro'],
  ['Anthropic · Claude Sonnet', 'Claude Sonnet'],
  ['My host · llama', 'My host · llama'],
  ['Antigravity / Fast', 'Fast'],
  ['Google Antigravity: Fast', 'Fast'],
  ['Antigravity', 'Antigravity'],
])('shortens the model label "%s"', (label, short) => {
  expect(shortModelLabel(label)).toBe(short);
});

// An account that is not ready can itself be labelled, but it does not count as a second account
// for others: `off` becomes `Codex #2` beside `one`, yet `one` gets null beside `off`.
it('labels a selection with its account only if the family has several accounts', () => {
  const one = account('one', 'Codex');
  const two = account('two', 'OpenAI Codex');
  const off = account('off', 'ChatGPT', { available: false });
  const server = account('server', 'Server');
  const labelOf = (instanceId: string, ...list: (typeof one)[]) =>
    accountLabelFor(list, { instanceId });
  expect(labelOf('two', one, two, server)).toBe('Codex #2');
  expect(labelOf('off', one, off)).toBe('Codex #2');
  expect(labelOf('one', one, off, server)).toBeNull();
  expect(labelOf('server', server, account('other', 'Server'))).toBeNull();
  expect(labelOf('gone', one, two)).toBeNull();
});
