/*
 * Checks how a raw engine response becomes signals for the tips, and how newer signals merge into
 * older ones.
 */
import { expect, it } from 'vitest';
import { mergeStarterCardsState, parseStarterSignals, STARTER_CARDS_DEFAULTS } from './signals';

it('reads the signals from every place in the response', () => {
  const at = '2026-12-31T00:00:00.000Z';
  const seconds = Date.parse(at) / 1000;
  // ISO text, seconds and milliseconds must give the same time. The seconds are about 1.8e9, below
  // the 1e12 from which a number counts as milliseconds.
  for (const resets_at of [at, seconds, seconds * 1000]) {
    expect(parseStarterSignals({ resets_at }).resetsAt).toBe(at);
  }
  const signals = parseStarterSignals({
    quota: { warning_tier: 'warn_80', telegram_paired: true, suggested_card: 'quota_warn' },
    tolva_starter: { starter_intro: { eligible: false, suggested_card: null } },
  });
  expect(signals).toMatchObject({
    warningTier: 'warn_80',
    telegramPaired: true,
    starterIntro: false,
    suggestedCard: null,
  });
  // An unknown card must leave the property out, because null would mean that no tip is shown.
  expect('suggestedCard' in parseStarterSignals({ suggested_card: 'else' })).toBe(false);
  const news = { ...STARTER_CARDS_DEFAULTS, byoConnected: true };
  expect(mergeStarterCardsState(signals, news)).toEqual({ ...signals, byoConnected: true });
});
