import type { SpendLimits, UsageCaps } from '../../engine/records/providerTypes';
import { parseAmount } from '../formFields';

interface SpendLimitField {
  id: keyof SpendLimits;
  label: string;
  unit: 'usd' | 'tokens';
}

export const SPEND_LIMIT_FIELDS: readonly SpendLimitField[] = [
  { id: 'dailyUsd', label: 'Долларов в день', unit: 'usd' },
  { id: 'monthlyUsd', label: 'Долларов в месяц', unit: 'usd' },
  { id: 'dailyTokens', label: 'Токенов в день', unit: 'tokens' },
  { id: 'monthlyTokens', label: 'Токенов в месяц', unit: 'tokens' },
];

/** The texts of the fields. An empty one means no limit. */
export type SpendLimitForm = Record<keyof SpendLimits, string>;

const formatLimit = (limit: number | undefined): string => (limit ? String(limit) : '');

export const spendLimitsToForm = (limits: SpendLimits = {}): SpendLimitForm => ({
  dailyUsd: formatLimit(limits.dailyUsd),
  monthlyUsd: formatLimit(limits.monthlyUsd),
  dailyTokens: formatLimit(limits.dailyTokens),
  monthlyTokens: formatLimit(limits.monthlyTokens),
});

export function spendLimitsFromForm(form: SpendLimitForm): SpendLimits {
  const limits: SpendLimits = {};
  for (const { id } of SPEND_LIMIT_FIELDS) {
    const limit = parseAmount(form[id]);
    if (Number.isFinite(limit) && limit > 0) limits[id] = limit;
  }
  return limits;
}

export const isSpendLimitFormValid = (form: Partial<SpendLimitForm>): boolean =>
  SPEND_LIMIT_FIELDS.every(({ id, unit }) => {
    const limit = parseAmount(form[id] ?? '');
    return Number.isFinite(limit) && limit >= 0 && (unit === 'usd' || Number.isInteger(limit));
  });

/**
 * The unsaved input for all of Tolva, and for each edited bot by its id. It contains only changed
 * fields, because the others may change elsewhere.
 */
export interface TypedLimits {
  server?: Partial<SpendLimitForm>;
  bots: Record<string, Partial<SpendLimitForm>>;
}

/** The limits of all of Tolva, including those from environment variables. */
export const getEffectiveServerLimits = ({ server, env }: UsageCaps): SpendLimits => ({
  ...server,
  ...env.values.server,
});

/**
 * Builds the request that saves the limits. `caps` must be the latest ones, because the request
 * replaces them all. If an environment variable sets a limit, the form
 * shows its value, but the saved value must not change.
 */
export function buildSpendCapsBody(caps: UsageCaps, stops: UsageCaps['stops'], typed: TypedLimits) {
  const stored = spendLimitsToForm(caps.server);
  const server = { ...stored, ...typed.server };
  for (const { id } of SPEND_LIMIT_FIELDS) {
    if (caps.env.server.includes(id)) server[id] = stored[id];
  }
  const botIds = new Set([...Object.keys(caps.bots), ...Object.keys(typed.bots)]);
  return {
    stops: caps.env.stops ? caps.savedStops : stops,
    server: spendLimitsFromForm(server),
    bots: Object.fromEntries(
      [...botIds].map((id) => [
        id,
        spendLimitsFromForm({ ...spendLimitsToForm(caps.bots[id]), ...typed.bots[id] }),
      ]),
    ),
  };
}
