import type { BrowserContext, Frame, Page, Request } from 'playwright-core';
import { hashOf } from '../../base/ids';
import { ordersByName, type SentRequest, shapeOf } from './sentRequest';

export interface KnownRequest extends SentRequest {
  /** By which a yes names exactly this request, also when the page has to send it anew. */
  key: string;
}

export function frameOf(request: Request): Frame | null {
  try {
    return request.frame();
  } catch {
    // Of a worker, or of a page that is only being opened.
    return null;
  }
}

export function readRequest(request: Request): KnownRequest {
  const [method, url, body] = [request.method(), request.url(), request.postData() ?? ''];
  const isPing = request.resourceType() === 'ping';
  const from = frameOf(request)?.page().url() ?? '';
  return { method, url, body, isPing, from, key: hashOf(`${method} ${url} ${body}`) };
}

const MOST_KNOWN = 500;
/** Who answers with so few bytes only counts, whatever is told next. */
const SHORT = 64;

/** What pages send by themselves, also while a bot presses something in them. */
export class OwnRequests {
  /** Whether nobody has pressed anything yet, so that whatever is sent comes from the page. */
  isUntouched = false;
  private readonly known = new Set<string>();
  /** Frames that load another page, and those that have done so since the press. */
  private readonly loading = new Set<Frame>();
  private readonly loaded = new Set<Frame>();

  constructor(context: BrowserContext) {
    const follow = (page: Page) =>
      page.on('framenavigated', (frame) => {
        if (this.loading.delete(frame)) this.loaded.add(frame);
      });
    context.pages().forEach(follow);
    context.on('page', follow);
    context.on('response', (response) => {
      const request = response.request();
      if (this.isUntouched && request.method() !== 'GET') {
        const { 'content-length': length } = response.headers();
        const saysNothing = response.status() === 204 || Number(length ?? Infinity) < SHORT;
        this.learn(readRequest(request), saysNothing);
      }
    });
  }

  /** Something is pressed now. */
  begin(): void {
    this.isUntouched = false;
    this.loading.clear();
    this.loaded.clear();
  }

  /** A request goes out that may bring another page. */
  follow(request: Request): void {
    const frame = frameOf(request);
    if (frame && request.isNavigationRequest()) this.loading.add(frame);
  }

  has(request: Request, sent: SentRequest): boolean {
    if (ordersByName(sent) || request.isNavigationRequest()) return false;
    const frame = frameOf(request);
    const isNew = frame !== null && this.loaded.has(frame);
    return isNew || this.known.has(shapeOf(sent)) || this.known.has(shapeOf({ ...sent, body: '' }));
  }

  private learn(sent: SentRequest, isAnyBody: boolean): void {
    if (this.known.size > MOST_KNOWN) this.known.clear();
    this.known.add(shapeOf(isAnyBody ? { ...sent, body: '' } : sent));
  }
}
