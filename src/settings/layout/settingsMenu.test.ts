/*
 * Checks that the narrow menu covers the settings tabs and that the phone helpers agree on where a
 * tab opens. The expected values come from the real tab list, so changing a tab's `hint`, `row` or
 * `isForDesktop` can change them.
 */
import { expect, it } from 'vitest';
import { SETTINGS_TABS } from '../pages';
import {
  deepScreenTitle,
  menuRowForTab,
  mobileScreenForTab,
  SETTINGS_MENU,
  standaloneTabFor,
} from './settingsMenu';

it('links each settings page from exactly one row of the narrow menu', () => {
  // Only rows that open a tab are compared. Panels and events have no tab and are skipped.
  const targets = SETTINGS_MENU.flatMap(({ rows }) => rows).flatMap(({ target }) =>
    target.kind === 'tab' ? [target.tab] : [],
  );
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
    // The title is checked only where the table has one. `ai` shows its own label, `storage` the
    // desktop text, and an unknown tab the general title.
    if (title) expect(deepScreenTitle(tab)).toBe(title);
  },
);

it('finds the menu row of a page, and none for the general page', () => {
  expect(menuRowForTab('general')).toBeUndefined();
  // The row id comes from the tab's `row` entry, so it differs from the tab id.
  expect(menuRowForTab('storage')?.id).toBe('memory');
});
