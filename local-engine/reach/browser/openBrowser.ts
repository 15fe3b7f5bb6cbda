import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { BrowserContext, Download, Page } from 'playwright-core';
import { Refusal } from '../../base/http/refusal';
import { Gate } from './gate';
import { Holding } from './holding';
import { findChromium, quietBrowser } from './installed.mjs';
import { prepareProfile } from './profile';
import type { Way } from './reach';
import { Tab, type TabWatcher } from './tab';

export interface Size {
  width: number;
  height: number;
}

export interface BrowserOptions {
  /** The folder of the profile. */
  folder: string;
  way: () => Way;
  locale: string;
  size: Size;
}

export interface BrowserWatcher extends TabWatcher {
  downloaded(download: Download): void;
  /** The browser has ended, wanted or not. */
  ended(): void;
}

/** In the folder of the profile: files on their way into a page or out of it. */
export const ARTIFACTS = 'artifacts';

const MOST_TABS = 30;

async function launch({ folder, locale, size }: BrowserOptions, proxy: string) {
  const executablePath = findChromium();
  if (!executablePath) throw new Refusal(404, 'no_browser', 'There is no browser here.');
  prepareProfile(folder);
  const artifactsDir = join(folder, ARTIFACTS);
  rmSync(artifactsDir, { recursive: true, force: true });
  // Large, and needed only here.
  const { chromium } = await import('playwright-core');
  return chromium.launchPersistentContext(folder, {
    executablePath,
    headless: true,
    // For the system's own administrator it does not work.
    chromiumSandbox: process.getuid?.() !== 0,
    // The engine ends its browsers itself, each in peace.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    artifactsDir,
    viewport: size,
    locale,
    colorScheme: null,
    args: [
      ...quietBrowser,
      // People watch on sharp displays. Pages and clicks go on counting in their own pixels.
      '--force-device-scale-factor=2',
      `--proxy-server=${proxy}`,
      // Otherwise this computer's own addresses would be asked without the proxy.
      '--proxy-bypass-list=<-loopback>',
      // Calls from page to page would find ways around it.
      '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    ],
  });
}

/** A running browser and its tabs, of which one is shown. */
export class OpenBrowser {
  /** In the order in which they were opened. */
  tabs: Tab[] = [];
  private readonly known = new Map<Page, Promise<Tab>>();
  private shown: Tab | null = null;
  private count = 0;
  private isClosing = false;
  readonly holding: Holding;

  private constructor(
    private readonly context: BrowserContext,
    readonly gate: Gate,
    private size: Size,
    private readonly watcher: BrowserWatcher,
  ) {
    this.holding = new Holding(context);
  }

  static async start(options: BrowserOptions, watcher: BrowserWatcher): Promise<OpenBrowser> {
    const gate = await Gate.open(options.way);
    try {
      const context = await launch(options, gate.address);
      const browser = new OpenBrowser(context, gate, options.size, watcher);
      await browser.begin();
      return browser;
    } catch (error) {
      gate.close();
      throw error;
    }
  }

  get active(): Tab {
    if (!this.shown) throw new Refusal(409, 'no_page', 'The browser has no page open.');
    return this.shown;
  }

  find(id: string | undefined): Tab | undefined {
    return this.tabs.find((tab) => tab.id === id);
  }

  async openTab(): Promise<Tab> {
    return this.add(await this.context.newPage());
  }

  /** A browser ends with its last page, so another one opens first. */
  async closePage(page: Page): Promise<void> {
    if (this.tabs.every((tab) => tab.page === page)) await this.openTab();
    await page.close();
  }

  async show(tab: Tab): Promise<void> {
    this.shown = tab;
    this.watcher.tabsChanged();
    await Promise.all([tab.page.bringToFront(), tab.page.setViewportSize(this.size)]);
  }

  async resize(size: Size): Promise<void> {
    this.size = size;
    await this.active.page.setViewportSize(size);
  }

  async close(): Promise<void> {
    this.isClosing = true;
    // A browser that closes could send what waits for a yes.
    await this.holding.drop();
    await this.context.close();
  }

  private async begin(): Promise<void> {
    this.context.on('close', () => {
      this.isClosing = true;
      this.gate.close();
      this.watcher.ended();
    });
    this.context.on('page', (page) => void this.add(page).catch(() => {}));
    const [first] = this.context.pages();
    await (first ? this.add(first) : this.openTab());
  }

  /** Takes a page in, whether somebody asked for it or another page has opened it. */
  private add(page: Page): Promise<Tab> {
    const known = this.known.get(page);
    if (known) return known;
    this.count += 1;
    const opening = Tab.open(`t${this.count}`, this.context, page, this.watcher).then(
      async (tab) => {
        this.tabs.push(tab);
        page.on('download', (download) => this.watcher.downloaded(download));
        if (this.tabs.length > MOST_TABS) await page.close();
        else await this.show(tab);
        return tab;
      },
    );
    this.known.set(page, opening);
    page.on('close', () => void this.drop(page).catch(() => {}));
    // Nothing can be done with it any more.
    page.on('crash', () => void this.closePage(page).catch(() => {}));
    return opening;
  }

  private async drop(page: Page): Promise<void> {
    this.known.delete(page);
    this.tabs = this.tabs.filter((tab) => tab.page !== page);
    if (this.isClosing) return;
    if (this.shown?.page !== page) return this.watcher.tabsChanged();
    const next = this.tabs.at(-1);
    await (next ? this.show(next) : this.openTab());
  }
}
