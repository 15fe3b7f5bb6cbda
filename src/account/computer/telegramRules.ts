/**
 * Holds the vocabulary of the Telegram link, with its states, error kinds, history scopes and
 * Russian texts, and the rules for pairing codes. The Record types make the compiler demand a text
 * for each state, error and scope. One function accepts or rejects a complete code, a second one
 * shapes partial input, and the bot link builds on the strict one.
 */
export const TELEGRAM_BOT_HANDLE = 'tolvaagent';

export type TelegramLinkState = 'online' | 'sleeping' | 'disconnected' | 'pending';
export type TelegramBridgeError = 'signin' | 'not_ready' | 'bad_code' | 'rate' | 'failed';

export const TELEGRAM_HISTORY_SCOPES = ['full_history', 'profile_only', 'fresh_only'] as const;
export type HistoryScope = (typeof TELEGRAM_HISTORY_SCOPES)[number];

export const isHistoryScope = (value: unknown): value is HistoryScope =>
  TELEGRAM_HISTORY_SCOPES.some((scope) => scope === value);

export const TELEGRAM_SCOPE_TEXT: Record<HistoryScope, { title: string; description: string }> = {
  full_history: {
    title: 'Как в чате',
    description: 'Общая история и контекст с @tolvaagent. Проще всего.',
  },
  profile_only: {
    title: 'Только профиль',
    description: 'Ваш часовой пояс и профиль, без истории чата.',
  },
  fresh_only: {
    title: 'С чистого листа',
    description: 'Отдельный чистый помощник без прошлого контекста.',
  },
};

export const TELEGRAM_BRIDGE_ERROR_TEXT: Record<TelegramBridgeError, string> = {
  signin: 'Войдите в Tolva, чтобы подключить Telegram.',
  not_ready: 'Связь с Telegram ещё включается на сервере. Попробуйте чуть позже.',
  bad_code: 'Код не подошёл или истёк. Получите новый в @tolvaagent.',
  rate: 'Слишком много попыток. Подождите минуту.',
  failed: 'Не получилось. Попробуйте ещё раз.',
};

export const TELEGRAM_STATUS_LINE: Record<TelegramLinkState, string> = {
  online: '{name} · на связи',
  sleeping: '{name} · спит',
  disconnected: '{name} · не подключён',
  pending: '{name} · ждёт «Да» в Telegram',
};

export const TELEGRAM_DEVICE_STATUS_TEXT: Record<TelegramLinkState, string> = {
  online: 'на связи',
  sleeping: 'спит',
  disconnected: 'не подключён',
  pending: 'ждёт «Да»',
};

/** Returns the code in the form `TLV-XXXX-XX`, or null if the text contains none. */
export function normalizeTelegramPairCode(text: string): string | null {
  // Other characters, such as a dot or underscore, reject the text instead of being stripped, so
  // "AB12.CD" does not pass as AB12CD.
  if (/[^A-Za-z0-9\s-]/.test(text)) return null;
  const characters = text.toUpperCase().replace(/[^A-Z0-9]/g, '');
  // TLV counts as the prefix only before a space or hyphen, or when nine characters are there in
  // total. "TLVAB12CD" therefore loses it, while "tlv123" keeps it and becomes TLV-TLV1-23.
  const hasPrefix =
    /^\s*TLV[\s-]/i.test(text) || (characters.startsWith('TLV') && characters.length === 9);
  const code = hasPrefix ? characters.slice(3) : characters;
  return code.length === 6 ? `TLV-${code.slice(0, 4)}-${code.slice(4)}` : null;
}

/** Formats the code while the user types it. */
export function formatTelegramPairCodeInput(text: string): string {
  // Nine characters are room for the prefix and the six of the code.
  const characters = text
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 9);
  const hasPrefix = characters.startsWith('TLV');
  // Without the prefix only six characters belong to the code, so "AB12CDEF" shows as TLV-AB12-CD.
  const code = hasPrefix ? characters.slice(3) : characters.slice(0, 6);
  if (!code) return hasPrefix ? 'TLV-' : '';
  return `TLV-${code.slice(0, 4)}${code.length > 4 ? `-${code.slice(4)}` : ''}`;
}

export function telegramBotDeepLink(text = ''): string {
  const code = normalizeTelegramPairCode(text);
  const link = `https://t.me/${TELEGRAM_BOT_HANDLE}`;
  // Without its hyphens the code has the nine-character form that normalizeTelegramPairCode also
  // accepts.
  return code ? `${link}?start=pair_${code.replaceAll('-', '')}` : link;
}
