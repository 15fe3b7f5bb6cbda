/**
 * Sorts lines into sign-in errors and quota errors by their wording. The line checks accept a
 * match anywhere in the text, while the notice checks also require a known prefix and a limited
 * length. The sign-in check consults the quota check, and the quota notice consults the sign-in
 * check in turn, so no line is a notice of both kinds.
 */
const authErrorPattern =
  /unauthori[sz]ed|authentication required|not (?:logged|signed) in|isn['’]t signed in|(?:signed|logged) out|sign[ -]?in (?:again|required|expired)|login required|invalid (?:credentials|token|api key)|token (?:expired|revoked)/i;

/**
 * The parts are strings, so their backslashes are doubled. The word boundaries keep 429 from
 * matching inside a longer number.
 */
const quotaErrorPattern = new RegExp(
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

const errorWordPattern =
  /\b(?:error|notice|failed|unauthori[sz]ed|authentication required|not (?:logged|signed) in|isn['’]t signed in|signed out)\b/i;
const signInPattern =
  /log(?:ged)?[ -]?in|sign(?:ed)?[ -]?in|signed out|authentication|unauthori[sz]ed/i;

/**
 * The dot does not cross a line break, so both parts must stand on one line. The bound limits how
 * far each search runs in long input.
 */
const failedTurnPattern = /\[digest\].{0,1000}turn failed/i;
const noticePrefixPattern = /^(?:\[digest\]|error:|notice:)/i;

/**
 * True for an exhausted quota of a model provider. The Starter allowance and the limits of a
 * sponsor are handled elsewhere.
 */
export function isQuotaErrorLine(value: unknown): value is string {
  // At the start of the text any word with starter_ is excluded; further on, only the four listed
  // ones are.
  return (
    typeof value === 'string' &&
    quotaErrorPattern.test(value) &&
    !/^\s*starter_|\bstarter_(?:anon|account|daily|cost)/i.test(value) &&
    !value.includes('ERR_SPONSOR_QUOTA_PROTECTED')
  );
}

export function isAuthErrorLine(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  const hasAuthError = authErrorPattern.test(value);
  // A rate limit alone ends here. With 429 and an expired token, the explicit sign-in error lets
  // the line go on.
  if (!hasAuthError && isQuotaErrorLine(value)) return false;
  if (failedTurnPattern.test(value)) {
    // A failed turn with exit 1 is taken for a sign-in error, but one that mentions capacity is
    // not.
    return hasAuthError || !/\b(?:quota|limit|exhausted|capacity|rate)\b/i.test(value);
  }
  // Outside a failed turn both patterns must match, so a mere request to sign in is not an error.
  return errorWordPattern.test(value) && signInPattern.test(value);
}

function isNotice(value: unknown, maxLength: number): value is string {
  if (typeof value !== 'string') return false;
  const text = value.trim();
  // Trimming comes first because the prefix must stand at the very start.
  return text.length <= maxLength && noticePrefixPattern.test(text);
}

export const isQuotaNotice = (value: unknown): value is string =>
  isNotice(value, 400) && isQuotaErrorLine(value) && !isAuthErrorLine(value);

export const isAuthNotice = (value: unknown): value is string =>
  isNotice(value, 300) && isAuthErrorLine(value);
