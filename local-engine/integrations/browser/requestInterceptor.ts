import type { BrowserContext, Page, Request, Route } from 'playwright-core';
import { BackgroundRequests } from './backgroundRequests';
import { BotActions, isExpected, type PageAction } from './botActions';
import {
  findPage,
  getAddressFilter,
  type IdentifiedRequest,
  readRequest,
} from './identifiedRequest';
import type { PressOutcome } from './press';
import { getRequestEffect, getSite, type SentRequest } from './requestEffect';
import { type Changes, isLive, sendOnce } from './sendOnce';
import {
  isOutdated,
  isWaiting,
  type StoppedRequest,
  StoppedRequests,
  setState,
} from './stoppedRequests';
import { UnroutedRequests } from './unroutedRequests';

export interface HeldRequestListener {
  onRequestHeld(threadId: string): void;
}

const ALL_URLS = '**/*';

/**
 * Holds back requests that change something after a bot's action in a page, until the user
 * approves them. Their repetitions are held back too, and refused after a no, until the page is gone
 * or a person presses something there.
 */
export class RequestInterceptor {
  private readonly actions = new BotActions();
  private readonly stopped = new StoppedRequests();
  private readonly backgroundRequests: BackgroundRequests;
  private readonly unrouted: UnroutedRequests;
  private isRouted = false;
  private onHeld = () => {};

  constructor(
    private readonly context: BrowserContext,
    private readonly listener: HeldRequestListener,
  ) {
    this.backgroundRequests = new BackgroundRequests(context);
    const isStopped = (sent: SentRequest) =>
      getRequestEffect(sent) !== 'none' && this.stopped.find(sent, null) !== undefined;
    this.unrouted = new UnroutedRequests(context, isStopped);
  }

  /** Starts to hold back requests, before a bot does something in a page without an approval. */
  async start(page: Page, threadId: string, outcome: PressOutcome = 'anything'): Promise<void> {
    this.backgroundRequests.startAction();
    this.actions.set(page, { threadId, outcome, isPress: outcome === 'anything' });
    await this.startRouting();
  }

  /** Lets the requests pass that follow from an action which the user has approved. */
  async startApproved(page: Page, threadId: string): Promise<void> {
    this.backgroundRequests.startAction();
    this.actions.set(page, { threadId, outcome: 'approved', isPress: true });
    if (this.stopped.all.length > 0) await this.startRouting();
  }

  /**
   * Call it when a bot leaves a page. Pages send statistics at that moment, so only orders are
   * still held back.
   */
  holdOrdersOnly(page: Page): void {
    const action = this.actions.get(page);
    if (action && action.outcome !== 'approved') action.outcome = 'more';
  }

  /** Attributes what a page sends from now on to nobody. Stopped requests stay so. */
  endAction(page: Page): void {
    this.actions.set(page, { threadId: '', outcome: 'approved', isPress: false });
  }

  /** Allows the requests of a page that the bot has just opened. */
  allowPageRequests(page: Page): void {
    this.endAction(page);
    this.backgroundRequests.isLearning = true;
  }

  /**
   * Allows everything that a page sends from now on, because the user always allows it or uses the
   * page. Requests that wait for an answer go on waiting.
   */
  allowAll(page: Page): void {
    this.backgroundRequests.startAction();
    this.endAction(page);
    const onSite = this.stopped.all.filter(({ site }) => site === getSite(page.url()));
    for (const one of onSite) one.isOver = true;
    this.stopped.remove(onSite.filter((one) => !isWaiting(one)));
  }

  onNewDocument(page: Page): void {
    this.stopped.onNewDocument(page);
  }

  onPersonTyped(page: Page): void {
    this.stopped.onPersonTyped(page);
  }

  findHeld(threadId: string): IdentifiedRequest[] {
    return this.findWaiting(threadId).map(({ request }) => request);
  }

  /**
   * Whether the user must be asked about held requests. While a question is open, further
   * requests wait for its answer.
   */
  hasNewlyHeld(threadId: string): boolean {
    const waiting = this.findWaiting(threadId);
    return waiting.length > 0 && !waiting.some(({ state }) => state === 'asked');
  }

  /**
   * Returns the held requests that the user must be asked about. If the user was asked before and
   * the conversation went on without an approval, the held requests are refused.
   */
  takeForApproval(threadId: string): IdentifiedRequest[] {
    const waiting = this.findWaiting(threadId);
    if (waiting.some(({ state }) => state === 'asked')) {
      void this.abort(threadId);
      return [];
    }
    for (const one of waiting) one.state = 'asked';
    return waiting.map(({ request }) => request);
  }

  waitForHeld(): Promise<void> {
    return new Promise((resolve) => {
      this.onHeld = resolve;
    });
  }

  /**
   * Sends exactly the approved requests, each once. Requests that follow from them pass only if
   * `isAllowed` is set. Returns false if the page has already given up one of the requests. The
   * page may then send that one again.
   */
  async release(
    page: Page,
    { threadId, keys, isAllowed }: { threadId: string; keys: string[]; isAllowed: boolean },
  ): Promise<boolean> {
    await this.start(page, threadId);
    this.actions.set(page, { threadId, outcome: 'anything', isPress: false });
    const approved = keys.map((key) => this.stopped.approve(threadId, key));
    if (isAllowed) this.allowAll(page);
    const sent = await Promise.all(approved.map((one) => one !== undefined && this.send(one)));
    return !sent.includes(false);
  }

