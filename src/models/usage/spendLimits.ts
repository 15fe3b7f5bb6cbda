import type { SpendLimits, UsageCaps } from '../../engine/records/providerTypes';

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

/** What stands in the fields; an empty one sets no limit. */
export type SpendLimitForm = Record<keyof SpendLimits, string>;

const fieldText = (limit: number | undefined): string => (limit ? String(limit) : '');

export const spendLimitsToForm = (limits: SpendLimits = {}): SpendLimitForm => ({
  dailyUsd: fieldText(limits.dailyUsd),
  monthlyUsd: fieldText(limits.monthlyUsd),
  dailyTokens: fieldText(limits.dailyTokens),
  monthlyTokens: fieldText(limits.monthlyTokens),
});

export function spendLimitsFromForm(form: SpendLimitForm): SpendLimits {
  const limits: SpendLimits = {};
  for (const { id } of SPEND_LIMIT_FIELDS) {
    const limit = Number(form[id]);
    if (Number.isFinite(limit) && limit > 0) limits[id] = limit;
  }
  return limits;
}

export const isSpendLimitFormValid = (form: SpendLimitForm): boolean =>
  SPEND_LIMIT_FIELDS.every(({ id, unit }) => {
    const limit = Number(form[id]);
    return Number.isFinite(limit) && limit >= 0 && (unit === 'usd' || Number.isInteger(limit));
  });

/** The forms that were typed in: one for all of Tolva, the others by the ids of their bots. */
export interface TypedLimits {
  server?: SpendLimitForm;
  bots: Record<string, SpendLimitForm>;
}

/** The limits of all of Tolva as they hold, with what the environment of the server pins. */
export const serverLimitsInForce = ({ server, env }: UsageCaps): SpendLimits => ({
  ...server,
  ...env.values.server,
});

/** What is saved. A field that the environment pins keeps its own stored value underneath. */
export function spendCapsBody(caps: UsageCaps, stops: UsageCaps['stops'], typed: TypedLimits) {
  const stored = spendLimitsToForm(caps.server);
  const server = { ...(typed.server ?? stored) };
  for (const { id } of SPEND_LIMIT_FIELDS) {
    if (caps.env.server.includes(id)) server[id] = stored[id];
  }
  const bots = Object.entries(caps.bots).map(([id, limits]) => [id, spendLimitsToForm(limits)]);
  const forms: Record<string, SpendLimitForm> = { ...Object.fromEntries(bots), ...typed.bots };
  return {
    stops: caps.env.stops ? caps.savedStops : stops,
    server: spendLimitsFromForm(server),
    bots: Object.fromEntries(
      Object.entries(forms).map(([id, form]) => [id, spendLimitsFromForm(form)]),
    ),
  };
}
