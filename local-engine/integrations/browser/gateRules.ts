import type { Cause } from './deeds';
import type { LearnedRequests } from './learnedRequests';
import { hasOrderAddress, isReading, isWriting, namesChange } from './requestEffect';
import type { SentRequest } from './sentRequest';
import type { OpenTexts } from './typedTexts';

/** What is known about a request, besides itself. */
export interface Facts extends Pick<Cause, 'deed' | 'press' | 'click'> {
  /** What it contains of the texts that the bot has typed and nobody has agreed to. */
  typed: OpenTexts;
  learned: Pick<LearnedRequests, 'has' | 'hasExact'>;
}

/**
 * Decides whether a page may send a request without a question to the user, unless `RequestGate`
 * finds an earlier answer. The first rule that fits decides. "learn" is for what a page sends by itself, or while a bot only looks around.
 */
export function judgeRequest(
  sent: SentRequest,
  { deed, press, click, typed, learned }: Facts,
): 'pass' | 'learn' | 'ask' {
  if (typed.isLong) return 'ask';
  // Where a price or a stock is looked up, a button such as "Save" may store what was typed.
  const storesText = typed.isEntry && deed?.kind === 'press';
  if (isReading(sent) && !storesText) return 'pass';
  if (typed.isEntry) return 'ask';

  // Nobody has acted since the document was loaded, but a bot may have led here.
  if (!deed) {
    const mayOrder = click && (hasOrderAddress(sent) || sent.isForm);
    return mayOrder || (press && isWriting(sent)) ? 'ask' : 'learn';
  }

  // A person acted last. What a bot has pressed just before may still follow.
  if (deed.threadId === '') {
    const isOwn = deed.kind === 'entry' || deed.control === press?.control;
    return press && !isOwn && isWriting(sent) ? 'ask' : 'pass';
  }

  // A bot acted last.
  if (deed.isAgreed) return 'pass';
  if (isWriting(sent)) return learned.hasExact(sent) ? 'pass' : 'ask';
  if (learned.has(sent)) return 'pass';
  return press || deed.kind !== 'look' || namesChange(sent) ? 'ask' : 'learn';
}
