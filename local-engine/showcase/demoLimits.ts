import { ApiError } from '../base/http/apiError';
import type { Engine } from '../context';

/** How many messages a visitor can send in one demo. */
export const MAX_DEMO_TURNS = 3;
/** How many demos can be opened in a day: from one network, with one bot, and in total. */
const MAX_DEMOS_PER_DAY = { address: 3, listing: 30, all: 100 };

const DAY = 24 * 3600_000;

/** Demo days begin at midnight UTC, because the time zone of a visitor is unknown. */
export const startOfDemoDay = (now: number): number => now - (now % DAY);

class DemoLimitError extends ApiError {
  constructor(
    code: 'ERR_DEMO_IP_LIMIT' | 'ERR_DEMO_DAILY_CAP',
    text: string,
    private readonly resetAt: number,
  ) {
    super(429, code, text);
  }

  override toBody(): Record<string, unknown> {
    return { ...super.toBody(), reset_at: this.resetAt };
  }
}

export const createDailyLimitError = (now: number): ApiError =>
  new DemoLimitError(
    'ERR_DEMO_DAILY_CAP',
    "Today's free demos are used up.",
    startOfDemoDay(now) + DAY,
  );

export function requireFreeDemo({ db, clock }: Engine, address: string, listingId: string): void {
  const now = clock.now();
  const today = db.first<Record<keyof typeof MAX_DEMOS_PER_DAY, number>>(
    `SELECT COUNT(*) FILTER (WHERE address = ?) AS address,
      COUNT(*) FILTER (WHERE listingId = ?) AS listing, COUNT(*) AS "all"
      FROM demos WHERE startedAt >= ?`,
    address,
    listingId,
    startOfDemoDay(now),
  );
  if (!today) return;
  if (today.address >= MAX_DEMOS_PER_DAY.address) {
    const text = 'This network has used up its free demos for today.';
    throw new DemoLimitError('ERR_DEMO_IP_LIMIT', text, startOfDemoDay(now) + DAY);
  }
  if (today.listing >= MAX_DEMOS_PER_DAY.listing || today.all >= MAX_DEMOS_PER_DAY.all)
    throw createDailyLimitError(now);
}

/**
 * Returns the part of an address that identifies the visitor's network: the whole IPv4 address,
 * or the first 64 bits of an IPv6 address. A single customer usually has billions of IPv6
 * addresses with the same beginning.
 */
export function getNetwork(address: string): string {
  if (!address.includes(':') || address.includes('.')) return address.replace(/^::ffff:/, '');
  const [start = '', end = ''] = address.split('::');
  const groups = start.split(':').filter(Boolean);
  const last = end.split(':').filter(Boolean);
  const zeros = address.includes('::') ? 8 - groups.length - last.length : 0;
  return [...groups, ...Array(zeros).fill('0'), ...last].slice(0, 4).join(':');
}
