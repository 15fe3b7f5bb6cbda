import { fetchEngineJson } from '../../engine/client/engineFetch';
import {
  asRecord,
  hasFields,
  isNonBlankText,
  isNumber,
  isRecord,
  oneOf,
  type RawRecord,
} from '../../engine/records/coerce';

const WARNING_TIERS = ['none', 'warn_80', 'warn_90', 'exhausted'] as const;
export type WarningTier = (typeof WARNING_TIERS)[number];

const SUGGESTIONS = ['quota_exhausted', 'quota_warn', 'telegram_vantrel'] as const;

/** What the engine knows of the tips that stand below an answer. Null: it does not say. */
export interface StarterSignals {
  warningTier: WarningTier | null;
  resetsAt: string | null;
  starterIntro: boolean | null;
  telegramPaired: boolean | null;
  byoConnected: boolean | null;
  vantrelHintEligible: boolean | null;
  /** Null asks for no tip; without it the page decides itself. */
  suggestedCard?: (typeof SUGGESTIONS)[number] | null;
}

export const STARTER_CARDS_DEFAULTS: Readonly<StarterSignals> = Object.freeze({
  warningTier: null,
  resetsAt: null,
  starterIntro: null,
  telegramPaired: null,
  byoConnected: null,
  vantrelHintEligible: null,
});

const SECONDS_END = 1e12;

export function isoTime(value: unknown): string | null {
  const isMoment = isNumber(value) && value > 0;
  if (!isMoment && !isNonBlankText(value)) return null;
  const date = new Date(
    isMoment && value < SECONDS_END ? value * 1000 : (value as string | number),
  );
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}

const firstFlag = (...values: unknown[]): boolean | null =>
  values.find((value) => typeof value === 'boolean') ?? null;

function readSuggestion(holders: RawRecord[]): Pick<StarterSignals, 'suggestedCard'> {
  const holder = holders.find((one) => 'suggested_card' in one);
  if (!holder) return {};
  if (holder.suggested_card === null) return { suggestedCard: null };
  const known = oneOf(holder.suggested_card, SUGGESTIONS);
  return known ? { suggestedCard: known } : {};
}

export function parseStarterSignals(value: unknown): StarterSignals {
  const body = asRecord(value);
  const top = { ...body, ...asRecord(body.tolva_starter) };
  const quota = asRecord(top.quota);
  const fields: RawRecord = { ...quota, ...top };
  const intro = asRecord(fields.starter_intro);
  return {
    warningTier: oneOf(fields.warning_tier, WARNING_TIERS) ?? null,
    resetsAt: isoTime(fields.resets_at),
    starterIntro: firstFlag(
      fields.starter_intro,
      intro.show,
      intro.eligible,
      intro.vantrel_hint_eligible,
    ),
    telegramPaired: firstFlag(fields.telegram_paired, intro.telegram_paired),
    byoConnected: firstFlag(intro.byo_connected, fields.byo_connected),
    vantrelHintEligible: firstFlag(intro.vantrel_hint_eligible),
    ...readSuggestion([intro, fields]),
  };
}

/** What holds now, or null when the engine does not say. */
export async function fetchStarterCardsStatus(): Promise<StarterSignals | null> {
  const { ok, body } = await fetchEngineJson('/api/starter/v1/status');
  return ok && isRecord(body) ? parseStarterSignals(body) : null;
}

/** Later news over earlier; what they leave open stays. */
export function mergeStarterCardsState(
  base: StarterSignals,
  overlay: StarterSignals | null,
): StarterSignals {
  const told = Object.entries(overlay ?? {}).filter(
    ([name, value]) => value !== null || name === 'suggestedCard',
  );
  return hasFields(overlay) ? { ...base, ...Object.fromEntries(told) } : base;
}
