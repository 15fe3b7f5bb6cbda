import { isNumber } from '../engine/records/coerce';
import type { LimitRecord } from '../engine/records/limit';
import { translate } from '../i18n/translate';
import { limitUsedAmount } from './limits';

const toUnits = (amount: number, unit: number, digits: number) =>
  String(Number((amount / unit).toFixed(digits)));

export function formatTokens(tokens: number): string {
  const amount = Number.isFinite(tokens) ? Math.max(0, tokens) : 0;
  if (amount >= 1e6) return `${toUnits(amount, 1e6, 3)}M`;
  return amount >= 1000 ? `${toUnits(amount, 1000, 2)}K` : String(Math.round(amount));
}

export const limitUsdText = (dollars: number): string => `$${dollars.toFixed(2)}`;

const appendTokensWord = (amount: string) => `${amount} ${translate('seq85.tokens_word')}`;

export const formatTokenAmount = (tokens: number): string => appendTokensWord(formatTokens(tokens));

/** Returns the engine's label of a limit, with the word "tokens" in the user's language. */
export function tokenLimitLabel({ unit, label }: LimitRecord): string | undefined {
  const amount = unit === 'tokens' && label && /^(\d[\d.,]*\s*[MK]?)\s*tokens?$/i.exec(label)?.[1];
  return amount ? appendTokensWord(amount.replace(/\s/g, '')) : label;
}

/**
 * Formats how much of a limit is used, for example "3 / 5M tokens" or "$3.46 / $20.00". Returns
 * only the limit if the used amount is unknown.
 */
export function formatLimit(limit: LimitRecord | undefined): string | null {
  if (!limit) return null;
  const { unit, cap, label } = limit;
  const isTokens = unit === 'tokens';
  if (cap === null && !isTokens) return label ?? translate('iux.unlimited');
  if (!isNumber(cap)) return tokenLimitLabel(limit) ?? null;
  const used = limitUsedAmount(limit);
  if (isTokens) {
    if (used !== undefined) return appendTokensWord(`${formatTokens(used)} / ${formatTokens(cap)}`);
    return tokenLimitLabel(limit) ?? formatTokenAmount(cap);
  }
  if (used === undefined) return label ?? limitUsdText(cap);
  return `${limitUsdText(Math.max(0, used))} / ${limitUsdText(cap)}`;
}

export function limitRemaining(limit: LimitRecord): string | null {
  const used = limitUsedAmount(limit);
  if (!isNumber(limit.cap) || used === undefined) return null;
  const left = Math.max(0, limit.cap - used);
  return limit.unit === 'tokens' ? formatTokenAmount(left) : limitUsdText(left);
}

const periodKeys: Record<string, string> = {
  weekly: 'seq85.period_weekly',
  monthly: 'seq85.period_monthly',
  total: 'seq85.period_total',
};

export function limitPeriodText(period: string | undefined): string | null {
  const key = period && Object.hasOwn(periodKeys, period) && periodKeys[period];
  return key ? translate(key) : null;
}

/** Match parts of a line that only describe a limit, in both languages. */
const limitPatterns = [
  /^(no limit|unlimited|без лимита|безлимит.*)$/i,
  /^(limit|budget|cap|лимит|бюджет)(\s|:|$)/i,
  /^\$\s*\d[\d.,]*(\s*\/\s*\S+)?(\s+(limit|cap|budget))?$/i,
  /^\d[\d.,]*\s*(\$|usd|долл\S*)(\s+(limit|cap))?$/i,
  /^\d[\d.,]*\s*[mkмк]?\s*(tokens?|токен\S*)(\s+(limit|cap))?$/i,
];

/** Removes the parts of a line that the limit card already shows. */
export function stripLimitWords(line: string, fallback = ''): string {
  const parts = line.split(/\s+·\s+/).map((part) => part.trim());
  const others = parts.filter((part) => part && !limitPatterns.some((words) => words.test(part)));
  return others.join(' · ') || fallback;
}
