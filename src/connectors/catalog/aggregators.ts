import type { ConnectorSpec } from '../../engine/connectors/types';
import { asList, isRecord, type RawRecord } from '../../engine/records/coerce';
import { cutText } from '../../engine/shortenText';
import { clearConnectorNames, registerConnectorName } from '../../i18n/serviceNames';
import { getAggregators, readHubFile } from './readHubFile';

export const AGGREGATOR_CATALOG_PATH = '/connector-hub/aggregator-catalog.json';
export const AGGREGATOR_LIMITS = { timeoutMs: 3500, maxLength: 64 * 1024 };

/**
 * An aggregator is a service that connects to many other services. Deployments can publish new
 * ones in a file, without an update of the client.
 */
export interface AggregatorEntry {
  spec: ConnectorSpec;
  /** The id of the service in the file with the health reports. */
  healthId: string;
  domain: string;
  /** The id of the catalogue entry after which this one is shown. */
  orderAfter: string;
}

const idPattern = /^[a-z][a-z0-9-]{1,63}$/;
const knownIcons = ['Boxes', 'Plug', 'Zap', 'Workflow', 'Layers', 'Globe'];
const defaultAcceptanceStep =
  'OAuth 2.1 с DCR и PKCE S256, автоматическое включение, «Проверить чтение», список инструментов без их запуска.';

export function clipCatalogText(value: unknown, maxLength = 600): string {
  if (typeof value !== 'string') return '';
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters
  return cutText(value.replace(/[\0-\x1f\x7f]/g, ' ').trim(), maxLength);
}

const clipId = (value: unknown) => clipCatalogText(value, 64).toLowerCase();

/**
 * Validates the URL of an MCP server. Accepts only plain HTTPS URLs with a host name, because
 * users sign in there.
 */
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
  const expectedHost = clipCatalogText(domain, 160).toLowerCase();
  return expectedHost && expectedHost !== host ? undefined : { url: url.href, domain: host };
}

function parseEntry(raw: RawRecord, takenIds: Set<string>): AggregatorEntry | undefined {
  const id = clipId(raw.card_id);
  const healthId = clipId(raw.health_id);
  const name = clipCatalogText(raw.name, 120);
  const subtitle = clipCatalogText(raw.subtitle_ru, 240);
  const subtitleEn = clipCatalogText(raw.subtitle_en, 240);
  const notice = clipCatalogText(raw.notice_ru);
  const noticeEn = clipCatalogText(raw.notice_en);
  if (!idPattern.test(id) || !idPattern.test(healthId) || takenIds.has(id)) return undefined;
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
    acceptanceStep: clipCatalogText(raw.acceptance_step, 240) || defaultAcceptanceStep,
  };
  return {
    spec,
    healthId,
    domain: address.domain,
    orderAfter: idPattern.test(orderAfter) ? orderAfter : 'zapier',
  };
}

export function parseAggregatorCatalog(document: unknown): AggregatorEntry[] {
  const takenIds = new Set<string>();
  const found: AggregatorEntry[] = [];
  for (const raw of asList(getAggregators(document))) {
    if (!isRecord(raw) || raw.enabled === false) continue;
    const entry = parseEntry(raw, takenIds);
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

export function notifyListeners(listeners: Iterable<() => void>): void {
  for (const listener of [...listeners]) {
    try {
      listener();
    } catch (error) {
      // An error in one listener must not stop the others.
      console.error(error);
    }
  }
}

export function setAggregatorEntries(next: readonly AggregatorEntry[]): void {
  entries = next;
  clearConnectorNames();
  for (const { spec } of next) registerConnectorName(spec.id, spec.name);
  notifyListeners(aggregatorListeners);
}

export const remoteAggregatorHealthIds = (): Map<string, string> =>
  new Map(entries.map(({ spec, healthId }) => [spec.id, healthId]));

let catalogPromise: Promise<readonly AggregatorEntry[]> | undefined;

/**
 * Loads the published aggregators once per page. Never rejects: without the file, only the
 * built-in services are available.
 */
export function loadAggregatorCatalog(
  fetchFile: typeof fetch | undefined = globalThis.fetch,
): Promise<readonly AggregatorEntry[]> {
  catalogPromise ??= (async () => {
    if (!fetchFile) return entries;
    try {
      const file = { path: AGGREGATOR_CATALOG_PATH, ...AGGREGATOR_LIMITS };
      setAggregatorEntries(parseAggregatorCatalog(await readHubFile(file, fetchFile)));
    } catch {
      // If the file cannot be read, the current entries stay.
    }
    return entries;
  })();
  return catalogPromise;
}

export async function ensureAggregatorsLoaded(): Promise<void> {
  if (typeof window !== 'undefined') await loadAggregatorCatalog();
}
