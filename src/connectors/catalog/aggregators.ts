import type { ConnectorSpec } from '../../engine/connectors/types';
import { asList, cutText, isRecord, type RawRecord } from '../../engine/records/coerce';
import { clearConnectorNames, registerConnectorName } from '../../i18n/serviceNames';
import { aggregatorsOf, readHubFile } from './hubFile';

export const AGGREGATOR_CATALOG_PATH = '/connector-hub/aggregator-catalog.json';
export const AGGREGATOR_LIMITS = { timeoutMs: 3500, maxLength: 64 * 1024 };

/** A service that reaches many others, published by the deployment without a new client. */
export interface AggregatorEntry {
  spec: ConnectorSpec;
  /** Under this id the health file reports it. */
  healthId: string;
  domain: string;
  /** The entry after which it is listed. */
  orderAfter: string;
}

const idForm = /^[a-z][a-z0-9-]{1,63}$/;
const knownIcons = ['Boxes', 'Plug', 'Zap', 'Workflow', 'Layers', 'Globe'];
const usualAcceptance =
  'OAuth 2.1 с DCR и PKCE S256, автоматическое включение, «Проверить чтение», список инструментов без их запуска.';

export function clipCatalogText(value: unknown, most = 600): string {
  if (typeof value !== 'string') return '';
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced.
  return cutText(value.replace(/[\0-\x1f\x7f]/g, ' ').trim(), most);
}

const clipId = (value: unknown) => clipCatalogText(value, 64).toLowerCase();

/** Only a plain address of a named host: the user is going to sign in there. */
export function checkAggregatorMcpUrl(
  address: unknown,
  domain: unknown,
): { url: string; domain: string } | undefined {
  const text = clipCatalogText(address, 300);
  if (!URL.canParse(text)) return undefined;
  const url = new URL(text);
  const host = url.hostname.toLowerCase();
  const isPlain =
    url.protocol === 'https:' && !url.username && !url.password && !url.search && !url.hash;
  if (!isPlain || !host || host === 'localhost' || /^\d+(?:\.\d+){3}$/.test(host)) return undefined;
  const named = clipCatalogText(domain, 160).toLowerCase();
  return named && named !== host ? undefined : { url: url.href, domain: host };
}

function readEntry(raw: RawRecord, takenIds: Set<string>): AggregatorEntry | undefined {
  const id = clipId(raw.card_id);
  const healthId = clipId(raw.health_id);
  const name = clipCatalogText(raw.name, 120);
  const subtitle = clipCatalogText(raw.subtitle_ru, 240);
  const subtitleEn = clipCatalogText(raw.subtitle_en, 240);
  const notice = clipCatalogText(raw.notice_ru);
  const noticeEn = clipCatalogText(raw.notice_en);
  if (!idForm.test(id) || !idForm.test(healthId) || takenIds.has(id)) return undefined;
  if (!name || !subtitle || !subtitleEn || !notice || !noticeEn) return undefined;
  const address = checkAggregatorMcpUrl(raw.mcp_url, raw.domain);
  if (!address) return undefined;

  const orderAfter = clipId(raw.order_after);
  const icon = clipCatalogText(raw.icon, 32);
  const spec: ConnectorSpec = {
    id,
    name,
    subtitle,
    group: 'aggregators',
    release: 'wave3a',
    category: clipCatalogText(raw.category_ru, 120) || 'Автоматизация и агрегаторы',
    icon: knownIcons.includes(icon) ? icon : 'Boxes',
    authMode: 'oauth_dcr',
    enabled: false,
    ...(raw.permissions_on_provider_screen !== false && { permissionsOnProviderScreen: true }),
    url: address.url,
    notice,
    en: {
      subtitle: subtitleEn,
      category: clipCatalogText(raw.category_en, 120) || 'Automation & aggregators',
      notice: noticeEn,
    },
    acceptanceStep: clipCatalogText(raw.acceptance_step, 240) || usualAcceptance,
  };
  return {
    spec,
    healthId,
    domain: address.domain,
    orderAfter: idForm.test(orderAfter) ? orderAfter : 'zapier',
  };
}

export function parseAggregatorCatalog(document: unknown): AggregatorEntry[] {
  const takenIds = new Set<string>();
  const found: AggregatorEntry[] = [];
  for (const raw of asList(aggregatorsOf(document))) {
    if (!isRecord(raw) || raw.enabled === false) continue;
    const entry = readEntry(raw, takenIds);
    if (!entry) continue;
    takenIds.add(entry.spec.id);
    found.push(entry);
  }
  return found;
}

let entries: readonly AggregatorEntry[] = [];
const aggregatorListeners = new Set<() => void>();

export const aggregatorEntries = (): readonly AggregatorEntry[] => entries;

export function onAggregatorChange(listener: () => void): () => void {
  aggregatorListeners.add(listener);
  return () => aggregatorListeners.delete(listener);
}

export function callAll(listeners: Iterable<() => void>): void {
  for (const listener of [...listeners]) {
    try {
      listener();
    } catch (error) {
      // The others still have to hear of the change.
      console.error(error);
    }
  }
}

export function setAggregatorEntries(next: readonly AggregatorEntry[]): void {
  entries = next;
  clearConnectorNames();
  for (const { spec } of next) registerConnectorName(spec.id, spec.name);
  callAll(aggregatorListeners);
}

export const remoteAggregatorHealthIds = (): Map<string, string> =>
  new Map(entries.map(({ spec, healthId }) => [spec.id, healthId]));

let load: Promise<readonly AggregatorEntry[]> | undefined;

/** Asks once for each page, whatever came of it. Never rejects: without the file the built-in
 * services remain. */
export function loadAggregatorCatalog(
  send: typeof fetch | undefined = globalThis.fetch,
): Promise<readonly AggregatorEntry[]> {
  load ??= (async () => {
    if (!send) return entries;
    try {
      const file = { path: AGGREGATOR_CATALOG_PATH, ...AGGREGATOR_LIMITS };
      setAggregatorEntries(parseAggregatorCatalog(await readHubFile(file, send)));
    } catch {
      // What was known stays.
    }
    return entries;
  })();
  return load;
}

export async function ensureAggregatorsLoaded(): Promise<void> {
  if (typeof window !== 'undefined') await loadAggregatorCatalog();
}
