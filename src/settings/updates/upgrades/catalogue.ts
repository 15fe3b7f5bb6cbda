/*
 * Turns the engine's catalogue answer into a checked list of upgrade packages, with a built-in
 * list to fall back on. Loading fetches the answer, parsing finds the list in it, and each entry
 * is read separately so that a bad one is dropped without losing the rest. The package id check is
 * shared with the waitlist requests.
 */
import { fetchEngineJson } from '../../../engine/client/engineFetch';
import { asRecord, collect, isRecord } from '../../../engine/records/coerce';
import type { Language } from '../../../i18n/translate';

type Localised = Record<Language, string>;

export interface UpgradePackage {
  id: string;
  title: Localised;
  body: Localised;
  /** A short label beside the title. */
  badge?: Localised | undefined;
  action: 'invite' | 'waitlist';
  /**
   * A disabled package stays in the catalogue, but the section leaves it out of the list.
   */
  enabled: boolean;
}

const MAX_TEXT_LENGTH = 200;
/**
 * The anchors make the whole id match: 2 to 64 lower-case letters, digits, underscores or hyphens.
 * "team" passes, "X" doesn't.
 */
const packageIdPattern = /^[a-z0-9_-]{2,64}$/;
export const isPackageId = (id: unknown): id is string =>
  typeof id === 'string' && packageIdPattern.test(id);

const localiseSame = (text: string): Localised => ({ en: text, ru: text });

const builtInPackages: UpgradePackage[] = [
  {
    id: 'tolva_cloud_24_7',
    title: localiseSame('Tolva Cloud 24/7'),
    body: {
      en: 'Your bots keep working when your computer is off or asleep.',
      ru: 'Боты работают, даже когда ваш компьютер выключен или спит.',
    },
    badge: { en: 'Soon', ru: 'Скоро' },
    action: 'waitlist',
    enabled: true,
  },
  {
    id: 'tolva_vantrel',
    title: localiseSame('Tolva + Vantrel'),
    body: {
      en: 'Our smart cloud Tolva with Vantrel — by invite.',
      ru: 'Наш умный облачный Tolva вместе с Vantrel — по инвайту.',
    },
    badge: { en: 'By invite', ru: 'По инвайту' },
    action: 'invite',
    enabled: true,
  },
  {
    id: 'tolva_reserved_slot',
    title: { en: 'Reserved', ru: 'Резерв' },
    body: localiseSame(''),
    action: 'waitlist',
    enabled: false,
  },
];

/**
 * A plain string serves both languages after trimming, and a blank one counts as missing. A record
 * must have a string for both languages, so { en: 'Half' } gives undefined. Each text is cut to
 * 200 characters.
 */
function readLocalised(value: unknown): Localised | undefined {
  if (typeof value === 'string') {
    const text = value.trim().slice(0, MAX_TEXT_LENGTH);
    return text ? localiseSame(text) : undefined;
  }
  const { en, ru } = asRecord(value);
  if (typeof en !== 'string' || typeof ru !== 'string') return undefined;
  return { en: en.slice(0, MAX_TEXT_LENGTH), ru: ru.slice(0, MAX_TEXT_LENGTH) };
}

function readPackage(value: unknown): UpgradePackage | null {
  if (!isRecord(value)) return null;
  const { id, cta, enabled } = value;
  // The second name is used only if the first is null or undefined. An empty title therefore
  // doesn't fall back to name, and the package is dropped.
  const title = readLocalised(value.title ?? value.name);
  const body = readLocalised(value.body ?? value.summary);
  if (!isPackageId(id) || !title || !body) return null;
  // Either form marks an invitation; any other action is read as a waitlist package.
  const isByInvite = value.action === 'invite' || asRecord(cta).primaryAction === 'invite_redeem';
  // A missing badge is allowed, and a package counts as enabled unless the answer says false
  // explicitly.
  return {
    id,
    title,
    body,
    badge: readLocalised(value.badge),
    action: isByInvite ? 'invite' : 'waitlist',
    enabled: enabled !== false,
  };
}

/**
 * Parses the packages of a response. Returns the built-in packages if the response has no valid
 * ones.
 */
export function parseUpgradeCatalog(response: unknown): UpgradePackage[] {
  const { plans, packages } = asRecord(response);
  // The list may be the answer itself or sit under plans or packages, and the first array found
  // wins. With { plans: [] } that is the empty array, which leads to the built-in packages.
  const list = [response, plans, packages].find(Array.isArray);
  const found = collect(list, readPackage);
  return found.length > 0 ? found : builtInPackages;
}

export interface UpgradeCatalog {
  packages: UpgradePackage[];
  source: 'api' | 'default';
  /** False if the engine cannot forward waitlist requests. */
  takesRequests: boolean;
}

/**
 * Used for the first render and whenever loading fails, so requests stay possible without a
 * catalogue from the engine.
 */
export const defaultCatalog: UpgradeCatalog = {
  packages: builtInPackages,
  source: 'default',
  takesRequests: true,
};

/** Loads the packages. Never rejects: the built-in packages are returned if loading fails. */
export async function loadUpgradeCatalog(): Promise<UpgradeCatalog> {
  const { ok, body } = await fetchEngineJson('/api/tolva-upgrades/catalog');
  if (!ok) return defaultCatalog;
  const packages = parseUpgradeCatalog(body);
  // Comparing by reference works because the parser returns the built-in array itself, not a copy.
  // Copying it there would make the source read "api" for built-in packages.
  return {
    packages,
    source: packages === builtInPackages ? 'default' : 'api',
    takesRequests: asRecord(body).takesRequests !== false,
  };
}
