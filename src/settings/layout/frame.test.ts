/*
 * Checks tab search, the narrow menu, the phone screens and the home page rows against the real
 * `SETTINGS_TABS` list, without mocks. The tests therefore also guard the data: a tab that loses
 * its menu row or can't be found by name fails here. The translate function returns its input, so
 * queries are matched against the source texts and keywords, not against a translation.
 */
import { expect, it } from 'vitest';
import { SETTINGS_TABS } from '../pages';
import { findHomeRows, HOME_GROUPS, type HomeRow } from './homeRows';
import {
  deepScreenTitle,
  menuRowForTab,
  mobileScreenForTab,
  SETTINGS_MENU,
  standaloneTabFor,
} from './settingsMenu';
import { findTabs, getVisibleTab } from './settingsTabs';

const same = (text: string) => text;
/**
 * Reduces the found tabs to their ids, which keep the order of `SETTINGS_TABS`. Advanced mode is
 * off unless a test turns it on.
 */
const idsFor = (query: string, isAdvanced = false) =>
  findTabs({ query, isAdvanced, translate: same }).map(({ id }) => id);

it('finds a settings page by its translated name and by its id', () => {
  expect(idsFor(' сейф ')).toEqual(['vault']);
  expect(idsFor('VAULT')).toEqual(['vault']);
  expect(idsFor('zzz')).toEqual([]);
  // An empty query matches each tab, so only the three advanced ones (`voice`, `servers`,
  // `helpers`) are missing.
  expect(idsFor('')).toHaveLength(SETTINGS_TABS.length - 3);
});

it('shows advanced pages only in advanced mode', () => {
  expect(idsFor('voice')).toEqual([]);
  expect(idsFor('voice', true)).toEqual(['voice']);
  expect(getVisibleTab('voice', true)).toBe('voice');
  // A hidden advanced tab is replaced by `ai`, while `vault` below is not advanced and stays as it
  // is.
  expect(getVisibleTab('voice', false)).toBe('ai');
  expect(getVisibleTab('vault', false)).toBe('vault');
});

it('links each settings page from exactly one row of the narrow menu', () => {
  const targets = SETTINGS_MENU.flatMap(({ rows }) => rows).flatMap(({ target }) =>
    target.kind === 'tab' ? [target.tab] : [],
  );
  // `bots_import` has no `hint` and no fixed row, so the menu leaves it out. Sorting both lists
  // makes a duplicate or a missing row show up as a difference.
  const pages = SETTINGS_TABS.map(({ id }) => id).filter((id) => id !== 'bots_import');
  expect(targets.toSorted()).toEqual(pages.toSorted());
});

it.each([
  // Columns: tab, phone screen that contains it, standalone tab, title of the standalone tab.
  ['general', undefined, null, 'Настройки'],
  ['usage', 'account_plan', null, undefined],
  ['features', 'appearance_prefs', null, undefined],
  ['devices', 'devices_qr', null, undefined],
  ['ai', undefined, 'ai', 'ИИ и модели'],
  ['storage', undefined, 'storage', 'Полная версия (Desktop)'],
  ['bots_import', undefined, 'bots_import', 'Настройки'],
  ['from the future', undefined, 'from the future', 'Настройки'],
])(
  'on a phone: finds the screen and title for the settings page "%s"',
  (tab, screen, alone, title) => {
    expect(mobileScreenForTab(tab)?.id).toBe(screen);
    expect(standaloneTabFor(tab)).toBe(alone);
    // Rows with an undefined title belong to tabs inside a phone screen, so the title of a single
    // tab is not checked for them.
    if (title) expect(deepScreenTitle(tab)).toBe(title);
  },
);

it('finds the menu row of a page, and none for the general page', () => {
  expect(menuRowForTab('general')).toBeUndefined();
  expect(menuRowForTab('storage')?.id).toBe('memory');
});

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
  ['нет такой настройки', []],
])('finds rows of the settings home with the search "%s"', (query, keys) => {
  const groups = findHomeRows({ query, translate: same, isOffered: () => true });
  expect(groups.flatMap(({ rows }) => rows).map(({ key }) => key)).toEqual(keys);
});

it.each(SETTINGS_TABS)('finds the settings page $id by its name', ({ id, label }) => {
  const groups = findHomeRows({ query: label, translate: same, isOffered: () => true });
  // A row counts if its key is the tab id or if it links to the tab: `language` opens `general`,
  // while `appearance` opens a panel but has the same key as the tab.
  const opensPage = ({ key, to }: HomeRow) =>
    key === id || (typeof to === 'object' && 'tab' in to && to.tab === id);
  expect(groups.flatMap(({ rows }) => rows).some(opensPage)).toBe(true);
});

it('hides settings rows that are not offered, and groups without rows', () => {
  const groups = findHomeRows({
    query: '',
    translate: same,
    isOffered: ({ key }) => key === 'vault',
  });
  expect(groups.map(({ id }) => id)).toEqual(['bots']);
  expect(HOME_GROUPS).toHaveLength(4);
});
