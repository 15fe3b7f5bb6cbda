import type { Page, Request, Route } from 'playwright-core';
import type { PageAction } from './botActions';
import { getAddressPattern, getContentPattern, type IdentifiedRequest } from './identifiedRequest';
import { getSite, type SentRequest } from './requestEffect';
import { isLive } from './sendOnce';

export interface StoppedRequest {
  threadId: string;
  /** What the user is asked about. Repetitions may contain other ids and times. */
  request: IdentifiedRequest;
  original: Request;
  /** The request and its repetitions, which wait for the user's answer. */
  routes: Route[];
  /**
   * - `held`, `asked`: waits until the user is asked, or answers.
   * - `refused`: is blocked.
   * - `approved`: may be sent once. The page had given it up before the user agreed.
   * - `sent`: was sent, but the page may still repeat an earlier attempt. The user is asked again.
   */
  state: 'held' | 'asked' | 'refused' | 'approved' | 'sent';
  /** When it was held, refused, approved or sent. */
  changedAt: number;
  /** Whether an attempt has failed, so that the page may repeat it at any time. */
  hasFailed: boolean;
  /** Whether later requests to the address may pass, while this one goes on waiting. */
  isOver: boolean;
  /** Whether a person has typed something in the page since, which it may save at the same address. */
  isTypedOver: boolean;
  page: Page;
  /** Changes when the page is loaded again or shows another address. */
  document: object;
  site: string;
  address: string;
  content: string;
}

/** A page repeats a request only after it has waited for the response for some time. */
const MIN_REPETITION_MS = 1000;
/**
 * How long an approval stays valid if the page has to send the request again, and how long the user
 * is asked again about repetitions of a request that was sent.
 */
const APPROVAL_LIFETIME_MS = 5 * 60_000;
const isOld = (time: number): boolean => performance.now() - time > APPROVAL_LIFETIME_MS;

export const isWaiting = ({ state }: StoppedRequest): boolean =>
  state === 'held' || state === 'asked';

export const isOutdated = ({ state, changedAt }: StoppedRequest): boolean =>
  (state === 'approved' || state === 'sent') && isOld(changedAt);

export function setState(stopped: StoppedRequest, state: StoppedRequest['state']): void {
  stopped.state = state;
  stopped.changedAt = performance.now();
}

/** The requests that wait for the user's answer or were refused. */
export class StoppedRequests {
  all: StoppedRequest[] = [];
  private readonly documents = new WeakMap<Page, object>();
  /** Maps the keys of approved requests that are not in the list to the time of the approval. */
  private readonly approvedKeys = new Map<string, number>();

  /** Call it when a tab shows another page, or the same one anew. */
  onNewDocument(page: Page): void {
    this.documents.set(page, {});
  }

  add(threadId: string, page: Page, route: Route, request: IdentifiedRequest): void {
    const [address, content] = [getAddressPattern(request), getContentPattern(request)];
    const document = this.documentOf(page);
    const earlier = this.all.filter(
      (one) =>
        !isWaiting(one) &&
        one.address === address &&
        (one.content === content || one.document === document),
    );
    this.remove(earlier);
    this.all.push({
      ...{ threadId, request, original: route.request(), routes: [route] },
      ...{ state: 'held', changedAt: performance.now() },
      ...{ hasFailed: earlier.length > 0, isOver: false, isTypedOver: false },
      ...{ page, document, site: getSite(page.url()), address, content },
    });
  }

  /** What a page saves while a person types there must not get lost after a no to the bot. */
  onPersonTyped(page: Page): void {
    for (const one of this.all)
      if (one.state === 'refused' && this.isFromSamePage(one, page)) one.isTypedOver = true;
  }

  remove(removed: StoppedRequest[]): void {
    this.all = this.all.filter((one) => !removed.includes(one));
  }

  /**
   * Finds the stopped request that this one repeats. The page that sent it may repeat it with any
   * content. Other pages may have stored it and send it later, but they also use the address for
   * other things.
   */
  find(sent: SentRequest, sender: Page | null): StoppedRequest | undefined {
    if (this.all.length === 0) return undefined;
    const [address, content] = [getAddressPattern(sent), getContentPattern(sent)];
    const matching = this.all.filter(
      (one) =>
        !one.isOver &&
        one.address === address &&
        (one.content === content || (!one.isTypedOver && this.isFromSamePage(one, sender))),
    );
    return matching.findLast((one) => one.content === content) ?? matching.at(-1);
  }

  /**
   * Whether a request to the address of an earlier one is another attempt. Otherwise the user must
   * be asked: the bot has pressed something again, or the page has sent several requests at once.
   */
  isRepetition(
    earlier: StoppedRequest,
    { key }: IdentifiedRequest,
    { sender, action }: { sender: Page | null; action: PageAction | undefined },
  ): boolean {
    const { state, changedAt, threadId, request, routes } = earlier;
    const isOwnAction =
      action?.threadId === threadId || !sender || !this.isFromSamePage(earlier, sender);
    if (action?.isPress && isOwnAction && action.startedAt > changedAt) return false;
    const isLate = performance.now() - changedAt > MIN_REPETITION_MS || !routes.some(isLive);
    return state === 'refused' || (isWaiting(earlier) && (request.key === key || isLate));
  }

  /** Returns undefined if the request is not known any more, as after a restart of the browser. */
  approve(threadId: string, key: string): StoppedRequest | undefined {
    const approved = this.all.findLast(
      (one) => one.threadId === threadId && one.request.key === key,
    );
    if (approved) setState(approved, 'approved');
    else this.approvedKeys.set(key, performance.now());
    return approved;
  }

  /**
   * Returns the approved request that this one repeats, with the same content apart from ids and
   * times. Each approval is valid once.
   */
  takeApproved(request: Request, sent: IdentifiedRequest): Request | undefined {
    const approvedAt = this.approvedKeys.get(sent.key);
    this.approvedKeys.delete(sent.key);
    if (approvedAt !== undefined && !isOld(approvedAt)) return request;
    const approved = this.all.find(
      (one) =>
        one.state === 'approved' && !isOutdated(one) && one.content === getContentPattern(sent),
    );
    if (approved) setState(approved, 'sent');
    return approved?.original;
  }

  /** Without a sender, for example for a worker, the page counts as long as it is open. */
  isFromSamePage({ page, document }: StoppedRequest, sender: Page | null): boolean {
    return !page.isClosed() && this.documentOf(sender ?? page) === document;
  }

  private documentOf(page: Page): object {
    return this.documents.get(page) ?? page;
  }
}
