/*
 * Turns a failed demo start into a message that says when to try again. demoLimitInfo takes the
 * general explanation from sharingErrorInfo and replaces it only for request limits, choosing
 * between a short wait and a used-up daily quota. Both texts get their times from timeUntil. The
 * current time is a parameter throughout, so one call works with a single moment.
 */
import { EngineError } from '../../engine/errors';
import { formatTime, formatTimeOfDay } from '../../i18n/formatTime';
import { translate } from '../../i18n/translate';
import { type SharingErrorInfo, sharingErrorInfo } from '../sharingErrors';

function formatTimeLeft(seconds: number): string {
  if (seconds < 60) return translate('{value0} сек', { value0: seconds });
  if (seconds < 3600) return translate('{value0} мин', { value0: Math.ceil(seconds / 60) });
  return translate('{value0} ч {value1} мин', {
    value0: Math.floor(seconds / 3600),
    value1: Math.min(59, Math.ceil((seconds % 3600) / 60)),
  });
}

/** Formats a point in time and the duration until then. */
export function timeUntil(at: number, now = Date.now()): { when: string; left: string } {
  const isToday = new Date(at).toDateString() === new Date(now).toDateString();
  const date = isToday ? '' : `${formatTime(at, { day: '2-digit', month: '2-digit' })}, `;
  // Rounds up so that the wait is not understated, and shows at least 1 second even if the time
  // has already passed.
  const left = formatTimeLeft(Math.max(1, Math.ceil((at - now) / 1000)));
  return { when: date + formatTimeOfDay(at), left };
}

const SOON_MS = 10 * 60 * 1000;
const IP_LIMIT = 'ERR_DEMO_IP_LIMIT';

export function nextUtcMidnight(now = Date.now()): number {
  const day = new Date(now);
  // Date.UTC carries an overflowing day into the next month: 31 May gives day 32, which is 1 June.
  return Date.UTC(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate() + 1);
}

/** Explains why a demo could not start, and when the next one is possible. */
export function demoLimitInfo(failure: unknown, now = Date.now()): SharingErrorInfo {
  const info = sharingErrorInfo(failure);
  const { code } = info;
  // A failure of another type leaves status undefined and retryAt null, so only its code can mark
  // it as a limit.
  const { status, retryAt = null } = failure instanceof EngineError ? failure : {};
  const isBotLimit = code === 'ERR_DEMO_DAILY_CAP';
  const isLimit = status === 429 || code === IP_LIMIT || code === 'ERR_RATE_LIMITED';
  if (isBotLimit || !isLimit) return info;
  const formatWithTime = (text: string, at: number) => {
    const { when, left } = timeUntil(at, now);
    return translate(text, { value0: when, value1: left });
  };
  // ERR_DEMO_IP_LIMIT skips this branch even if the retry is 5 minutes away, because that code
  // already means the used-up quota.
  if (retryAt !== null && retryAt - now < SOON_MS && code !== IP_LIMIT) {
    const text = formatWithTime(
      'Слишком много запросов подряд. Повторить можно {value0} (через {value1}).',
      retryAt,
    );
    return { code, text, action: 'sign_in' };
  }
  const usedUpText = translate('Бесплатные демо на сегодня закончились: 3 из 3 с этой сети.');
  const nextText = formatWithTime(
    'Новые откроются {value0} (через {value1}). Войдите по почте, чтобы сразу запросить доступ к боту.',
    retryAt ?? nextUtcMidnight(now),
  );
  // Reports the quota code whatever code came in, for example HTTP_429, so that the code agrees
  // with the text.
  return { code: IP_LIMIT, text: `${usedUpText} ${nextText}`, action: 'sign_in' };
}
