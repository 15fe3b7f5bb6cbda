import { getErrorWords } from '../../engine/records/errorWords';
import type { Message } from '../../engine/records/types';
import { isAuthErrorLine, isQuotaErrorLine } from '../../i18n/botText';
import type { QuotaNotice } from './types';

const noticeStart = /^\s*(?:\[digest\]|error:|notice:)/i;

const isQuotaFailure = (text: string | null | undefined): text is string =>
  isQuotaErrorLine(text) && !isAuthErrorLine(text);

function getQuotaText(message: Message): string | null {
  const words = getErrorWords(message);
  const isNotice = message.kind === 'activity' || noticeStart.test(words);
  return isNotice && isQuotaFailure(words) ? words : null;
}

/** Returns the latest quota error, unless the user has written a message since. */
export function findQuotaNotice(messages: Message[], sendError: string | null): QuotaNotice | null {
  if (isQuotaFailure(sendError)) return { key: `send:${sendError}`, text: sendError };
  const start = messages.findLastIndex(({ role }) => role === 'user') + 1;
  for (const message of messages.slice(start).reverse()) {
    const text = getQuotaText(message);
    if (text) return { key: `msg:${message.id}`, text };
  }
  return null;
}

/** Shows each notice only while its model is selected, and only until the user dismisses it. */
export function createQuotaNoticeFilter() {
  const modelByNotice = new Map<string, string>();
  const dismissed = new Set<string>();
  let lastKey: string | undefined;
  return {
    dismiss: (key: string) => dismissed.add(key),
    filter(notice: QuotaNotice | null, model: string): QuotaNotice | null {
      // The last send error has disappeared. If the same error occurs again, it is a new notice,
      // even if the user has dismissed the last one.
      if (lastKey?.startsWith('send:') && lastKey !== notice?.key) {
        modelByNotice.delete(lastKey);
        dismissed.delete(lastKey);
      }
      lastKey = notice?.key;
      if (!notice) return null;
      const { key } = notice;
      if (!modelByNotice.has(key)) modelByNotice.set(key, model);
      return modelByNotice.get(key) === model && !dismissed.has(key) ? notice : null;
    },
  };
}
