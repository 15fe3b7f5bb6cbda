import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Download } from 'playwright-core';
import { notFound, Refusal } from '../../base/http/refusal';
import { languageOf, phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { idleTimeOf, mayBrowse, wayOf } from './access';
import { Control } from './control';
import { Downloads } from './downloads';
import { type GivenFile, layOut } from './givenFiles';
import type { Holding } from './holding';
import { LastPage } from './lastPage';
import { ARTIFACTS, type BrowserWatcher, OpenBrowser, type Size } from './openBrowser';
import { Screencast } from './screencast';
import type { Tab, Tell } from './tab';
import { BLANK, describeDialog, describeStatus, tellTabs } from './tellState';
import { ThreadTabs } from './threadTabs';
import type { Line } from './viewer';
import { Viewers, type ViewersWatcher } from './viewers';

export const DESKTOP: Size = { width: 1280, height: 800 };
/** A browser that ends sooner was ended by its page, which is not opened again. */
const SOON = 60_000;
/** A page that takes longer to begin comes while the browser is in use. */
const BEGINS_WITHIN = 3000;

const comeBack = ({ active: { page } }: OpenBrowser, url: string): Promise<unknown> =>
  Promise.race([page.goto(url, { waitUntil: 'commit' }).catch(() => {}), wait(BEGINS_WITHIN)]);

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
    () => {
      if (this.control.isHeld) this.browser?.holding.free();
      this.tellControl();
    },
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
  private openedAt = 0;
  private usedAt = 0;
  private readonly last: LastPage;

  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
    private readonly folder: string,
  ) {
    this.last = new LastPage(folder);
    this.downloads = new Downloads(w, botId, ({ id, name: fileName, bytes: sizeBytes }) =>
      this.viewers.tell('download', { id, fileName, sizeBytes }),
    );
  }

  /** Whether there is a page to look at. One that sleeps comes back for whoever looks. */
  get hasPage(): boolean {
    return this.opening !== null || this.last.url !== '';
  }

  get isOpen(): boolean {
    return this.browser !== null;
  }

  /** The running browser; it starts when somebody needs it. */
  open(): Promise<OpenBrowser> {
    this.usedAt = this.w.clock.now();
    this.opening ??= this.start();
    return this.opening;
  }

  watch(line: Line, { resume, size }: { resume?: string; size?: Size }): void {
    const viewer = this.viewers.open(line, resume);
    this.control.welcome(viewer.id);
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

  /** Gives a person the browser before a window shows it; or takes it back, also from somebody who
   * has closed that window. */
  async hold(isWanted: boolean): Promise<boolean> {
    if (!isWanted) {
      this.control.release();
      return false;
    }
    // Taken first, so that no bot gets in between while the browser starts.
    if (!this.control.takeAhead()) return false;
    await this.open().catch((error) => {
      this.control.release();
      throw error;
    });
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

  /** What keeps back what pages want to send away, while the browser runs. */
  get holding(): Holding | undefined {
    return this.browser?.holding;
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
    if (this.control.isLent || this.control.isHeld || this.viewers.isWatched) this.usedAt = now;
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
    if (browser) {
      this.forget();
      this.closing = browser.close().catch(() => {});
    }
    // Perhaps it was falling asleep already.
    await this.closing;
  }

  tabsChanged(): void {
    const { browser } = this;
    if (!browser) return;
    const { url } = browser.active;
    this.last.url = url === BLANK ? '' : url;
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
    if (Date.now() - this.openedAt < SOON) this.last.url = '';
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
      // Another address that is asked for meanwhile would cross the way of this one.
      if (this.last.url) await comeBack(browser, this.last.url);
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
  }

  private tellStatus(): void {
    this.tell('status', describeStatus(this.isOpen, this.screencast.isDrawing, this.size));
  }

  private tellControl(): void {
    const dialog = describeDialog(this.browser?.active.dialog);
    this.viewers.tellEach('control', (id) => ({ ...this.control.describe(id), dialog }));
  }
}
