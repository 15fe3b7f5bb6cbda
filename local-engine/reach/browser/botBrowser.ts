import { join } from 'node:path';
import type { Download } from 'playwright-core';
import { notFound, Refusal } from '../../base/http/refusal';
import { languageOf, phrase } from '../../bot/turn/language';
import type { Workspace } from '../../context';
import { idleTimeOf, mayBrowse, wayOf } from './access';
import { Control } from './control';
import { Downloads } from './downloads';
import { type GivenFile, layOut } from './givenFiles';
import { ARTIFACTS, type BrowserWatcher, OpenBrowser, type Size } from './openBrowser';
import { Screencast } from './screencast';
import type { Tab, Tell } from './tab';
import { BLANK, describeDialog, describeStatus, tellTabs } from './tellState';
import { ThreadTabs } from './threadTabs';
import type { Line } from './viewer';
import { Viewers, type ViewersWatcher } from './viewers';

export const DESKTOP: Size = { width: 1280, height: 800 };
/** Has control for a person whose window does not show the browser yet. */
const NO_WINDOW = 'no window';
/** A browser that ends sooner was ended by its page, which is not opened again. */
const SOON = 60_000;
const READS_EVERY = 1000;

interface Borrower {
  threadId: string;
  signal: AbortSignal;
  /** A person has the browser, so the bot waits. */
  whenHeld: () => void;
}

