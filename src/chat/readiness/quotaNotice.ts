import type { Message } from '../../engine/records/types';
import { isAuthErrorLine, isQuotaErrorLine } from '../../i18n/botText';
import type { QuotaNotice } from './types';

const noticeStart = /^\s*(?:\[digest\]|error:|notice:)/i;

const isQuotaFailure = (text: string | null | undefined): text is string =>
  isQuotaErrorLine(text) && !isAuthErrorLine(text);

function quotaTextOf({ kind, activity, text }: Message): string | null {
  const offered = kind === 'activity' ? activity?.name : noticeStart.test(text) && text;
  return offered && isQuotaFailure(offered) ? offered : null;
}

/** The news that the model's quota has run out, unless the user has written since. */
export function findQuotaNotice(messages: Message[], sendError: string | null): QuotaNotice | null {
  if (isQuotaFailure(sendError)) return { key: `send:${sendError}`, text: sendError };
  const start = messages.findLastIndex(({ role }) => role === 'user') + 1;
  for (const message of messages.slice(start).reverse()) {
    const text = quotaTextOf(message);
    if (text) return { key: `msg:${message.id}`, text };
  }
  return null;
}

/** Shows each notice only with the model that it was about, and until the user hides it. */
export function createQuotaMemory() {
  const modelOf = new Map<string, string>();
  const dismissed = new Set<string>();
  let lastKey: string | undefined;
  return {
    dismiss: (key: string) => dismissed.add(key),
    filter(notice: QuotaNotice | null, model: string): QuotaNotice | null {
      // When a later message fails in the same words, that is news again.
      if (lastKey?.startsWith('send:') && lastKey !== notice?.key) {
        modelOf.delete(lastKey);
        dismissed.delete(lastKey);
      }
      lastKey = notice?.key;
      if (!notice) return null;
      const { key } = notice;
      if (!modelOf.has(key)) modelOf.set(key, model);
      return modelOf.get(key) === model && !dismissed.has(key) ? notice : null;
    },
  };
}
