import type { BrowserContext, Frame, Page, Request } from 'playwright-core';
import { findPage } from './browserProcess';
import { isForOneReader } from './codes';
import { evaluateIsolated } from './evaluateIsolated';
import type { KnownSites } from './knownSites';
import { PAGE_TIMEOUT_MS } from './readPage';
import { getSite, removeHash } from './site';

/** How a bot moves a page itself: it opens an address or goes back, or it follows a link. */
type Move = 'open' | 'link';

/** How a page has come into a window or frame. */
interface Way {
  /** What the page answers. */
  request: Request;
  /** Those of its addresses, and of the sites that have redirected there, that came from outside. */
  addresses: string[];
  /** The pages that have led there by themselves. */
  leaders: string[];
  /** Other sites whose pages have led there, also by a link, and can have passed on a code. */
  askers: string[];
  isForm: boolean;
  /** The one that has redirected there. */
  before: Way | undefined;
  /** Which site has led to which, since the bot has opened an address there, and whether with a code. */
  steps: Map<string, boolean>;
  hasArrived: boolean;
}

/**
 * Follows the ways on which pages come into a browser, because the user can be known at their end: by a
 * code in an address that somebody has given, or through another site that knows them.
 */
export class SignInWays {
  private move: { kind: Move; address: string | undefined } | null = null;
  /** Whether the bot was led here by an address that did not come from a public page. */
  private isGiven = false;
  private readonly ways = new WeakMap<Frame, Way>();
  /** The way into a new window, whose first request has no frame yet. */
  private windowWay: Way | undefined;
  /** The pages that can hear from the windows that they have opened. */
  private readonly openers = new WeakMap<Page, Page>();

  constructor(private readonly known: KnownSites) {}

  /** Call it before each step of a bot: with the address to which the bot leads, and whether it was given. */
  begin(kind: Move | null, address?: string, isGiven = false): void {
    this.move = kind && { kind, address: address && removeHash(address) };
    this.isGiven = isGiven;
  }

  watch(context: BrowserContext): void {
    const ignore = () => {};
    context.on('request', (request) => {
      if (request.isNavigationRequest()) void this.follow(request, context).catch(ignore);
    });
    context.on('requestfailed', (request) => {
      if (request.isNavigationRequest()) void this.endWithoutPage(request).catch(ignore);
    });
    context.on('framenavigated', (frame) => void this.arrive(frame).catch(ignore));
    context.on('page', (page) => void this.followWindow(page, context).catch(ignore));
  }

  /** Returns how the bot itself has caused a request, or null if a page has. */
  private takeMove(address: string): Move | null {
    const { move } = this;
    // Another "#…" causes no request, but the page can react to it.
    if (!move || (move.address && move.address !== removeHash(address))) return null;
    this.move = null;
    return move.kind;
  }

  private async follow(request: Request, context: BrowserContext): Promise<void> {
    const address = request.url();
    const page = findPage(request);
    const frame = page && request.frame();
    const isWindow = frame === page?.mainFrame();
    const isRedirect = request.redirectedFrom() !== null;
    const move = isWindow && !isRedirect ? this.takeMove(address) : null;
    const opener = page && this.openers.get(page);
    const pages = page ? [page, ...(opener ? [opener] : [])] : context.pages();
    const leaders = move === 'open' ? [] : listLeaders(request, pages);
    const before = frame ? this.ways.get(frame) : this.windowWay;
    const site = getSite(address);
    // What a site adds to its own addresses, for example to count visitors, it gives to everybody.
    const isFromOutside =
      leaders.length === 0 || leaders.some((leader) => getSite(leader) !== site);
    // Where a site lets others ask who the user is, they name themselves so. Videos and maps also speak
    // with the page around them, but not of the user.
    const canTell = isWindow || new URL(address).searchParams.has('client_id');
    const hasAsked = (leader: string) => before?.steps.get(`${site} ${getSite(leader)}`) === true;
    const way: Way = {
      request,
      addresses: [
        ...((isRedirect && before?.addresses) || []),
        ...(isFromOutside ? [address] : []),
      ],
      // A plain link tells nobody who follows it, but its site can tell that to one that has asked.
      leaders: [
        ...((isRedirect && before?.leaders) || []),
        ...(move ? leaders.filter(hasAsked) : leaders),
      ],
      askers: isRedirect
        ? (before?.askers ?? [])
        : leaders.filter((leader) => canTell && getSite(leader) !== site),
      isForm: request.method() !== 'GET',
      before: isRedirect ? before : undefined,
      steps: new Map(move === 'open' ? [] : before?.steps),
      hasArrived: false,
    };
    for (const leader of leaders) {
      const step = `${getSite(leader)} ${site}`;
      way.steps.set(step, way.steps.get(step) || isForOneReader(address, ''));
    }
    if (frame) this.ways.set(frame, way);
    else this.windowWay = way;

    const isPrivate = way.addresses.some((one) => isForOneReader(one, ''));
    if (isPrivate && (await this.isFromUser(way, isWindow))) this.known.doubt(address);
    if (page) await this.connect(page, address);
    if (isPrivate && (await this.known.isSure(address)) && !way.hasArrived)
      this.known.doubt(...way.askers);
  }

