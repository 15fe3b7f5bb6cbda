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

/**
 * The engine's data for the tips below an answer. Null means that the engine does not report a
 * value.
 */
export interface StarterSignals {
  warningTier: WarningTier | null;
  resetsAt: string | null;
  starterIntro: boolean | null;
  telegramPaired: boolean | null;
  byoConnected: boolean | null;
  vantrelHintEligible: boolean | null;
  /**
   * The tip that the engine suggests. Null means that no tip is shown. If undefined, the page
   * chooses one itself.
   */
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

const MAX_SECONDS = 1e12;

export function toIsoTime(value: unknown): string | null {
  const isMoment = isNumber(value) && value > 0;
  if (!isMoment && !isNonBlankText(value)) return null;
  const date = new Date(
    isMoment && value < MAX_SECONDS ? value * 1000 : (value as string | number),
  );
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}

const firstFlag = (...values: unknown[]): boolean | null =>
  values.find((value) => typeof value === 'boolean') ?? null;

function readSuggestion(records: RawRecord[]): Pick<StarterSignals, 'suggestedCard'> {
  const record = records.find((one) => 'suggested_card' in one);
  if (!record) return {};
  if (record.suggested_card === null) return { suggestedCard: null };
  const known = oneOf(record.suggested_card, SUGGESTIONS);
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
    resetsAt: toIsoTime(fields.resets_at),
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

/** Resolves to the current data, or to null if the engine does not report any. */
export async function fetchStarterCardsStatus(): Promise<StarterSignals | null> {
  const { ok, body } = await fetchEngineJson('/api/starter/v1/status');
  return ok && isRecord(body) ? parseStarterSignals(body) : null;
}

/** Merges newer data into older data. Values that the newer data does not report stay. */
export function mergeStarterCardsState(
  base: StarterSignals,
  overlay: StarterSignals | null,
): StarterSignals {
  const reported = Object.entries(overlay ?? {}).filter(
    ([name, value]) => value !== null || name === 'suggestedCard',
  );
  return hasFields(overlay) ? { ...base, ...Object.fromEntries(reported) } : base;
}
