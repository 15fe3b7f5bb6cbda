/**
 * Classifies a message as a used-up quota or a sign-in failure by matching it against regular
 * expressions. The two error tests are linked: the auth test consults the quota test and gives way
 * to it, unless the text explicitly names an auth failure. The notice variants add limits on
 * length and on how the trimmed text starts, and a text that passes both error tests is never a
 * quota notice.
 */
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

/**
 * The dot stops at a line break, so the tag and "turn failed" must be on the same line.
 */
const failedTurn = /\[digest\].{0,1000}turn failed/i;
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
  // Without this check, "Error: quota reached, log in to upgrade" would pass the two word tests
  // below and count as an auth failure.
  if (!namesAuthFailure && isQuotaErrorLine(value)) return false;
  if (failedTurn.test(value)) {
    // A failed turn that names no cause counts as an auth failure, unless a word such as "rate" or
    // "capacity" points to a limit.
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
