import { fetchEngineJson } from '../../../engine/client/engineFetch';
import { asRecord, collect, isRecord } from '../../../engine/records/coerce';
import type { Language } from '../../../i18n/translate';

type Localised = Record<Language, string>;

export interface UpgradePackage {
  id: string;
  title: Localised;
  body: Localised;
  /** A short word beside the title. */
  badge?: Localised | undefined;
  action: 'invite' | 'waitlist';
  enabled: boolean;
}

const LONGEST = 200;
const packageId = /^[a-z0-9_-]{2,64}$/;
export const isPackageId = (id: unknown): id is string =>
  typeof id === 'string' && packageId.test(id);

const same = (text: string): Localised => ({ en: text, ru: text });

const builtInPackages: UpgradePackage[] = [
  {
    id: 'tolva_cloud_24_7',
    title: same('Tolva Cloud 24/7'),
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
    title: same('Tolva + Vantrel'),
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
    body: same(''),
    action: 'waitlist',
    enabled: false,
  },
];

function readLocalised(value: unknown): Localised | undefined {
  if (typeof value === 'string') {
    const text = value.trim().slice(0, LONGEST);
    return text ? same(text) : undefined;
  }
  const { en, ru } = asRecord(value);
  if (typeof en !== 'string' || typeof ru !== 'string') return undefined;
  return { en: en.slice(0, LONGEST), ru: ru.slice(0, LONGEST) };
}

function readPackage(value: unknown): UpgradePackage | null {
  if (!isRecord(value)) return null;
  const { id, cta, enabled } = value;
  const title = readLocalised(value.title ?? value.name);
  const body = readLocalised(value.body ?? value.summary);
  if (!isPackageId(id) || !title || !body) return null;
  const isByInvite = value.action === 'invite' || asRecord(cta).primaryAction === 'invite_redeem';
  return {
    id,
    title,
    body,
    badge: readLocalised(value.badge),
    action: isByInvite ? 'invite' : 'waitlist',
    enabled: enabled !== false,
  };
}

/** The packages of an answer, or the built-in ones where it holds none that can be shown. */
export function parseUpgradeCatalog(answer: unknown): UpgradePackage[] {
  const { plans, packages } = asRecord(answer);
  const list = [answer, plans, packages].find(Array.isArray);
  const found = collect(list, readPackage);
  return found.length > 0 ? found : builtInPackages;
}

export interface UpgradeCatalog {
  packages: UpgradePackage[];
  source: 'api' | 'default';
  /** False where the engine has nobody to pass a request on to. */
  takesRequests: boolean;
}

export const usualCatalog: UpgradeCatalog = {
  packages: builtInPackages,
  source: 'default',
  takesRequests: true,
};

/** Never fails: the built-in packages stand for a catalogue that cannot be read. */
export async function loadUpgradeCatalog(): Promise<UpgradeCatalog> {
  const { ok, body } = await fetchEngineJson('/api/tolva-upgrades/catalog');
  if (!ok) return usualCatalog;
  const packages = parseUpgradeCatalog(body);
  return {
    packages,
    source: packages === builtInPackages ? 'default' : 'api',
    takesRequests: asRecord(body).takesRequests !== false,
  };
}