  /**
   * Refuses the held requests of a conversation. Without `threadId`, refuses those of all
   * conversations.
   */
  async abort(threadId?: string): Promise<void> {
    const refused = this.stopped.all.filter(
      (one) => isWaiting(one) && (threadId === undefined || one.threadId === threadId),
    );
    for (const one of refused) {
      setState(one, 'refused');
      one.isOver = false;
    }
    const routes = refused.flatMap((one) => one.routes.splice(0));
    await Promise.all(routes.map((route) => route.abort('aborted').catch(() => {})));
  }

  /**
   * Stops the interception of requests when nothing has to be held back any more, because it
   * slows pages down. Call it regularly.
   */
  async stopIfIdle(): Promise<void> {
    const openSites = this.context.pages().map((page) => getSite(page.url()));
    const isGone = (one: StoppedRequest) => !openSites.includes(one.site) || isOutdated(one);
    const gone = this.stopped.all.filter(isGone);
    // Without the interception, the browser would send them.
    for (const { routes } of gone) for (const route of routes) void route.abort().catch(() => {});
    this.stopped.remove(gone);
    // For a refused request whose page is gone, the watch over its address is enough.
    const needsRoutes = this.stopped.all.some(
      (one) => isWaiting(one) || one.state === 'approved' || this.stopped.isFromSamePage(one, null),
    );
    if (needsRoutes || this.actions.isBotActive) return;
    if (this.isRouted) {
      this.isRouted = false;
      this.context.off('requestfailed', this.recordFailure);
      await this.context.unroute(ALL_URLS, this.handleRequest);
    }
    if (!this.isRouted && this.stopped.all.length === 0) await this.unrouted.stop();
  }

  private findWaiting(threadId: string): StoppedRequest[] {
    return this.stopped.all.filter((one) => isWaiting(one) && one.threadId === threadId);
  }

  private async startRouting(): Promise<void> {
    if (this.isRouted) return;
    this.isRouted = true;
    this.context.on('requestfailed', this.recordFailure);
    await this.watchAddresses();
    await this.context.route(ALL_URLS, this.handleRequest);
  }

  private async watchAddresses(): Promise<void> {
    const addresses = this.stopped.all.map(({ request }) => getAddressFilter(request.url));
    await this.unrouted.watch([...new Set(addresses)]).catch(() => {});
  }

  /**
   * Playwright only records the failure of a request while there is a listener for this event. It
   * is not always there, because a page that is left can have thousands of requests, which all fail
   * at once.
   */
  private readonly recordFailure = () => {};

  private readonly handleRequest = async (route: Route, request: Request): Promise<void> => {
    const sent = readRequest(request);
    if (getRequestEffect(sent) === 'none') return this.continueRequest(route);
    if (this.backgroundRequests.has(request, sent)) return this.letPass(route);
    const approved = this.stopped.takeApproved(request, sent);
    if (approved) return sendOnce(approved, [route], this.letPass);
    const sender = findPage(request);
    const action = await this.actions.findCause(sender, sent.from);
    const earlier = this.stopped.find(sent, sender);
    if (earlier && this.stopped.isRepetition(earlier, sent, { sender, action })) {
      if (earlier.state === 'refused') await route.abort('aborted').catch(() => {});
      else earlier.routes.push(route);
      return;
    }
    const mayPass = earlier
      ? this.isApprovedAnew(earlier, request, action)
      : !action || isExpected(action, sent) || this.backgroundRequests.isFromNewPage(request, sent);
    const cause = action?.threadId ? action : earlier;
    if (mayPass || !cause) return this.letPass(route);
    this.stopped.add(cause.threadId, sender ?? cause.page, route, sent);
    void this.watchAddresses();
    this.onHeld();
    this.listener.onRequestHeld(cause.threadId);
  };

  /**
   * Whether the user has approved the action that sends an earlier stopped request now. If that
   * request's page is still open, its scripts can repeat it after any approved action. After a no,
   * other pages of the site can do so too, so only a yes to the request itself counts.
   */
  private isApprovedAnew(earlier: StoppedRequest, request: Request, action?: PageAction): boolean {
    const isFromOtherPage = !this.stopped.isFromSamePage(earlier, findPage(request));
    const isApproved = action?.outcome === 'approved' && action.isPress;
    const isRefused = earlier.state === 'refused';
    return isApproved && !isRefused && (isFromOtherPage || request.isNavigationRequest());
  }

  /** Returns false if the page does not wait for the response any more. */
  private async send(approved: StoppedRequest): Promise<boolean> {
    const routes = approved.routes.splice(0);
    const live = routes.filter(isLive);
    if (live.length === 0) return false;
    if (approved.hasFailed || live.length < routes.length) setState(approved, 'sent');
    else this.stopped.remove([approved]);
    await sendOnce(approved.original, live, this.letPass);
    return true;
  }

  private readonly letPass = async (route: Route, changes?: Changes): Promise<void> => {
    const sent = readRequest(route.request());
    this.unrouted.letPass({ ...sent, url: changes?.url ?? sent.url });
    await this.continueRequest(route, changes);
  };

  private async continueRequest(route: Route, changes?: Changes): Promise<void> {
    this.backgroundRequests.trackNavigation(route.request());
    await route.continue(changes).catch(() => {});
  }
}
