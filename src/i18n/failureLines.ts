const authFailure =
  /unauthori[sz]ed|authentication required|not (?:logged|signed) in|isn['’]t signed in|(?:signed|logged) out|sign[ -]?in (?:again|required|expired)|login required|invalid (?:credentials|token|api key)|token (?:expired|revoked)/i;

const quotaFailure = new RegExp(
  [
    '\\b(?:quota|exhausted|429)\\b',
    'resource[_ ]exhausted',
    '\\brate[ -]?limit(?:ed)?\\b',
    'too many requests',
    'usage limit',
    '(?:hit|reached|exceeded) (?:your|the) (?:[\\w-]+ )?limit',
    'limit (?:reached|exceeded)',
    'out of (?:capacity|credits)',
    'capacity on this model',
    'will reset',
    'resets? (?:at|after|in)\\b',
    'reset time',
    'try again (?:in|after)',
  ].join('|'),
  'i',
);

const failureWord =
  /\b(?:error|notice|failed|unauthori[sz]ed|authentication required|not (?:logged|signed) in|isn['’]t signed in|signed out)\b/i;
const signInWord =
  /log(?:ged)?[ -]?in|sign(?:ed)?[ -]?in|signed out|authentication|unauthori[sz]ed/i;

const failedTurn = /\[digest\].*turn failed/i;
const noticeStart = /^(?:\[digest\]|error:|notice:)/i;

/** A used-up quota of a model provider; the Starter allowance and a sponsor's stop are others. */
export function isQuotaErrorLine(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    quotaFailure.test(value) &&
    !/^\s*starter_|\bstarter_(?:anon|account|daily|cost)/i.test(value) &&
    !value.includes('ERR_SPONSOR_QUOTA_PROTECTED')
  );
}

export function isAuthErrorLine(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  const namesAuthFailure = authFailure.test(value);
  if (!namesAuthFailure && isQuotaErrorLine(value)) return false;
  if (failedTurn.test(value)) {
    return namesAuthFailure || !/\b(?:quota|limit|exhausted|capacity|rate)\b/i.test(value);
  }
  return failureWord.test(value) && signInWord.test(value);
}

function isNotice(value: unknown, longest: number): value is string {
  if (typeof value !== 'string') return false;
  const text = value.trim();
  return text.length <= longest && noticeStart.test(text);
}

export const isQuotaNotice = (value: unknown): value is string =>
  isNotice(value, 400) && isQuotaErrorLine(value) && !isAuthErrorLine(value);

export const isAuthNotice = (value: unknown): value is string =>
  isNotice(value, 300) && isAuthErrorLine(value);

const unit =
  '(?:days|day|d|hours|hour|hrs|hr|h|minutes|minute|mins|min|m|seconds|second|secs|sec|s)';
const duration = new RegExp(
  `(?:resets?|available again|try again)\\s+(?:after|in)\\s+((?:\\d+\\s*${unit}(?![a-z])\\s*,?\\s*(?:and\\s+)?)+)`,
  'i',
);
const moment =
  /(?:resets?|available again)\s+(?:at|on)\s+((?:[\d:\-+. ]|T(?=\d)){4,25}(?:[ap]m\b)?(?:\s*(?:UTC|GMT|Z)\b)?)/i;
const retryHeader = /retry[-_ ]?after["':= ]+(\d+)/i;

function formatSeconds(seconds: number): string {
  if (seconds < 60) return `${seconds} s`;
  const minutes = Math.round(seconds / 60);
  return seconds < 3600 && minutes < 60
    ? `${minutes} m`
    : `${Math.floor(minutes / 60)} h ${minutes % 60} m`;
}

/** When the quota of a failure line is free again, in the words of the line. */
export function extractResetTime(value: unknown): string | null {
  if (!isQuotaErrorLine(value)) return null;
  const span = duration.exec(value)?.[1];
  if (span) {
    return span
      .replace(/[\s,]*(?:\band\s+)?$/i, '')
      .replace(/(?<=\d)(?=[a-z])|(?<=[a-z])(?=\d)/gi, ' ')
      .replace(/\s+/g, ' ');
  }
  const time = moment.exec(value)?.[1]?.trim();
  if (time) return time;
  const seconds = Number(retryHeader.exec(value)?.[1] ?? 0);
  return seconds > 0 ? formatSeconds(seconds) : null;
}

const shortUnits = {
  en: { d: 'd', h: 'h', m: 'm', s: 's' },
  ru: { d: 'дн', h: 'ч', m: 'мин', s: 'с' },
};

export function localizeTimeUnits(text: string, language: string): string {
  const units = shortUnits[language === 'ru' ? 'ru' : 'en'];
  return text.replace(
    new RegExp(`(\\d+)\\s*(${unit})\\b`, 'gi'),
    (_, count: string, word: string) =>
      `${count} ${units[word.charAt(0).toLowerCase() as keyof typeof units]}`,
  );
}
