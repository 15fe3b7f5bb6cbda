/*
 * Turns the identifiers of connected services into names for the screen. A toolkit slug is looked
 * up among the translated names, then among the brands, and is otherwise tidied up as plain text.
 * Connector names depend on one shared set: a name registered before it is displayed escapes both
 * the cleaning and the vendor check.
 */
import { cleanDisplayName } from './botText';
import { translate } from './translate';

const toolkitNames = new Map([
  ['gmail', 'Почта'],
  ['outlook', 'Почта Outlook'],
  ['googlecalendar', 'Календарь'],
  ['googledrive', 'Диск'],
]);
const toolkitBrands = new Map(
  ['Telegram', 'Slack', 'GitHub', 'Notion', 'Linear', 'Trello'].map((brand) => [
    brand.toLowerCase(),
    brand,
  ]),
);

/**
 * Lookups ignore case but not separators: "GitHub" finds its brand, while "google_drive" misses
 * both tables and reaches `cleanDisplayName` as "google drive".
 */
export function toolkitDisplayName(slug: string): string {
  const id = slug.toLowerCase();
  const name = toolkitNames.get(id);
  if (name) return translate(name);
  return toolkitBrands.get(id) ?? cleanDisplayName(slug.replace(/[_-]+/g, ' '));
}

/**
 * The names of catalogue entries that are shown unchanged, although they contain a vendor's name
 * that is otherwise removed.
 */
const registeredConnectorNames = new Set<string>();
const normalizeName = (name: string) => name.trim().toLowerCase();

export function registerConnectorName(...names: [name: string, secondName?: string]): void {
  for (const name of names) {
    if (name && normalizeName(name)) registeredConnectorNames.add(normalizeName(name));
  }
}

export const clearConnectorNames = (): void => registeredConnectorNames.clear();

/**
 * The vendor's word counts only as a whole segment, so a letter, digit or space directly beside it
 * prevents a match.
 */
export const isVendorConnectorName = (name: string): boolean =>
  !registeredConnectorNames.has(normalizeName(name)) &&
  /(?:^|[-_.:/])composio(?:$|[-_.:/])/.test(normalizeName(name));

export function connectorDisplayName(value: unknown, fallback = ''): string {
  if (typeof value === 'string' && registeredConnectorNames.has(normalizeName(value)))
    return value.trim();
  return cleanDisplayName(value, fallback);
}
