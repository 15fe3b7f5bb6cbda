import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { BrowserContext, Page, Request } from 'playwright-core';
import { isSearchEngine } from './addressText';
import { findPage } from './browserProcess';
import { hasCode, hasSecret } from './secretAddress';
import { getSite, isLocalSite } from './site';

/** Stands for all sites. */
const ALL = '*';

/**
 * The sites on which the user of a browser may be known, for example because they have signed in.
 * The list is a file of the browser's profile and ends with it.
 */
export class KnownSites {
  private readonly file: string;
  private readonly sites: Set<string>;
  /** The last address that did not come from a public page. It may be short for a sign-in link. */
  givenAddress = '';

  /** `folder` is the browser's profile folder. It may not exist yet. */
  constructor(folder: string) {
    this.file = join(folder, 'known-sites');
    // Where people have signed in with a profile that has no list, nobody knows.
    const text = existsSync(this.file)
      ? readFileSync(this.file, 'utf8')
      : existsSync(folder) && ALL;
    this.sites = new Set(text ? text.split('\n') : []);
  }

  async has(address: string): Promise<boolean> {
    const site = getSite(address);
    // A page without an address acts in the name of the one that has opened it.
    const isKnown = site === '' || this.sites.has(ALL) || this.sites.has(site);
    return isKnown || isLocalSite(address);
  }

  add(...addresses: string[]): void {
    const { size } = this.sites;
    for (const address of addresses) if (/^https?:/.test(address)) this.sites.add(getSite(address));
    if (this.sites.size > size) this.save();
  }

  save(): void {
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 });
    writeFileSync(this.file, [...this.sites].join('\n'), { mode: 0o600 });
  }

  /** Whether a given address has led here, to another site. */
  private isFromGiven(request: Request): boolean {
    const site = getSite(request.url());
    for (let one = request.redirectedFrom(); one; one = one.redirectedFrom())
      if (one.url() === this.givenAddress) return getSite(one.url()) !== site;
    return false;
  }

  /**
   * Signing in through another site ends with a form or with a code in an address, to which that
   * site leads. So the user is then known there too. A plain link tells nobody who follows it.
   */
  watch(context: BrowserContext): void {
    /** The pages that can hear from the windows that they have opened. */
    const openers = new WeakMap<Page, Page>();
    const follow = async (request: Request) => {
      const address = request.url();
      const page = findPage(request);
      const opener = page && openers.get(page);
      // A window can also hand over a code that no address shows.
      if (opener && (await this.has(address))) this.add(opener.url());
      if (this.isFromGiven(request) && hasSecret(address)) this.add(address);
      if (request.method() === 'GET' && !hasCode(address)) return;
      const pages = page ? [page, ...(opener ? [opener] : [])] : context.pages();
      for (const source of listSources(request, pages))
        if (!isSearchEngine(source) && (await this.has(source))) this.add(address);
    };
    context.on('request', (request) => {
      if (request.isNavigationRequest()) void follow(request).catch(() => {});
    });
    const followWindow = async (page: Page) => {
      const address = page.url();
      const opener = await page.opener();
      if (!opener || !(await canReachOpener(context, page))) return;
      openers.set(page, opener);
      if (await this.has(address)) this.add(opener.url());
    };
    context.on('page', (page) => void followWindow(page).catch(() => {}));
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
function listSources(request: Request, pages: Page[]): string[] {
  const { origin, referer } = request.headers();
  const redirect = request.redirectedFrom()?.url();
  const named = [redirect, origin, referer].filter((one) => one && URL.canParse(one)) as string[];
  if (named.length > 0) return named;
  return pages
    .flatMap((one) => one.frames().map((frame) => frame.url()))
    .filter((url) => /^https?:/.test(url));
}
