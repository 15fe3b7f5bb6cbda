import { foldText } from '../../i18n/holdsText';
import { findTab, SETTINGS_TABS, type SettingsTab } from '../pages';

/** The title over a single page; none for an unknown one. */
export function settingsTabTitle(id: string): string | undefined {
  const tab = findTab(id);
  return tab?.title ?? tab?.label;
}

export const isAdvancedTab = (id: string): boolean => findTab(id)?.isAdvanced === true;

/** Without the advanced pages, their place is taken by the page that they are parts of. */
export const effectiveTab = (id: string, isAdvanced: boolean): string =>
  isAdvancedTab(id) && !isAdvanced ? 'ai' : id;

/** Whether each word of a query stands in the texts of a page or among its words. */
export function isFoundBy(query: string, texts: string[], page = ''): boolean {
  const known = foldText([...texts, findTab(page)?.words ?? ''].join(' '));
  return foldText(query)
    .split(/\s+/)
    .every((word) => known.includes(word));
}

interface TabFilter {
  query: string;
  isAdvanced: boolean;
  translate: (text: string) => string;
}

export function findTabs({ query, isAdvanced, translate }: TabFilter): SettingsTab[] {
  return SETTINGS_TABS.filter(
    ({ id, label, isAdvanced: isForFew }) =>
      (isAdvanced || !isForFew) && isFoundBy(query, [translate(label), id], id),
  );
}
