import type { BrowserContext, Frame, Page, Request } from 'playwright-core';
import { findFrame, readRequest } from './identifiedRequest';
import { hasOrderAddress, readCallNames, type SentRequest } from './requestEffect';

const MAX_KNOWN = 500;
/** Servers that answer with fewer bytes only collect statistics. */
const MAX_TRACKER_RESPONSE_BYTES = 64;

/**
 * Replaces all digits, so that repeated requests match although they contain another time or
 * number.
 */
const getRequestPattern = ({ method, url, body }: SentRequest): string =>
  `${method} ${url} ${body}`.replace(/\d+/g, '0');

/**
 * The pattern of all requests of a tracker, or null if the body says what the call does. Then the
 * body matters, however short the response is.
 */
const getTrackerPattern = (sent: SentRequest): string | null =>
  readCallNames(sent.body).length > 0 ? null : getRequestPattern({ ...sent, body: '(any body)' });

/** Recognises requests that pages send on their own, also while a bot acts in them. */
export class BackgroundRequests {
  /**
   * Whether the requests of an opened page are recorded as its own. The bot's first action ends
   * this, because it can cause requests too.
   */
  isLearning = false;
  private readonly patterns = new Set<string>();
  private readonly navigatingFrames = new Set<Frame>();
  private readonly navigatedFrames = new Set<Frame>();

  constructor(context: BrowserContext) {
    const follow = (page: Page) =>
      page.on('framenavigated', (frame) => {
        if (this.navigatingFrames.delete(frame)) this.navigatedFrames.add(frame);
      });
    context.pages().forEach(follow);
    context.on('page', follow);
    context.on('response', (response) => {
      const request = response.request();
      if (this.isLearning && request.method() !== 'GET') {
        const { 'content-length': length } = response.headers();
        const isTracker =
          response.status() === 204 || Number(length ?? Infinity) < MAX_TRACKER_RESPONSE_BYTES;
        this.learn(readRequest(request), isTracker);
      }
    });
  }

  startAction(): void {
    this.isLearning = false;
    this.navigatingFrames.clear();
    this.navigatedFrames.clear();
  }

  trackNavigation(request: Request): void {
    const frame = findFrame(request);
    if (frame && request.isNavigationRequest()) this.navigatingFrames.add(frame);
  }

  /** Whether the page has sent such a request on its own before. */
  has(request: Request, sent: SentRequest): boolean {
    if (hasOrderAddress(sent) || request.isNavigationRequest()) return false;
    const tracker = getTrackerPattern(sent);
    return (
      this.patterns.has(getRequestPattern(sent)) || (tracker !== null && this.patterns.has(tracker))
    );
  }

  /** Whether a page sends this that was opened by the bot's action. */
  isFromNewPage(request: Request, sent: SentRequest): boolean {
    const frame = findFrame(request);
    const isOwn = !hasOrderAddress(sent) && !request.isNavigationRequest();
    return isOwn && frame !== null && this.navigatedFrames.has(frame);
  }

  private learn(sent: SentRequest, isTracker: boolean): void {
    if (this.patterns.size > MAX_KNOWN) this.patterns.clear();
    this.patterns.add((isTracker && getTrackerPattern(sent)) || getRequestPattern(sent));
  }
}
