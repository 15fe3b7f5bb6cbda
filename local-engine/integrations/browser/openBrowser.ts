import { rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContext, Download, Page } from 'playwright-core';
import { ApiError } from '../../base/http/apiError';
import { letOthersPass } from '../../base/letOthersPass';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { EgressPolicy } from './blockedAddresses';
import { BrowserProcess, forgetLargeRequest } from './browserProcess';
import { prepareProfile } from './browserProfile';
import { BrowserProxy } from './browserProxy';
import { registerIsolatedEngine } from './evaluateIsolated';
import { findChromium, headlessSwitches } from './findChromium.mjs';
import type { KnownSites } from './knownSites';
import { type DownloadLimits, limitDownloads } from './limitDownloads';
import type { SignInWays } from './signInWays';
import { getSite } from './site';
import { Tab, type TabListener } from './tab';

export interface ViewportSize {
  width: number;
  height: number;
}

export interface BrowserOptions {
  folder: string;
  getEgressPolicy: () => EgressPolicy;
  readDownloadLimits: () => DownloadLimits;
  locale: string;
  size: ViewportSize;
  knownSites: KnownSites;
  signInWays: SignInWays;
}

export interface BrowserListener extends TabListener {
  onDownload(download: Download): void;
  /** Called whenever the browser has closed, also after `close()`. */
  onClosed(): void;
}

/** Subfolder of the profile for downloads and uploads in progress. */
export const ARTIFACTS_FOLDER = 'artifacts';

const MAX_TABS = 30;
/** How long a step waits for the windows that its page has asked for. */
const WINDOW_TIMEOUT_MS = scaleTimeout(5000);

const requireLibrary = createRequire(import.meta.url);

