/*
 * Checks which rows a search on the settings home page returns, and in which order. Rows of the
 * fixed groups come first, then places, then tabs that the page does not list. The rows are built
 * from the real tabs and places, so changed keywords there can change these results.
 */
import { expect, it } from 'vitest';
import { SETTINGS_TABS } from '../pages';
import { findHomeRows, HOME_GROUPS, type HomeRow } from './homeRows';

const same = (text: string) => text;

it.each([
  ['mac', ['botComputers']],
  ['local network', ['computers']],
  ['браузер', ['computers']],
  ['2fa', ['passkeys']],
  ['kova', ['importBots']],
  ['always allow', ['permissions']],
  ['vnc', ['computers']],
  ['explore', ['catalogV4']],
  ['rename', ['bot']],
  ['переименовать', ['bot']],
  ['friend', ['share', 'room']],
  ['пригласить', ['share', 'room']],
  ['invite', ['haveCodeV4', 'share', 'room']],
  ['backup', ['import', 'backup', 'groups']],
  ['telegram', ['notifications', 'telegram']],
  ['нет такой настройки', []],
])('finds rows of the settings home with the search "%s"', (query, keys) => {
  // With every row offered, the result depends on the query alone. For example, `backup` gives the
  // listed `import` row, then the place `backup`, then the unlisted tab `groups`.
  const groups = findHomeRows({ query, translate: same, isOffered: () => true });
  expect(groups.flatMap(({ rows }) => rows).map(({ key }) => key)).toEqual(keys);
});

it.each(SETTINGS_TABS)('finds the settings page $id by its name', ({ id, label }) => {
  const groups = findHomeRows({ query: label, translate: same, isOffered: () => true });
  const opensPage = ({ key, to }: HomeRow) =>
    key === id || (typeof to === 'object' && 'tab' in to && to.tab === id);
  expect(groups.flatMap(({ rows }) => rows).some(opensPage)).toBe(true);
});

it('hides settings rows that are not offered, and groups without rows', () => {
  const groups = findHomeRows({
    query: '',
    translate: same,
    // The query is empty, so only this condition removes rows, and `bots` is the one group that
    // keeps a row.
    isOffered: ({ key }) => key === 'vault',
  });
  expect(groups.map(({ id }) => id)).toEqual(['bots']);
  expect(HOME_GROUPS).toHaveLength(4);
});
