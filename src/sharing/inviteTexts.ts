import { isNumber } from '../engine/records/coerce';
import type { Invitation } from '../engine/records/invitation';
import { translate } from '../i18n/translate';
import { localizeCatalogText, localizeExamples } from './catalogTexts';

/** Translates the lines of an invitation, which engines write in one language only. */

const summaryPhrases: [words: RegExp, key: string][] = [
  [/^(с ботом|with the bot)$/i, 'iux.with_bot'],
  [/^(чистый чат|clean chat|fresh chat)$/i, 'iux.clean_chat'],
  [/^(ваша история telegram|your telegram history)$/i, 'iux.tg_history'],
  [
    /^(поиск отелей,? ресторанов|поиск отелей и ресторанов|hotel(s)? (and|&|,) restaurant(s)? search)$/i,
    'iux.hotels_dining',
  ],
  [/^(без лимита|no limit|unlimited)$/i, 'iux.no_limit'],
  [/^(чат|chat)$/i, 'iux.chat'],
  [/^(чат с ботом|chat with the bot)$/i, 'iux.chat_with_bot'],
  [/^(нет доступа к (вашим )?файлам|no access to (your )?files)$/i, 'iux.no_files_access'],
  [/^(общие рабочие файлы|shared work files)$/i, 'iux.shared_work_files'],
  [
    /^(отели, рестораны, перелёты и консьерж-сервис|hotels, restaurants, flights and concierge)$/i,
    'Отели, рестораны, перелёты и консьерж-сервис',
  ],
];

const dollarLimits = [
  /^(?:лимит|limit|cap)\s*\$\s*(\d+(?:[.,]\d+)?)$/i,
  /^\$\s*(\d+(?:[.,]\d+)?)\s*(?:лимит|limit|cap)$/i,
];
const tokenLimit = /^(?:лимит|limit|cap)\s*(\d+)\s*(?:токенов|tokens?)$/i;
const noLimit = /^(без лимита|no limit|unlimited)$/i;

/**
 * Translates the part of a line that describes a limit. Returns null if it describes something
 * else. `cap` takes precedence over the amount in the text.
 */
export function localizeLimitLabel(part: string, cap?: number | null): string | null {
  const dollars = dollarLimits.map((words) => words.exec(part)?.[1]).find(Boolean);
  const amountInText = dollars ?? tokenLimit.exec(part)?.[1];
  if (amountInText === undefined && !(noLimit.test(part) && isNumber(cap))) return null;
  const amount = isNumber(cap) ? cap : (amountInText ?? '');
  if (Number(String(amount).replace(',', '.')) === 0) return translate('iux.free_start');
  const isInTokens = amountInText !== undefined && dollars === undefined;
  return translate(isInTokens ? 'iux.limit_tokens' : 'iux.limit_usd', { value0: amount });
}

export function localizeInviteLine(text: string, cap?: number | null): string {
  const part = text.trim();
  const limit = localizeLimitLabel(part, cap);
  if (limit !== null) return limit;
  const [, key] = summaryPhrases.find(([words]) => words.test(part)) ?? [];
  return key ? translate(key) : localizeCatalogText(part);
}

const computerLine =
  /^(?:этот mac|this mac|этот компьютер|this computer|ваш компьютер|your computer)\s*·\s*(.+)$/i;

const computerAccess: [words: RegExp, key: string][] = [
  [
    /^(доступ )?(выключен|выкл\.?|отключ[её]н)$|^(access )?(off|disabled)$|^(нет доступа|no access)( к (вашему )?компьютеру| to (your )?computer)?$/i,
    'iux.cloud_mode',
  ],
  [/не подключ|not connected/i, 'iux.computer_not_connected'],
  [/1\s*(клик|click)|можно подключить|can connect|can be connected/i, 'iux.computer_can_connect'],
  [/только браузер|browser only|only (the )?browser/i, 'iux.browser_only'],
  [/^(браузер,? (и )?файлы|browser,? (and )?files)$/i, 'iux.computer_on'],
];

export function localizeRightsLine(text: string, cap?: number | null): string {
  const line = text.trim();
  const access = computerLine.exec(line)?.[1]?.trim();
  if (access === undefined) {
    return line
      .split(/\s+·\s+/)
      .map((part) => localizeInviteLine(part, cap))
      .join(' · ');
  }
  const [, key] = computerAccess.find(([words]) => words.test(access)) ?? [];
  return key
    ? translate(key)
    : `${translate('iux.your_computer')} · ${localizeCatalogText(access)}`;
}

/**
 * Returns the label for the access to a computer. `isAllowed` comes from the response to the
 * redeemed code, because the invitation does not contain it.
 */
export function computerAccessLabel(isAllowed: boolean, line = ''): string {
  const off = translate('iux.cloud_mode');
  if (!isAllowed) return off;
  const label = computerLine.test(line.trim()) ? localizeRightsLine(line) : off;
  return label === off ? translate('iux.computer_can_connect') : label;
}

const genericInviterNames = [
  'приглашение',
  'invitation',
  'invite',
  'приглашает',
  'invited',
  'tolva invite',
];

/**
 * Returns the name of the person who sent the invitation. Returns null if the engine has sent a
 * generic word such as "invitation" instead.
 */
export function inviterName(invitedBy: string): string | null {
  const name = invitedBy.trim();
  const words = name.toLowerCase().replace(/\s+/g, ' ');
  return !name || genericInviterNames.includes(words) ? null : name;
}

const isUpperCase = (word: string) =>
  word.length > 1 && word === word.toUpperCase() && word !== word.toLowerCase();

/** Removes repeated words. For example, "TAX Tax assistant" becomes "Tax assistant". */
export function dedupeRepeatedWords(text: string): string {
  const words: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const before = words.at(-1);
    if (before?.toLowerCase() !== word.toLowerCase()) words.push(word);
    else if (isUpperCase(before) && !isUpperCase(word)) words[words.length - 1] = word;
  }
  return words.join(' ');
}

export function localizeCta(label: string): string | undefined {
  const text = label.trim();
  if (/^(добавить бота|add bot|add the bot)$/i.test(text)) return translate('Добавить бота');
  if (/^(продолжить в вебе|continue on the web|continue in the web)$/i.test(text)) {
    return translate('Продолжить в вебе');
  }
  return localizeCatalogText(text) || undefined;
}

/** The translated texts of an invitation. */
export interface InviteTexts {
  botName: string;
  inviter: string | null;
  /** First what the guest can do with the bot, then the access to a computer. */
  lines: string[];
  cta: string | undefined;
}

export function localizeInvite(invitation: Invitation): InviteTexts {
  const { botName, invitedBy, lines, callToAction } = invitation;
  return {
    botName: dedupeRepeatedWords(botName) || botName,
    inviter: inviterName(invitedBy),
    lines: localizeExamples(lines).map((line) => localizeRightsLine(line)),
    cta: localizeCta(callToAction),
  };
}