  /** Returns the pages that know the user and have led to another one. */
  private async listKnowing({ leaders }: Way): Promise<string[]> {
    const isKnown = await Promise.all(leaders.map((one) => this.known.isSure(one)));
    return leaders.filter((_, index) => isKnown[index]);
  }

  /** Whether the addresses of a way may hold a code of the user. */
  private isFromUser = async (way: Way, isWindow: boolean): Promise<boolean> =>
    (isWindow && this.isGiven) || (await this.listKnowing(way)).length > 0;

  private async arrive(frame: Frame): Promise<void> {
    const way = this.ways.get(frame);
    const address = frame.url();
    // Until it is there, the last page can still change its own address. Afterwards it does so itself.
    if (!way || way.hasArrived || removeHash(address) !== removeHash(way.request.url())) return;
    way.hasArrived = true;
    const knowing = await this.listKnowing(way);
    const isReturn = (leader: string) => way.steps.has(`${getSite(address)} ${getSite(leader)}`);
    if (knowing.some(isReturn)) this.known.add(address);
    // Most sites answer a form with the address of another page, which can be on another site.
    for (let one: Way | undefined = way; one; one = one.before)
      if (one.isForm && (await this.listKnowing(one)).length > 0) this.known.add(one.request.url());
    const page = frame.page();
    const isWindow = frame === page.mainFrame();
    const isFromUser = await this.isFromUser(way, isWindow);
    // A site can learn who signs in with the code that it has passed on.
    const askers = (await this.known.isSure(address)) ? way.askers : [];
    if (isFromUser) this.known.add(...listPassedOn(way, address));
    if ((isFromUser || askers.length > 0) && (await hasPrivateCode(frame, way)))
      this.known.add(...(isFromUser ? [address] : []), ...askers);
    this.known.settle(address, ...way.askers);
    if (isWindow) await this.connect(page, address);
  }

  /** A download, or an answer without content, leaves the last page where it is. */
  private async endWithoutPage(request: Request): Promise<void> {
    const frame = findPage(request) && request.frame();
    const way = frame ? this.ways.get(frame) : this.windowWay;
    // Without an answer, nobody knows what the site has made of the code.
    if (way?.request !== request || way.hasArrived || !(await request.response())) return;
    way.hasArrived = true;
    const hasCode = way.addresses.some((one) => isForOneReader(one, one.replace(/[?#].*/, '')));
    if (hasCode && (await this.isFromUser(way, !frame?.parentFrame())))
      this.known.add(request.url(), ...listPassedOn(way, request.url()));
    this.known.settle(request.url(), ...way.askers);
  }

  /** Windows that can speak with each other share who the user is, also by what no address shows. */
  private async connect(page: Page, address: string): Promise<void> {
    const pair = [address, this.openers.get(page)?.url() ?? ''];
    if (!pair.every((one) => /^https?:/.test(one))) return;
    const isKnown = await Promise.all(pair.map((one) => this.known.isSure(one)));
    if (isKnown.includes(true)) this.known.add(...pair);
  }

  private async followWindow(page: Page, context: BrowserContext): Promise<void> {
    const frame = page.mainFrame();
    if (!this.ways.has(frame) && this.windowWay) this.ways.set(frame, this.windowWay);
    this.windowWay = undefined;
    // It opens only once its address has answered.
    void this.arrive(frame).catch(() => {});
    const opener = await page.opener();
    if (!opener || !(await canReachOpener(context, page))) return;
    this.openers.set(page, opener);
    await this.connect(page, page.url());
  }
}

/** Returns the addresses of other sites that remember a code, because it was passed on through them. */
const listPassedOn = ({ addresses }: Way, address: string): string[] =>
  addresses.filter((one) => getSite(one) !== getSite(address) && isForOneReader(one, ''));

/** Whether a page was opened with a code that it does not offer to everybody. */
async function hasPrivateCode(frame: Frame, { addresses, request }: Way): Promise<boolean> {
  const address = frame.url();
  // No request shows what stands behind "#".
  const own = [
    ...addresses.filter((one) => getSite(one) === getSite(address)),
    address.replace(/\?[^#]*/, ''),
  ];
  if (!own.some((one) => isForOneReader(one, ''))) return false;
  const publicAddress = await readPublicAddress(frame, request).catch(() => '');
  return own.some((one) => isForOneReader(one, publicAddress));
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

/** Returns the address under which search engines may list a page, if any. Only web pages name it. */
async function readPublicAddress(frame: Frame, request: Request): Promise<string> {
  const { 'x-robots-tag': rule = '' } = (await request.response())?.headers() ?? {};
  if (/noindex/i.test(rule)) return '';
  return evaluateIsolated(
    frame.locator('body'),
    ({ ownerDocument }) => {
      // The path of a file is its name.
      if (!/html/.test(ownerDocument.contentType)) return ownerDocument.URL.replace(/[?#].*/, '');
      if (ownerDocument.querySelector('meta[name=robots i][content*=noindex i]')) return '';
      return ownerDocument.querySelector<HTMLLinkElement>('link[rel=canonical]')?.href ?? '';
    },
    null,
    { timeout: PAGE_TIMEOUT_MS },
  );
}
