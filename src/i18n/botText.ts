import { renameProducts } from './messageText';
import { translate } from './translate';

export {
  extractResetTime,
  isAuthErrorLine,
  isAuthNotice,
  isQuotaErrorLine,
  isQuotaNotice,
  localizeTimeUnits,
} from './failureLines';
export { replaceAttachmentTags } from './messageText';

/** The main bot's greeting as it is stored; whoever shows it translates it. */
export const defaultGreetingText =
  'Здравствуйте. Я Tolva — ваш личный консьерж. Помогу разобраться в задачах, отвечу на вопросы и спокойно проведу к следующему шагу.';

/** For labels only: ids, keys, paths and addresses must stay as the engine sent them. */
export function cleanDisplayName(value: unknown, fallback = ''): string {
  if (typeof value !== 'string') return fallback;
  return renameProducts(value)
    .replace(/[ \t]{2,}/g, ' ')
    .trim();
}

export const isPredecessorAgentName = (value: unknown): boolean =>
  typeof value === 'string' && /^(?:open\s*)?kova\s*bot$/i.test(value.trim());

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

export function toolkitDisplayName(slug: string): string {
  const id = slug.toLowerCase();
  const name = toolkitNames.get(id);
  if (name) return translate(name);
  return toolkitBrands.get(id) ?? cleanDisplayName(slug.replace(/[_-]+/g, ' '));
}

export function approvalButtonLabel(label: string): string {
  if (label === 'Deny') return translate('Отклонить');
  if (label === 'Allow') return translate('Разрешить');
  return cleanDisplayName(label, translate('Выбрать'));
}

/** Names of the catalogue's own aggregator entries, which may bear the vendor's name. */
const registeredConnectorNames = new Set<string>();
const plain = (name: string) => name.trim().toLowerCase();

export function registerConnectorName(...names: [name: string, secondName?: string]): void {
  for (const name of names) {
    if (name && plain(name)) registeredConnectorNames.add(plain(name));
  }
}

export const clearConnectorNames = (): void => registeredConnectorNames.clear();

export const isVendorConnectorName = (name: string): boolean =>
  !registeredConnectorNames.has(plain(name)) &&
  /(?:^|[-_.:/])composio(?:$|[-_.:/])/.test(plain(name));

export function connectorDisplayName(value: unknown, fallback = ''): string {
  if (typeof value === 'string' && registeredConnectorNames.has(plain(value))) return value.trim();
  return cleanDisplayName(value, fallback);
}
