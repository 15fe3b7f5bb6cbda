import type { BrowserContext, Request, Route } from 'playwright-core';
import { BackgroundRequests, type IdentifiedRequest, readRequest } from './backgroundRequests';
import type { PressOutcome } from './press';
import { getRequestEffect, hasOrderAddress } from './requestEffect';

interface HeldRequest {
  threadId: string;
  isAsked?: true;
  route: Route;
  request: IdentifiedRequest;
}

export interface HeldRequestListener {
  onRequestHeld(threadId: string): void;
}

/**
 * How long requests are held back after an action of a bot. Later ones are not attributed to the
 * action.
 */
const HOLD_DURATION_MS = 30_000;
const RESPONSE_TIMEOUT_MS = 10_000;
/** How long an approval stays valid if the page has to send the request again. */
const APPROVAL_LIFETIME_MS = 5 * 60_000;
const ALL_URLS = '**/*';

/**
 * Holds back requests that change something after a bot's action in a page, until the user
 * approves them.
 */
export class RequestInterceptor {
  private isActive = false;
  private expectedOutcome: PressOutcome = 'anything';
  private threadId = '';
  private held: HeldRequest[] = [];
  private isRouted = false;
  private stopTimer?: NodeJS.Timeout;
  private onHeld = () => {};
  private readonly backgroundRequests: BackgroundRequests;
  /**
   * Approved requests that could not be sent, because the page had already given them up. Maps
   * their keys to the time when the approval expires. The page may send them again until then.
   */
  private readonly approvals = new Map<string, number>();
  /** Keys of aborted requests. Pages often retry by themselves, and the retries are aborted too. */
  private readonly abortedKeys = new Set<string>();

  constructor(
    private readonly context: BrowserContext,
    private readonly listener: HeldRequestListener,
  ) {
    this.backgroundRequests = new BackgroundRequests(context);
  }

  /** Starts to hold back requests, before a bot does something in a page without an approval. */
  async start(threadId: string, expectedOutcome: PressOutcome = 'anything'): Promise<void> {
    this.threadId = threadId;
    this.expectedOutcome = expectedOutcome;
    this.isActive = true;
    this.backgroundRequests.startAction();
    this.abortedKeys.clear();
    this.scheduleStop();
    if (this.isRouted) return;
    this.isRouted = true;
    this.context.on('requestfailed', this.recordFailure);
    await this.context.route(ALL_URLS, this.handleRequest);
  }

  /**
   * Call it when a bot leaves a page. Pages send statistics at that moment, so only orders are
   * still held back.
   */
  holdOrdersOnly(): void {
    this.expectedOutcome = 'more';
  }

  /** Allows all requests of a page that the bot has just opened. */
  allowPageRequests(): void {
    this.isActive = false;
    this.backgroundRequests.isLearning = true;
  }

  allowAll(): void {
    this.isActive = false;
    this.backgroundRequests.startAction();
    this.abortedKeys.clear();
  }

  findHeld(threadId: string): IdentifiedRequest[] {
    return this.held.filter((one) => one.threadId === threadId).map(({ request }) => request);
  }

  /**
   * Whether the user must be asked about held requests. While a question is open, further
   * requests wait for its answer.
   */
  hasNewlyHeld(threadId: string): boolean {
    const threadRequests = this.held.filter((one) => one.threadId === threadId);
    return threadRequests.length > 0 && !threadRequests.some(({ isAsked }) => isAsked);
  }

  /**
   * Returns the held requests that the user must be asked about. If the user was asked before and
   * the conversation went on without an approval, the held requests are aborted.
   */
  takeForApproval(threadId: string): IdentifiedRequest[] {
    const threadRequests = this.held.filter((one) => one.threadId === threadId);
    if (threadRequests.some(({ isAsked }) => isAsked)) {
      void this.abort(threadId);
      return [];
    }
    for (const one of threadRequests) one.isAsked = true;
    return threadRequests.map(({ request }) => request);
  }

  waitForHeld(): Promise<void> {
    return new Promise((resolve) => {
      this.onHeld = resolve;
    });
  }

