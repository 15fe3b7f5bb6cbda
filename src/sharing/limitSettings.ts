/** The limits that an owner sets for guests, and how they are sent to the engine. */

export const sponsorTokenPresets = {
  sub_1m: 1_000_000,
  sub_5m: 5_000_000,
  sub_20m: 20_000_000,
} as const;

type TokenPreset = keyof typeof sponsorTokenPresets;

export const SPONSOR_DEFAULTS = { preset: 'sub_5m', period: 'monthly', stopPct: 70 } as const;
export const STOP_PCT_RANGE = { min: 10, max: 95 } as const;
export const USD_CAP_CHOICES = [5, 20, 50] as const;
export const CAP_PERIODS = ['weekly', 'monthly', 'total'] as const;
type CapPeriod = (typeof CAP_PERIODS)[number];

/** The estimated number of tokens for a long message. Short messages need about a tenth. */
const TOKENS_PER_MESSAGE = 5000;

export interface SponsorLimit {
  preset: TokenPreset | 'custom';
  customMillions: string;
  period: CapPeriod;
  stopPct: unknown;
}

export interface PoolLimit {
  /** In dollars. Null means no limit. */
  cap: number | null;
  period: CapPeriod;
}

/**
 * Parses millions such as "2,5" and returns the number of tokens, or null if the text is invalid.
 */
export function parseCustomMillions(text: string): number | null {
  const typed = text.trim().replace(',', '.');
  if (!/^\d{1,6}(\.\d{1,3})?$/.test(typed)) return null;
  return Math.round(Number(typed) * 1e6) || null;
}

export const presetTokens = ({ preset, customMillions }: SponsorLimit): number | null =>
  preset === 'custom' ? parseCustomMillions(customMillions) : sponsorTokenPresets[preset];

export function clampStopPct(value: unknown): number {
  const percent = Math.round(Number(value));
  if (!Number.isFinite(percent)) return SPONSOR_DEFAULTS.stopPct;
  return Math.min(STOP_PCT_RANGE.max, Math.max(STOP_PCT_RANGE.min, percent));
}

export function estimateMessages(tokens: number): number {
  const messages = Math.max(0, tokens) / TOKENS_PER_MESSAGE;
  const step = messages >= 1000 ? 100 : messages >= 100 ? 10 : 1;
  return Math.max(1, Math.round(messages / step) * step);
}

/**
 * Returns the limit fields of the request that creates an invite, or null if the typed amount is
 * invalid.
 */
export function buildLimitBody(route: 'sponsor' | 'pool', sponsor: SponsorLimit, pool: PoolLimit) {
  if (route === 'pool') {
    const { cap, period } = pool;
    return { cap_unit: 'usd', cap_amount: cap, cap_period: period, sponsor_quota_stop_pct: null };
  }
  const tokens = presetTokens(sponsor);
  if (tokens === null) return null;
  return {
    ...(sponsor.preset !== 'custom' && { preset: sponsor.preset }),
    cap_unit: 'tokens',
    cap_amount: tokens,
    cap_period: sponsor.period,
    sponsor_quota_stop_pct: clampStopPct(sponsor.stopPct),
  };
}
