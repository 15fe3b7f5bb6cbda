import { normalizeForSearch } from '../../i18n/includesText';
import { findTab, SETTINGS_TABS, type SettingsTab } from '../pages';

/** Returns the heading of a settings tab, or undefined for an unknown tab. */
export function settingsTabTitle(id: string): string | undefined {
  const tab = findTab(id);
  return tab?.title ?? tab?.label;
}

export const isAdvancedTab = (id: string): boolean => findTab(id)?.isAdvanced === true;

/**
 * While advanced tabs are hidden, the `ai` tab replaces them, because it contains their settings.
 */
export const getVisibleTab = (id: string, isAdvanced: boolean): string =>
  isAdvancedTab(id) && !isAdvanced ? 'ai' : id;

/** Returns true if the texts or the tab's keywords contain every word of the query. */
export function matchesQuery(query: string, texts: string[], page = ''): boolean {
  const searchable = normalizeForSearch([...texts, findTab(page)?.keywords ?? ''].join(' '));
  return normalizeForSearch(query)
    .split(/\s+/)
    .every((word) => searchable.includes(word));
}

interface TabFilter {
  query: string;
  isAdvanced: boolean;
  translate: (text: string) => string;
}

export function findTabs({ query, isAdvanced, translate }: TabFilter): SettingsTab[] {
  return SETTINGS_TABS.filter(
    ({ id, label, isAdvanced: isTabAdvanced }) =>
      (isAdvanced || !isTabAdvanced) && matchesQuery(query, [translate(label), id], id),
  );
}
