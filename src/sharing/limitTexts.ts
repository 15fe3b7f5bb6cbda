import { isNumber } from '../engine/records/coerce';
import type { LimitRecord } from '../engine/records/limit';
import { translate } from '../i18n/translate';
import { limitUsedAmount } from './limits';

const inUnits = (amount: number, unit: number, digits: number) =>
  String(Number((amount / unit).toFixed(digits)));

export function formatTokens(tokens: number): string {
  const amount = Number.isFinite(tokens) ? Math.max(0, tokens) : 0;
  if (amount >= 1e6) return `${inUnits(amount, 1e6, 3)}M`;
  return amount >= 1000 ? `${inUnits(amount, 1000, 2)}K` : String(Math.round(amount));
}

export const limitUsdText = (dollars: number): string => `$${dollars.toFixed(2)}`;

const withWord = (amount: string) => `${amount} ${translate('seq85.tokens_word')}`;

export const tokensText = (tokens: number): string => withWord(formatTokens(tokens));

/** The engine's own words for a limit, with its word for tokens in the reader's language. */
export function tokenLimitLabel({ unit, label }: LimitRecord): string | undefined {
  const amount = unit === 'tokens' && label && /^(\d[\d.,]*\s*[MK]?)\s*tokens?$/i.exec(label)?.[1];
  return amount ? withWord(amount.replace(/\s/g, '')) : label;
}

/** "3 / 5M tokens" or "$3.46 / $20.00"; without what is used, the limit alone. */
export function formatLimit(limit: LimitRecord | undefined): string | null {
  if (!limit) return null;
  const { unit, cap, label } = limit;
  const isTokens = unit === 'tokens';
  if (cap === null && !isTokens) return label ?? translate('iux.unlimited');
  if (!isNumber(cap)) return tokenLimitLabel(limit) ?? null;
  const used = limitUsedAmount(limit);
  if (isTokens) {
    if (used !== undefined) return withWord(`${formatTokens(used)} / ${formatTokens(cap)}`);
    return tokenLimitLabel(limit) ?? tokensText(cap);
  }
  if (used === undefined) return label ?? limitUsdText(cap);
  return `${limitUsdText(Math.max(0, used))} / ${limitUsdText(cap)}`;
}

export function limitRemaining(limit: LimitRecord): string | null {
  const used = limitUsedAmount(limit);
  if (!isNumber(limit.cap) || used === undefined) return null;
  const left = Math.max(0, limit.cap - used);
  return limit.unit === 'tokens' ? tokensText(left) : limitUsdText(left);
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

/** Parts of a line that say nothing but a limit, in either language. */
const limitWords = [
  /^(no limit|unlimited|без лимита|безлимит.*)$/i,
  /^(limit|budget|cap|лимит|бюджет)(\s|:|$)/i,
  /^\$\s*\d[\d.,]*(\s*\/\s*\S+)?(\s+(limit|cap|budget))?$/i,
  /^\d[\d.,]*\s*(\$|usd|долл\S*)(\s+(limit|cap))?$/i,
  /^\d[\d.,]*\s*[mkмк]?\s*(tokens?|токен\S*)(\s+(limit|cap))?$/i,
];

/** A line without what the limit's own card says already. */
export function stripLimitWords(line: string, fallback = ''): string {
  const parts = line.split(/\s+·\s+/).map((part) => part.trim());
  const others = parts.filter((part) => part && !limitWords.some((words) => words.test(part)));
  return others.join(' · ') || fallback;
}
