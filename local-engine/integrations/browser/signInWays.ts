import type { BrowserContext, Frame, Page, Request } from 'playwright-core';
import { isSearchEngine } from './addressText';
import { findPage } from './browserProcess';
import { evaluateIsolated } from './evaluateIsolated';
import type { KnownSites } from './knownSites';
import { PAGE_TIMEOUT_MS } from './readPage';
import { hasSecret, isForOneReader, letsIn } from './secretAddress';
import { getSite } from './site';

/** How a bot moves a page itself: it opens an address or goes back, or it follows a link. */
type Move = 'open' | 'link';

/**
 * Follows the ways on which pages lead a browser, because the user can be signed in at their end:
 * by an address that somebody has given, or through another site that knows them.
 */
export class SignInWays {
  /**
   * The last address that did not come from a public page, and those to which it has led by itself. It
   * may be short for a sign-in link.
   */
  private given: string[] = [];
  private move: Move | null = null;
  /** Which site has led a frame to which, since the bot has opened an address in it. */
  private readonly ways = new WeakMap<Frame, Set<string>>();
  /** The same for a new window, whose first request has no frame yet. */
  private windowWays = new Set<string>();
  /** The pages that have led a frame to the one that is loading. */
  private readonly leaders = new WeakMap<Frame, string[]>();
  /** The pages that can hear from the windows that they have opened. */
  private readonly openers = new WeakMap<Page, Page>();

  constructor(private readonly known: KnownSites) {}

  /** Call it before each step of a bot, with the address if it was given. */
  begin(move: Move | null, given?: string): void {
    this.move = move;
    this.given = given === undefined ? [] : [given];
    if (given !== undefined && hasSecret(given)) this.known.add(given);
  }

  watch(context: BrowserContext): void {
    const ignore = () => {};
    context.on('request', (request) => {
      if (request.isNavigationRequest()) void this.follow(request, context).catch(ignore);
    });
    context.on('framenavigated', (frame) => void this.arrive(frame).catch(ignore));
    context.on('page', (page) => void this.followWindow(page, context).catch(ignore));
  }

  private followGiven(address: string): void {
    if (this.given.length === 0) return;
    this.given.push(address);
    if (letsIn(this.given)) this.known.add(address);
  }

  private async follow(request: Request, context: BrowserContext): Promise<void> {
    const address = request.url();
    const page = findPage(request);
    const frame = page && request.frame();
    const isWindow = frame === page?.mainFrame();
    const move = isWindow && !request.redirectedFrom() ? this.move : null;
    if (move) this.move = null;
    if (isWindow) this.followGiven(address);
    if (move === 'open' && frame) this.ways.delete(frame);

    const opener = page && this.openers.get(page);
    const pages = page ? [page, ...(opener ? [opener] : [])] : context.pages();
    const leaders = move === 'open' ? [] : listLeaders(request, pages);
    const ways = (frame ? this.ways.get(frame) : this.windowWays) ?? new Set();
    for (const leader of leaders) ways.add(`${getSite(leader)} ${getSite(address)}`);
    if (frame) this.ways.set(frame, ways);
    // A plain link tells nobody who follows it.
    if (frame) this.leaders.set(frame, move ? [] : leaders);

    // A window can also hand over a code that no address shows.
    if (opener && (await this.known.has(address))) this.known.add(opener.url());
    if (move) return;
    const isForm = request.method() !== 'GET';
    const isReturn = (leader: string) => ways.has(`${getSite(address)} ${getSite(leader)}`);
    await this.pass(
      leaders.filter((one) => isForm || hasSecret(address) || isReturn(one)),
      address,
    );
  }

  /** The user is known on a site if one of the pages that sign them in there knows them. */
  private async pass(leaders: string[], address: string): Promise<void> {
    for (const leader of leaders)
      if (!isSearchEngine(leader) && (await this.known.has(leader))) this.known.add(address);
  }

  /** Requests do not show what stands behind "#", nor what a page is. */
  private async arrive(frame: Frame): Promise<void> {
    const leaders = this.leaders.get(frame);
    const address = frame.url();
    // Without leaders, the page has only changed its own address.
    if (!leaders || !/^https?:/.test(address)) return;
    this.leaders.delete(frame);
    if (hasSecret(address)) await this.pass(leaders, address);
    const page = frame.page();
    if (frame !== page.mainFrame()) return;
    this.followGiven(address);
    const { given } = this;
    if (given.length === 0) return;
    await page.waitForLoadState('domcontentloaded');
    if (isForOneReader(given, await readPublicAddress(page))) this.known.add(address);
  }

  private async followWindow(page: Page, context: BrowserContext): Promise<void> {
    const frame = page.mainFrame();
    this.ways.set(frame, new Set([...this.windowWays, ...(this.ways.get(frame) ?? [])]));
    this.windowWays = new Set();
    // It opens only once its address has answered.
    if (!this.leaders.has(frame)) this.leaders.set(frame, []);
    void this.arrive(frame).catch(() => {});
    const opener = await page.opener();
    if (!opener || !(await canReachOpener(context, page))) return;
    this.openers.set(page, opener);
    if (await this.known.has(page.url())) this.known.add(opener.url());
  }
}

/** The window of a plain link knows nothing of the page with the link. */
async function canReachOpener(context: BrowserContext, page: Page): Promise<boolean> {
  try {
    const session = await context.newCDPSession(page);
    const { targetInfo } = await session.send('Target.getTargetInfo');
    await session.detach();
    return targetInfo.canAccessOpener;
  } catch {
    // The window has closed again, as those for signing in do.
    return true;
  }
}

/** Returns the pages that may have led to an address: the one that says so, else all that could. */
function listLeaders(request: Request, pages: Page[]): string[] {
  const redirect = request.redirectedFrom()?.url();
  if (redirect) return [redirect];
  const { origin = '', referer = '' } = request.headers();
  const named = [origin, referer].filter((one) => URL.canParse(one));
  const open = pages
    .flatMap((one) => one.frames().map((frame) => frame.url()))
    .filter((url) => /^https?:/.test(url));
  if (named.length === 0) return open;
  // Other sites only learn the name of the site, and not which of its pages it was.
  const sites = named.map(getSite);
  const leading = open.filter((url) => sites.includes(getSite(url)));
  return leading.length > 0 ? leading : named;
}

/** Returns the address that a page gives search engines. Only web pages have one of their own. */
const readPublicAddress = (page: Page): Promise<string> =>
  evaluateIsolated(
    page.locator('html'),
    ({ ownerDocument }) => {
      const link = ownerDocument.querySelector<HTMLLinkElement>('link[rel=canonical]');
      return ownerDocument.contentType === 'text/html' ? (link?.href ?? '') : ownerDocument.URL;
    },
    null,
    { timeout: PAGE_TIMEOUT_MS },
  );
