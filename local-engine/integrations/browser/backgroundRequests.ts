import type { BrowserContext, Frame, Page, Request } from 'playwright-core';
import { hashOf } from '../../base/ids';
import { getRequestPattern, hasOrderAddress, type SentRequest } from './requestEffect';

export interface IdentifiedRequest extends SentRequest {
  /**
   * Hash of method, address and body. An approval applies to this key, also when the page sends
   * the request again.
   */
  key: string;
}

export function findFrame(request: Request): Frame | null {
  try {
    return request.frame();
  } catch {
    // Requests of workers and of pages that are just being opened have no frame.
    return null;
  }
}

export function readRequest(request: Request): IdentifiedRequest {
  const [method, url, body] = [request.method(), request.url(), request.postData() ?? ''];
  const isPing = request.resourceType() === 'ping';
  const from = findFrame(request)?.page().url() ?? '';
  return { method, url, body, isPing, from, key: hashOf(`${method} ${url} ${body}`) };
}

const MAX_KNOWN = 500;
/**
 * Servers that answer with fewer bytes only collect statistics, so the body of the request does
 * not matter.
 */
const MAX_TRACKER_RESPONSE_BYTES = 64;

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

  has(request: Request, sent: SentRequest): boolean {
    if (hasOrderAddress(sent) || request.isNavigationRequest()) return false;
    const frame = findFrame(request);
    const isNew = frame !== null && this.navigatedFrames.has(frame);
    return (
      isNew ||
      this.patterns.has(getRequestPattern(sent)) ||
      this.patterns.has(getRequestPattern({ ...sent, body: '' }))
    );
  }

  private learn(sent: SentRequest, ignoresBody: boolean): void {
    if (this.patterns.size > MAX_KNOWN) this.patterns.clear();
    this.patterns.add(getRequestPattern(ignoresBody ? { ...sent, body: '' } : sent));
  }
}
