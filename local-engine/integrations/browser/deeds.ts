import type { CDPSession, Page } from 'playwright-core';
import { getSite } from './requestEffect';
import type { PausedRequest } from './sentRequest';

export interface Deed {
  /** The conversation whose bot does it. Empty for a person. */
  threadId: string;
  /**
   * - `look`: follows a link, shows more, searches, filters, scrolls or closes a banner.
   * - `press`: presses a button that may do anything.
   * - `entry`: changes what is typed or chosen in a page.
   */
  kind: 'look' | 'press' | 'entry';
  /** Names the control, also after the page was loaded again. Empty if nothing was pressed. */
  control: string;
  /** Whether the user has agreed to this, or always allows the site. */
  isAgreed: boolean;
}

export interface PastDeed extends Deed {
  page: Page;
  /** Its number in the order in which deeds and documents follow each other. */
  order: number;
  at: number;
}

/** What has happened in a page before it sends a request. */
export interface Cause {
  /** The last thing done there, or undefined if nobody has acted since the document was loaded. */
  deed: PastDeed | undefined;
  /** What a bot has pressed or entered without a yes just before, whatever has followed it. */
  press: PastDeed | undefined;
  /** The same, also for a link and everything else that is only a look. */
  click: PastDeed | undefined;
  /** Whether something was pressed or entered there after a deed or document with this number. */
  hasNewPress: (order: number) => boolean;
}

interface FrameDocument {
  page?: Page;
  order: number;
  url: string;
}

/** How long requests may follow from a press, whatever a bot or a person does in the meantime. */
const PRESS_DURATION_MS = 10_000;
const MAX_KEPT = 300;

const isFresh = ({ at }: PastDeed): boolean => performance.now() - at < PRESS_DURATION_MS;

/** A yes to something is no new press that may send something else again. */
const isPress = ({ threadId, kind, isAgreed }: Deed): boolean =>
  kind !== 'look' && !(threadId && isAgreed);

const isBotPress = (deed: Deed | undefined): boolean =>
  deed !== undefined && deed.threadId !== '' && isPress(deed);

/**
 * Remembers who did the last thing in each page, and which documents are newer. Deeds and documents
 * are numbered, because clocks cannot tell what came first.
 */
export class Deeds {
  private past: PastDeed[] = [];
  private readonly documents = new Map<string, FrameDocument>();
  private count = 0;

  /** The number of the latest deed or document. */
  get latest(): number {
    return this.count;
  }

  add(page: Page, deed: Deed): void {
    const earlier = this.past.filter((one) => one.page !== page || isFresh(one));
    const past = { ...deed, page, order: this.next(), at: performance.now() };
    this.past = [...earlier, past].slice(-MAX_KEPT);
  }

  /** Call it when the user has agreed to what a press sends. Nothing more is expected from it. */
  settle(threadId: string, control: string): void {
    for (const one of this.past)
      if (one.threadId === threadId && one.control === control) one.at = Number.NEGATIVE_INFINITY;
  }

  /** Follows the documents of a page and its frames. */
  async watch(page: Page, session: CDPSession): Promise<void> {
    const add = (id: string, url: string, parentId?: string) => {
      // A frame without an address of its own belongs to the document around it.
      const isOwn = /^https?:/.test(url);
      const order = isOwn ? this.next() : (this.documents.get(parentId ?? '')?.order ?? 0);
      this.documents.set(id, { page, order, url });
    };
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) =>
      add(frameId, '', parentFrameId),
    );
    session.on('Page.frameNavigated', ({ frame }) => add(frame.id, frame.url, frame.parentId));
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') this.documents.delete(frameId);
    });
    const { frameTree } = await session.send('Page.getFrameTree');
    const { id, url } = frameTree.frame;
    this.documents.set(id, { url, order: 0, ...this.documents.get(id), page });
  }

  /** Call it when a frame opens an address. Only this tells of frames inside frames of other sites. */
  onNavigation({ frameId, request }: PausedRequest): void {
    if (this.documents.get(frameId)?.page) return;
    this.documents.set(frameId, { order: this.next(), url: request.url });
  }

  findPage({ frameId }: PausedRequest): Page | undefined {
    return this.documents.get(frameId)?.page;
  }

  /** Returns what may have caused a request. */
  findCause(paused: PausedRequest): Cause {
    const document = this.documents.get(paused.frameId);
    const page = document?.page ?? this.past.at(-1)?.page;
    const site = getSite(page?.url() ?? '');
    const onSite = this.past.filter(
      (one) => one.page === page || (site !== '' && getSite(one.page.url()) === site),
    );
    const since = document && !isFromEarlier(paused, document) ? document.order : 0;
    // A page in which nobody has acted was opened by an earlier deed elsewhere.
    const elsewhere = this.past.filter(({ order }) => since === 0 || order < since);
    const nearby = onSite.length > 0 ? onSite : elsewhere;
    const own = nearby.filter((one) => one.page === page && one.order > since);
    // What a bot does in another tab does not explain what follows from a press in this one.
    const isOwn = isBotPress(own.at(-1)) && nearby.at(-1)?.threadId;
    const related = isOwn ? own : nearby;
    const last = related.at(-1);
    const isNew = since > (last?.order ?? 0);
    const fresh = related.filter(
      (one) => one.threadId && !one.isAgreed && isFresh(one) && (isNew || one.order > since),
    );
    return {
      deed: isNew ? undefined : last,
      // A press has not led to a document if something else was done in between.
      press: fresh.findLast((one) => isPress(one) && (!isNew || one === last)),
      click: last?.isAgreed ? undefined : fresh.findLast(({ control }) => control !== ''),
      hasNewPress: (order) => nearby.some((one) => one.order > order && isPress(one)),
    };
  }

  /** The browser has closed, and its pages with it. */
  clear(): void {
    this.past = [];
    this.documents.clear();
  }

  private next(): number {
    this.count += 1;
    return this.count;
  }
}

/** A document can send a last request when the next one has already replaced it. */
const isFromEarlier = ({ networkId, request }: PausedRequest, { url }: FrameDocument): boolean =>
  !networkId && request.headers.Referer !== url;
