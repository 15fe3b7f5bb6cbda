/*
 * Checks the tab search and the replacement of advanced tabs, using the real tab list and source
 * texts instead of translations.
 */
import { expect, it } from 'vitest';
import { SETTINGS_TABS } from '../pages';
import { findTabs, getVisibleTab } from './settingsTabs';

const same = (text: string) => text;
const idsFor = (query: string, isAdvanced = false) =>
  findTabs({ query, isAdvanced, translate: same }).map(({ id }) => id);

it('finds a settings page by its translated name and by its id', () => {
  expect(idsFor(' сейф ')).toEqual(['vault']);
  expect(idsFor('VAULT')).toEqual(['vault']);
  expect(idsFor('zzz')).toEqual([]);
  // The three missing tabs are the advanced ones. A new advanced tab changes this number.
  expect(idsFor('')).toHaveLength(SETTINGS_TABS.length - 3);
});

it('shows advanced pages only in advanced mode', () => {
  expect(idsFor('voice')).toEqual([]);
  expect(idsFor('voice', true)).toEqual(['voice']);
  expect(getVisibleTab('voice', true)).toBe('voice');
  // `ai` takes the place of an advanced tab while those are hidden.
  expect(getVisibleTab('voice', false)).toBe('ai');
  expect(getVisibleTab('vault', false)).toBe('vault');
});
