import {
  asRecord,
  isRecord,
  oneOf,
  parseTimestamp,
  type RawRecord,
} from '../../engine/records/coerce';
import { SANDBOX_ORIGIN } from '../sandbox/sandboxOrigin';

export const shareLifetimes = [
  { ttl: '24h', label: '24 часа', seconds: 86_400 },
  { ttl: '7d', label: '7 дней', seconds: 604_800 },
  { ttl: '30d', label: '30 дней', seconds: 2_592_000 },
] as const;
export type ShareTtl = (typeof shareLifetimes)[number]['ttl'];

export const getTtlSeconds = (ttl: ShareTtl): number =>
  shareLifetimes.find((lifetime) => lifetime.ttl === ttl)?.seconds ?? 0;

export const brandNames = { tolva: 'Tolva', vantrel: 'Vantrel Concierge' } as const;
export type BrandMode = keyof typeof brandNames;

/** A link as stored on this device. */
export interface CanvasShareRecord {
  id: string;
  url: string;
  expiresAt: number;
  createdAt: number;
  ttl: ShareTtl;
  brandMode: BrandMode;
  hasPin: boolean;
  version: number;
  /** `missing` means that the engine does not know the link. */
  status?: 'active' | 'expired' | 'revoked' | 'missing';
  syncedAt?: number;
  revoked?: boolean;
  revokedAt?: number;
}

/** A link in the engine's list. */
export interface CanvasShareStatus {
  id: string;
  url: string;
  status: 'active' | 'expired' | 'revoked';
  expiresAt: number | null;
  revokedAt: number | null;
  hasPin: boolean | null;
  brandMode: BrandMode | null;
}

export interface ShareOptions {
  ttl: ShareTtl;
  brandMode: BrandMode;
  pin: string;
}

const parseId = (value: unknown): string | null =>
  typeof value === 'string' && /^[\w-]{6,64}$/.test(value) ? value : null;

const parseBrandMode = (value: unknown): BrandMode | null =>
  oneOf(value, ['tolva', 'vantrel']) ?? null;

export const isValidPin = (pin: string): boolean => /^([A-Za-z0-9]{4,12})?$/.test(pin);

/**
 * Who can open links: everybody, the home network, the user's own devices or phones, or only the
 * engine's computer.
 */
export type ShareAudience = 'everybody' | 'home' | 'devices' | 'phones' | 'here';

export const parseAudience = ({ address }: RawRecord): ShareAudience | null =>
  oneOf(asRecord(address).audience, ['everybody', 'home', 'devices', 'phones', 'here']) ?? null;

/** The link uses the engine's public origin, which may differ from the origin of this page. */
function createShareUrl(id: string, { address }: RawRecord): string {
  const { origin } = asRecord(address);
  const isOrigin = typeof origin === 'string' && /^https?:\/\/[^/?#\s]+$/.test(origin);
  return `${isOrigin ? origin : SANDBOX_ORIGIN}/s/${encodeURIComponent(id)}`;
}

/** Parses the response to a new link. Returns null if it is invalid. */
export function parseShareRecord(
  body: RawRecord,
  { ttl, brandMode, pin }: ShareOptions,
  version: number,
  now = Date.now(),
): CanvasShareRecord | null {
  const share = isRecord(body.share) ? body.share : body;
  const id = parseId(share.id);
  if (!id) return null;
  const expiresAt = parseTimestamp(share.expiresAt) ?? 0;
  return {
    id,
    url: createShareUrl(id, body),
    expiresAt: expiresAt > now ? expiresAt : now + getTtlSeconds(ttl) * 1000,
    createdAt: now,
    ttl,
    brandMode: parseBrandMode(share.brandMode) ?? brandMode,
    hasPin: typeof share.hasPin === 'boolean' ? share.hasPin : pin !== '',
    version,
    status: 'active',
  };
}

function parseStatus({ status, expired }: RawRecord): CanvasShareStatus['status'] | undefined {
  if (status === 'revoked') return 'revoked';
  return status === 'expired' || expired === true ? 'expired' : oneOf(status, ['active']);
}

/** Parses the engine's list of the user's links. Returns null if it is invalid. */
export function parseShareList(body: RawRecord): CanvasShareStatus[] | null {
  const { shares } = body;
  if (!Array.isArray(shares)) return null;
  return shares.flatMap((entry) => {
    const share = asRecord(entry);
    const [id, status] = [parseId(share.id), parseStatus(share)];
    if (!id || !status) return [];
    return {
      id,
      url: createShareUrl(id, body),
      status,
      expiresAt: parseTimestamp(share.expiresAt),
      revokedAt: parseTimestamp(share.revokedAt),
      hasPin: typeof share.hasPin === 'boolean' ? share.hasPin : null,
      brandMode: parseBrandMode(share.brandMode),
    };
  });
}