async function launch({ folder, locale, size, knownSites }: BrowserOptions, proxy: string) {
  const executablePath = findChromium();
  if (!executablePath) throw new ApiError(404, 'no_browser', 'There is no browser here.');
  prepareProfile(folder);
  knownSites.save();
  const artifactsDir = join(folder, ARTIFACTS_FOLDER);
  // A crashed browser may still hold a file. It must not keep the next one from starting.
  await rm(artifactsDir, { recursive: true, force: true, maxRetries: 3 }).catch(console.error);
  // Loaded on demand, because it is large. `import()` would block the engine half as long again.
  // It is loaded in two parts, so that others are answered in between.
  requireLibrary('playwright-core/lib/utilsBundle');
  await letOthersPass(50);
  const { chromium }: typeof import('playwright-core') = requireLibrary('playwright-core');
  await letOthersPass(50);
  await registerIsolatedEngine();
  return chromium.launchPersistentContext(folder, {
    executablePath,
    headless: true,
    // Chromium's sandbox does not work for root.
    chromiumSandbox: process.getuid?.() !== 0,
    // The engine closes its browsers itself, so that they can store their data.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    artifactsDir,
    viewport: size,
    locale,
    colorScheme: null,
    // Keeps Chrome's limit for pages that change their address without end. Each change is an event
    // here.
    ignoreDefaultArgs: ['--disable-ipc-flooding-protection'],
    args: [
      ...headlessSwitches,
      // Keeps the cookies of a session while the browser sleeps. `prepareProfile` forgets the tabs.
      '--restore-last-session',
      // Takes sharp pictures for high-resolution displays. Page and mouse coordinates stay in CSS
      // pixels.
      '--force-device-scale-factor=2',
      `--proxy-server=${proxy}`,
      // Without this, Chrome would bypass the proxy for addresses of this computer.
      '--proxy-bypass-list=<-loopback>',
      // Otherwise WebRTC connections would bypass the proxy.
      '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    ],
  });
}

export class OpenBrowser {
  /** Sorted by the time of opening. */
  tabs: Tab[] = [];
  private readonly tabsByPage = new Map<Page, Promise<Tab>>();
  private activeTab: Tab | null = null;
  /** The tab that stays the shown one, whatever pages open, because a bot acts in it. */
  private keptTab: Tab | null = null;
  private tabCount = 0;
  private isClosing = false;

  private constructor(
    private readonly context: BrowserContext,
    readonly process: BrowserProcess,
    readonly proxy: BrowserProxy,
    private size: ViewportSize,
    private readonly listener: BrowserListener,
  ) {}

  static async start(options: BrowserOptions, watcher: BrowserListener): Promise<OpenBrowser> {
    const proxy = await BrowserProxy.open(options.getEgressPolicy);
    try {
      const context = await launch(options, proxy.address);
      const browserProcess = await BrowserProcess.find(context);
      options.signInWays.watch(context);
      limitDownloads(context, join(options.folder, ARTIFACTS_FOLDER), options.readDownloadLimits);
      const browser = new OpenBrowser(context, browserProcess, proxy, options.size, watcher);
      await browser.attach();
      return browser;
    } catch (error) {
      proxy.close();
      throw error;
    }
  }

  get active(): Tab {
    if (!this.activeTab) throw new ApiError(409, 'no_page', 'The browser has no page open.');
    return this.activeTab;
  }

  find(id: string | undefined): Tab | undefined {
    return this.tabs.find((tab) => tab.id === id);
  }

  /**
   * Call it when a tab has loaded a page, or something is pressed there. The others still show how their
   * site was before, and it may keep for all of them which basket or contract is open.
   */
  outdateOthers(changed: Tab): void {
    const site = getSite(changed.page.url());
    for (const tab of this.tabs)
      if (tab !== changed && getSite(tab.page.url()) === site) tab.isOutdated = true;
  }

  async openTab(): Promise<Tab> {
    return this.addPage(await this.context.newPage());
  }

  /** The browser would exit with its last page, so a new tab is opened first. */
  async closePage(page: Page): Promise<void> {
    if (this.tabs.every((tab) => tab.page === page)) await this.openTab();
    await page.close();
  }

  async show(tab: Tab): Promise<void> {
    this.activeTab = tab;
    this.listener.onTabsChange();
    await Promise.all([tab.page.bringToFront(), this.fit(tab)]);
  }

  /**
   * Acts in a tab. Afterwards a new tab is shown, unless the first one has loaded another page: then
   * the action has led there, and the page has opened the new tab by itself.
   */
  async actIn<Result>(tab: Tab, act: () => Promise<Result>): Promise<Result> {
    const earlier = [...this.tabs];
    const { documentId } = tab;
    const { openingCount } = this;
    this.keptTab = tab;
    try {
      if (this.activeTab !== tab) await this.show(tab);
      return await act();
    } finally {
      await this.waitForWindows(tab, openingCount);
      this.keptTab = null;
      const opened = this.tabs.findLast((one) => !earlier.includes(one));
      const isUnchanged = this.activeTab === tab && tab.documentId === documentId;
      if (opened && isUnchanged) await this.show(opened).catch(() => {});
    }
  }

  /** How many pages are not yet tabs. */
  private get openingCount(): number {
    return this.tabsByPage.size - this.tabs.length;
  }

  /** A window opens only once its address has answered. */
  private async waitForWindows(tab: Tab, earlierCount: number): Promise<void> {
    const deadline = performance.now() + WINDOW_TIMEOUT_MS;
    const isWaiting = () => tab.awaitedWindows > 0 || this.openingCount > earlierCount;
    while (isWaiting() && !tab.dialog && performance.now() < deadline) await wait(50);
    tab.awaitedWindows = 0;
  }

  async resize(size: ViewportSize): Promise<void> {
    this.size = size;
    await this.fit(this.active);
  }

  /** A page that asks something does not react until it has an answer. */
  async fit({ dialog, page }: Tab): Promise<void> {
    const { width, height } = page.viewportSize() ?? {};
    const hasSize = width === this.size.width && height === this.size.height;
    if (!dialog && !hasSize) await page.setViewportSize(this.size);
  }

  async close(): Promise<void> {
    this.isClosing = true;
    await this.context.close();
  }

  private async attach(): Promise<void> {
    this.context.on('close', () => {
      this.isClosing = true;
      this.proxy.close();
      this.listener.onClosed();
    });
    this.context.on('page', (page) => void this.addPage(page).catch(() => {}));
    this.context.on('request', forgetLargeRequest);
    const [first] = this.context.pages();
    await (first ? this.addPage(first) : this.openTab());
  }

  /** Adds a page as a tab, whether the engine or another page has opened it. */
  private addPage(page: Page): Promise<Tab> {
    const existing = this.tabsByPage.get(page);
    if (existing) return existing;
    this.tabCount += 1;
    const opening = Tab.open(`t${this.tabCount}`, this.context, page, this.listener).then(
      async (tab) => {
        // A window of signing in may close at once. It would stay the shown tab for ever.
        if (page.isClosed()) throw new ApiError(409, 'no_page', 'The page was closed.');
        this.tabs.push(tab);
        this.outdateOthers(tab);
        page.on('domcontentloaded', () => this.outdateOthers(tab));
        page.on('download', (download) => this.listener.onDownload(download));
        if (this.tabs.length > MAX_TABS) await page.close();
        else if (this.find(this.keptTab?.id)) this.listener.onTabsChange();
        else await this.show(tab);
        return tab;
      },
    );
    this.tabsByPage.set(page, opening);
    page.on('close', () => void this.removePage(page).catch(() => {}));
    // A crashed page cannot be used any more.
    page.on('crash', () => void this.closePage(page).catch(() => {}));
    return opening;
  }

  private async removePage(page: Page): Promise<void> {
    this.tabsByPage.delete(page);
    this.tabs = this.tabs.filter((tab) => tab.page !== page);
    if (this.isClosing) return;
    if (this.activeTab?.page !== page) return this.listener.onTabsChange();
    const next = this.tabs.at(-1);
    await (next ? this.show(next) : this.openTab());
  }
}
