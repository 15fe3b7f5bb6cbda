/*
 * Pins down how pairing codes are normalized, formatted while typed and put into the bot link, and
 * how the remaining time is rounded.
 */
import { expect, it } from 'vitest';
import { formatMinutesSeconds } from '../../i18n/formatMinutesSeconds';
import {
  formatTelegramPairCodeInput,
  normalizeTelegramPairCode,
  telegramBotDeepLink,
} from './telegramRules';

// "tlv123" has six characters and no separator, so its TLV belongs to the code itself.
it.each([
  ['ab12cd', 'TLV-AB12-CD'],
  ['TLV AB12CD', 'TLV-AB12-CD'],
  ['tlv-ab12-cd', 'TLV-AB12-CD'],
  ['TLVAB12CD', 'TLV-AB12-CD'],
  ['tlv123', 'TLV-TLV1-23'],
  ['ab12c', null],
  ['AB12.CD', null],
  ['AB12_CD', null],
])('normalizes the pairing code "%s" to %s', (text, code) => {
  expect(normalizeTelegramPairCode(text)).toBe(code);
});

it.each([
  ['1', 'TLV-1'],
  ['tlv', 'TLV-'],
  ['AB12CDEF', 'TLV-AB12-CD'],
  ['TLV-AB12', 'TLV-AB12'],
  ['', ''],
])('formats the typed code "%s" as "%s"', (text, shown) => {
  expect(formatTelegramPairCodeInput(text)).toBe(shown);
});

it('formats the remaining time, and links to the Telegram bot with the code', () => {
  // 61,001 ms are rounded up to 62 seconds, and a negative time shows as zero.
  expect([61_001, -5].map(formatMinutesSeconds)).toEqual(['1:02', '0:00']);
  expect(telegramBotDeepLink('AB12CD')).toBe('https://t.me/tolvaagent?start=pair_TLVAB12CD');
  expect(telegramBotDeepLink()).toBe('https://t.me/tolvaagent');
});
