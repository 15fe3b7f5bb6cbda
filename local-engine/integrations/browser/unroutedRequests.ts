import type { BrowserContext, CDPSession } from 'playwright-core';
import type { SentRequest } from './requestEffect';

/** Chrome watches everything if it is given no address. */
const NO_ADDRESS = 'about:nothing';

/**
 * Blocks stopped requests that do not reach the routes of Playwright: the beacons of a page that is
 * being left, and held requests of a closed page, which Chrome would otherwise send.
 */
export class UnroutedRequests {
  private session: Promise<CDPSession | undefined> | undefined;
  private isWatching = false;
  /** Requests that have come through the routes and may pass. */
  private routed: string[] = [];

  constructor(
    private readonly context: BrowserContext,
    private readonly isStopped: (sent: SentRequest) => boolean,
  ) {}

  /**
   * Watches these addresses, which may contain `*`, and no others. Call it before the routes are set
   * up, also without an address: pages that are already open are only watched from then on.
   */
  async watch(addresses: string[]): Promise<void> {
    this.isWatching = true;
    this.session ??= this.openSession();
    const session = await this.session;
    const patterns = [NO_ADDRESS, ...addresses].map((urlPattern) => ({ urlPattern }));
    await session?.send('Fetch.enable', { patterns });
  }

  async stop(): Promise<void> {
    if (!this.isWatching) return;
    this.isWatching = false;
    this.routed = [];
    const session = await this.session;
    await session?.send('Fetch.disable');
  }

  letPass(sent: SentRequest): void {
    if (this.isStopped(sent)) this.routed.push(`${sent.method} ${sent.url}`);
  }

  private async openSession(): Promise<CDPSession | undefined> {
    const session = await this.context.browser()?.newBrowserCDPSession();
    session?.on('Fetch.requestPaused', ({ requestId, request }) => {
      const { method, url, postData: body = '' } = request;
      const index = this.routed.indexOf(`${method} ${url}`);
      if (index >= 0) this.routed.splice(index, 1);
      const isBlocked = index < 0 && this.isStopped({ method, url, body, isPing: false, from: '' });
      const answer = isBlocked
        ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : session.send('Fetch.continueRequest', { requestId });
      // The browser may have given the request up.
      answer.catch(() => {});
    });
    return session;
  }
}