/** The browser of one bot, whether it runs or sleeps, with all who use it. */
export class BotBrowser implements BrowserWatcher, ViewersWatcher {
  readonly viewers = new Viewers(this);
  readonly control = new Control(
    (id) => this.viewers.isHere(id),
    () => this.tellControl(),
  );
  readonly threads = new ThreadTabs(
    () => this.control.times,
    (threadId) => this.w.turns.of(threadId) !== undefined,
  );
  readonly downloads: Downloads;
  private readonly screencast = new Screencast((picture) => this.viewers.show(picture));
  private opening: Promise<OpenBrowser> | null = null;
  private browser: OpenBrowser | null = null;
  /** Until then its profile is not free. */
  private closing: Promise<void> | null = null;
  private size = DESKTOP;
  private reading?: NodeJS.Timeout;
  private openedAt = 0;
  private usedAt = 0;
  private lastUrl = '';

  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
    private readonly folder: string,
  ) {
    this.downloads = new Downloads(w, botId, ({ id, name: fileName, bytes: sizeBytes }) =>
      this.viewers.tell('download', { id, fileName, sizeBytes }),
    );
  }

  /** Whether there is a page to look at. One that sleeps comes back for whoever looks. */
  get hasPage(): boolean {
    return this.opening !== null || this.lastUrl !== '';
  }

  /** The running browser; it starts when somebody needs it. */
  open(): Promise<OpenBrowser> {
    this.usedAt = this.w.clock.now();
    this.opening ??= this.start();
    return this.opening;
  }

  watch(line: Line, { resume, size }: { resume?: string; size?: Size }): void {
    const viewer = this.viewers.open(line, resume);
    this.control.passOn(NO_WINDOW, viewer.id);
    const tell: Tell = (name, data) => viewer.tell(name, data);
    if (this.browser) {
      tellTabs(this.browser, tell);
      this.browser.active.tellRequests(tell);
    }
    if (!this.viewers.showLatest(viewer)) tell('waiting', { reason: 'starting' });
    this.watchedChanged();
    this.open()
      .then(() => size && this.resize(size))
      .catch(() => {});
  }

  /** Gives a person the browser, who has a minute to open a window of it; or takes it back, also from
   * somebody who has closed that window. */
  async hold(isWanted: boolean): Promise<boolean> {
    if (!isWanted) {
      this.control.release();
      return false;
    }
    await this.open();
    if (!this.control.take(NO_WINDOW)) return false;
    setTimeout(() => this.control.release(NO_WINDOW), SOON).unref();
    return true;
  }

  /** Lends the browser to a bot for one step, in the tab of its thread. */
  lend<Result>(
    { threadId, ...borrower }: Borrower,
    work: (browser: OpenBrowser, signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    return this.control.lend(borrower, async (signal) => {
      const browser = await this.open();
      if (!this.viewers.isWatched && this.size !== DESKTOP) await this.resize(DESKTOP);
      await this.threads.show(browser, threadId);
      return work(browser, signal);
    });
  }

  /** The page that a thread has seen, unless it may be another one by now. */
  findSeen(threadId: string): Tab | undefined {
    const isSeen = this.browser !== null && this.threads.isKnownTo(threadId);
    return isSeen ? this.threads.find(this.browser as OpenBrowser, threadId) : undefined;
  }

  /** Answers the page that asks for files; its request may be over by then. */
  async giveFiles(tab: Tab, files: GivenFile[], requestId?: string): Promise<void> {
    if (!tab.asksFor(requestId)) throw notFound('file_request');
    await tab.giveFiles(await layOut(join(this.folder, ARTIFACTS, 'given'), files));
  }

  async resize(size: Size): Promise<void> {
    this.size = size;
    await this.browser?.resize(size);
    this.tellStatus();
  }

  async restart(): Promise<void> {
    await this.close();
    await this.open();
  }

  /** Ends the browser when nobody uses it or may use it any more. */
  tidy(): void {
    this.viewers.beat();
    if (!this.browser) return;
    const now = this.w.clock.now();
    if (this.control.isLent) this.usedAt = now;
    const isIdle = now - this.usedAt > idleTimeOf(this.w);
    if (isIdle || !mayBrowse(this.w, this.botId)) void this.sleep();
  }

  async sleep(): Promise<void> {
    this.viewers.end({ asleep: true });
    await this.close();
  }

  /** The browser ends, and its pages with it. */
  async close(): Promise<void> {
    const browser = await this.opening?.catch(() => null);
    if (!browser) return;
    this.forget();
    this.closing = browser.close().catch(() => {});
    await this.closing;
  }

  tabsChanged(): void {
    const { browser } = this;
    if (!browser) return;
    const { url } = browser.active;
    this.lastUrl = url === BLANK ? '' : url;
    tellTabs(browser, this.tell);
    this.draw();
    this.tellControl();
  }

  watchedChanged(): void {
    this.draw();
    this.tellStatus();
    this.tellControl();
  }

  downloaded(download: Download): void {
    this.downloads.take(download);
  }

  left(id: string): void {
    this.control.release(id);
  }

  dialogChanged(): void {
    this.tellControl();
  }

  tell: Tell = (name, data) => this.viewers.tell(name, data);

  /** The browser is gone although nobody ended it. */
  ended(): void {
    if (!this.browser) return;
    if (Date.now() - this.openedAt < SOON) this.lastUrl = '';
    this.forget();
    const message = phrase(this.w, 'The browser has ended unexpectedly.');
    this.viewers.end({ message, retryable: true });
  }

  private async start(): Promise<OpenBrowser> {
    try {
      await this.closing;
      const options = {
        folder: this.folder,
        way: () => wayOf(this.w),
        locale: languageOf(this.w) === 'ru' ? 'ru-RU' : 'en-US',
        size: this.size,
      };
      const browser = await OpenBrowser.start(options, this);
      this.browser = browser;
      this.openedAt = Date.now();
      if (this.lastUrl) void browser.active.page.goto(this.lastUrl).catch(() => {});
      this.tabsChanged();
      this.watchedChanged();
      return browser;
    } catch (error) {
      this.opening = null;
      const isMeant = error instanceof Refusal;
      const message = isMeant ? error.message : phrase(this.w, 'The browser does not start.');
      if (!isMeant) console.error(error);
      this.viewers.end({ message });
      throw error;
    }
  }

  private forget(): void {
    this.opening = null;
    this.browser = null;
    this.threads.forget();
    this.draw();
  }

  /** Nothing is drawn while nobody looks. */
  private draw(): void {
    const tab = this.viewers.isWatched ? this.browser?.active : undefined;
    if (!tab) this.viewers.forgetPicture();
    this.screencast.draw(tab ?? null);
    clearInterval(this.reading);
    // Pages change their names without a sign.
    if (tab) this.reading = setInterval(() => void tab.readName(), READS_EVERY).unref();
  }

  private tellStatus(): void {
    const isOpen = this.browser !== null;
    this.tell('status', describeStatus(isOpen, this.screencast.isDrawing, this.size));
  }

  private tellControl(): void {
    const dialog = describeDialog(this.browser?.active.dialog);
    this.viewers.tellEach('control', (id) => ({ ...this.control.describe(id), dialog }));
  }
}
