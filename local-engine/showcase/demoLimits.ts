import { Refusal } from '../base/http/refusal';
import type { Engine } from '../context';

/** How many messages a visitor has free with one bot. */
export const MOST_TURNS = 3;
/** How many demos begin in a day: from one address, with one bot, and with all of them. */
const MOST = { address: 3, listing: 30, all: 100 };

const DAY = 24 * 3600_000;

/** The days of demos begin at midnight of universal time, wherever a visitor is. */
export const startOfDemoDay = (now: number): number => now - (now % DAY);

class DemoRefusal extends Refusal {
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

export const dailyCap = (now: number): Refusal =>
  new DemoRefusal(
    'ERR_DEMO_DAILY_CAP',
    'The free demos of today are used up.',
    startOfDemoDay(now) + DAY,
  );

/** Refuses a demo that would be one too many today. */
export function needFreeDemo({ db, clock }: Engine, address: string, listingId: string): void {
  const now = clock.now();
  const today = db.first<Record<keyof typeof MOST, number>>(
    `SELECT COUNT(*) FILTER (WHERE address = ?) AS address,
      COUNT(*) FILTER (WHERE listingId = ?) AS listing, COUNT(*) AS "all"
      FROM demos WHERE startedAt >= ?`,
    address,
    listingId,
    startOfDemoDay(now),
  );
  if (!today) return;
  if (today.address >= MOST.address) {
    const text = 'This network has used up its free demos of today.';
    throw new DemoRefusal('ERR_DEMO_IP_LIMIT', text, startOfDemoDay(now) + DAY);
  }
  if (today.listing >= MOST.listing || today.all >= MOST.all) throw dailyCap(now);
}

/** Whoever has a network of their own has billions of such addresses: its first half names it. */
export function networkOf(address: string): string {
  if (!address.includes(':') || address.includes('.')) return address.replace(/^::ffff:/, '');
  const [start = '', end = ''] = address.split('::');
  const groups = start.split(':').filter(Boolean);
  const last = end.split(':').filter(Boolean);
  const zeros = address.includes('::') ? 8 - groups.length - last.length : 0;
  return [...groups, ...Array(zeros).fill('0'), ...last].slice(0, 4).join(':');
}