  /**
   * Sends exactly the approved requests. Requests that follow from them pass only if `isAllowed`
   * is set. Returns false if the page has already given up one of the requests. The page may then
   * send that one again.
   */
  async release(threadId: string, keys: string[], isAllowed: boolean): Promise<boolean> {
    await this.start(threadId);
    if (isAllowed) this.allowAll();
    const approved = this.held.filter(({ request }) => keys.includes(request.key));
    this.held = this.held.filter((one) => !approved.includes(one));
    const waiting = approved.filter(({ route }) => route.request().failure() === null);
    const missingKeys = new Set(keys);
    for (const { request } of waiting) missingKeys.delete(request.key);
    for (const key of missingKeys) this.approvals.set(key, Date.now() + APPROVAL_LIFETIME_MS);
    await Promise.all(waiting.map(({ route }) => this.sendHeld(route)));
    return missingKeys.size === 0;
  }

  /**
   * Aborts the held requests of a conversation. Without `threadId`, aborts those of all
   * conversations.
   */
  async abort(threadId?: string): Promise<void> {
    const matches = (one: HeldRequest) => threadId === undefined || one.threadId === threadId;
    const dropped = this.held.filter(matches);
    this.held = this.held.filter((one) => !matches(one));
    for (const { request } of dropped) this.abortedKeys.add(request.key);
    await Promise.all(dropped.map(({ route }) => route.abort('aborted').catch(() => {})));
  }

  private scheduleStop(): void {
    clearTimeout(this.stopTimer);
    this.stopTimer = setTimeout(() => void this.stop().catch(() => {}), HOLD_DURATION_MS).unref();
  }

  /**
   * Stops the interception of requests when nothing has to be held back any more, because it
   * slows pages down.
   */
  private async stop(): Promise<void> {
    this.isActive = false;
    // Without the interception, the browser would send held requests, and pages could repeat
    // aborted ones.
    const isNeeded = this.held.length > 0 || this.abortedKeys.size > 0;
    this.abortedKeys.clear();
    if (isNeeded) return this.scheduleStop();
    this.isRouted = false;
    this.context.off('requestfailed', this.recordFailure);
    await this.context.unroute(ALL_URLS, this.handleRequest);
  }

  /**
   * Playwright only records the failure of a request while there is a listener for this event. It
   * is not always there, because a page that is left can have thousands of requests, which all fail
   * at once.
   */
  private readonly recordFailure = () => {};

  private readonly handleRequest = async (route: Route, request: Request): Promise<void> => {
    if (!this.isActive && this.abortedKeys.size === 0) return this.continueRequest(route);
    const sent = readRequest(request);
    if (this.abortedKeys.has(sent.key)) return route.abort('aborted').catch(() => {});
    if (!this.isActive || this.canPass(request, sent)) return this.continueRequest(route);
    this.held.push({ threadId: this.threadId, route, request: sent });
    this.onHeld();
    this.listener.onRequestHeld(this.threadId);
  };

  private canPass(request: Request, sent: IdentifiedRequest): boolean {
    const effect = getRequestEffect(sent);
    if (effect === 'none' || (this.expectedOutcome === 'more' && !hasOrderAddress(sent)))
      return true;
    // Many pages load the next page with a request whose address does not say what it does. If a
    // next page is expected, such requests may pass.
    if (this.expectedOutcome === 'page' && effect === 'unclear') return true;
    return this.backgroundRequests.has(request, sent) || this.consumeApproval(sent);
  }

  private consumeApproval({ key }: IdentifiedRequest): boolean {
    const until = this.approvals.get(key) ?? 0;
    this.approvals.delete(key);
    return until > Date.now();
  }

  private async continueRequest(route: Route): Promise<void> {
    this.backgroundRequests.trackNavigation(route.request());
    await route.continue().catch(() => {});
  }

  /** Sends a held request and waits for its response, so that the page can show the result. */
  private async sendHeld(route: Route): Promise<void> {
    await this.continueRequest(route);
    const response = route.request().response();
    const timeout = new Promise((resolve) => setTimeout(resolve, RESPONSE_TIMEOUT_MS).unref());
    await Promise.race([response.catch(() => null), timeout]);
  }
}
