import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContext, CDPSession, Page, Request } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';

/** A page that sends hundreds of megabytes at once can keep the browser from answering for ever. */
const ANSWER_TIMEOUT_MS = scaleTimeout(30_000);

/** The process of an open browser, as far as Playwright does not show it. */
export class BrowserProcess {
  private isChecking = false;

  private constructor(
    readonly session: CDPSession,
    private readonly id: number | undefined,
  ) {}

  static async find(context: BrowserContext): Promise<BrowserProcess> {
    const session = await context.browser()?.newBrowserCDPSession();
    if (!session) throw new Error('The browser does not answer.');
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    return new BrowserProcess(session, processInfo.find(({ type }) => type === 'browser')?.id);
  }

  /** Ends the browser if it does not answer any more. It cannot be closed in another way then. */
  async endIfStuck(): Promise<void> {
    if (this.isChecking || this.id === undefined) return;
    this.isChecking = true;
    const answer = this.session.send('Browser.getVersion').catch(() => null);
    const isStuck = (await Promise.race([answer, wait(ANSWER_TIMEOUT_MS, 'stuck')])) === 'stuck';
    this.isChecking = false;
    if (!isStuck) return;
    console.error('A browser did not answer any more and was ended.');
    try {
      process.kill(this.id, 'SIGKILL');
    } catch {
      // It has ended in the meantime.
    }
  }
}

/** What Playwright offers to no caller. */
interface PlaywrightPage {
  _connection?: { toImpl?: (page: unknown) => { networkRequests?: () => unknown[] } | undefined };
}

const LARGE_LENGTH = 100_000;

/**
 * Playwright keeps the last 100 requests of each page with their bodies, which can be a gigabyte.
 * Nothing here asks for them.
 */
export function forgetLargeRequest(request: Request): void {
  if ((request.postDataBuffer()?.length ?? 0) < LARGE_LENGTH) return;
  const page = findPage(request);
  const { _connection: connection } = (page ?? {}) as PlaywrightPage;
  connection?.toImpl?.(page)?.networkRequests?.().splice(0);
}

/** The first request of a new window has no page yet, and those of service workers have none. */
export function findPage(request: Request): Page | undefined {
  try {
    return request.frame().page();
  } catch {
    return undefined;
  }
}
