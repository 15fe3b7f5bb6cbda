import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Download } from 'playwright-core';
import { ApiError, notFound } from '../../base/http/apiError';
import { languageOf, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { readFileLimits } from '../../workspaces/files/files';
import { listOpenRequests } from '../../workspaces/threads/userRequests';
import { BrowserControl } from './browserControl';
import { BLANK_PAGE, describeDialog, describeStatus, emitTabs } from './browserEvents';
import { canUseBrowser, readEgressPolicy, readIdleTimeout } from './browserSettings';
import { Downloads } from './downloads';
import { evaluateInFrames } from './evaluateIsolated';
import { KnownSites } from './knownSites';
import { LastPage } from './lastPage';
import {
  ARTIFACTS_FOLDER,
  type BrowserListener,
  OpenBrowser,
  type ViewportSize,
} from './openBrowser';
import { normalizeSpaces } from './page/dom';
import type { PageLink } from './page/links';
import { type PageUpload, savePageUploads } from './pageUploads';
import { ReadLinks } from './readLinks';
import { Screencast } from './screencast';
import { SignInWays } from './signInWays';
import { SiteRecords } from './siteRecords';
import type { EmitEvent, Tab } from './tab';
import { ThreadTabs } from './threadTabs';
import { UnreadTexts } from './unreadTexts';
import type { ViewerConnection } from './viewer';
import { Viewers, type ViewersListener } from './viewers';

export const DESKTOP: ViewportSize = { width: 1280, height: 800 };
/**
 * If the browser ends this soon after its start, its last page probably crashed it, so that page
 * is not opened again.
 */
const CRASH_WINDOW_MS = 60_000;
/**
 * The start of the browser waits no longer than this for the last page; a slower page goes on
 * loading.
 */
const RESTORE_TIMEOUT_MS = 3000;

const restorePage = ({ active: { page } }: OpenBrowser, url: string): Promise<unknown> =>
  Promise.race([page.goto(url, { waitUntil: 'commit' }).catch(() => {}), wait(RESTORE_TIMEOUT_MS)]);

interface BotStepOptions {
  threadId: string;
  /** Whether the step belongs to the tab of the conversation, whatever people have done since. */
  isAgreed: boolean;
  signal: AbortSignal;
  /** Called when the step has to wait because a person controls the browser. */
  whenHeld: () => void;
  /** Called with the reason when the browser cannot start yet because too many others are in use. */
  whenFull: (reason: string) => void;
}

export class BotBrowser implements BrowserListener, ViewersListener {
  readonly viewers = new Viewers(this);
  readonly control = new BrowserControl(
    (id) => this.viewers.isConnected(id),
    () => this.emitControl(),
  );
  readonly threadTabs = new ThreadTabs(
    () => this.control.takeoverCount,
    (threadId) =>
      this.w.turns.get(threadId) !== undefined || listOpenRequests(this.w, threadId).length > 0,
  );
  /** Set while a bot step waits until the browser is open. */
  whenFull?: BotStepOptions['whenFull'];
  readonly knownSites: KnownSites;
  readonly signInWays: SignInWays;
  readonly unread: UnreadTexts;
  /** For what a site has asked to sign in, a line each, until the user has agreed to that. */
  readonly freePresses: SiteRecords<string>;
  readonly readLinks = new ReadLinks();
  readonly downloads: Downloads;
  private readonly screencast = new Screencast((picture) => this.viewers.show(picture));
  private starting: Promise<OpenBrowser> | null = null;
  private browser: OpenBrowser | null = null;
  /** Resolves once the previous browser process has released the profile. */
  private closing: Promise<void> | null = null;
  private size = DESKTOP;
  private openedAt = 0;
  private lastUsedAt = 0;
  private readonly lastPage: LastPage;

  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
    private readonly folder: string,
  ) {
    this.lastPage = new LastPage(folder);
    this.knownSites = new KnownSites(folder);
    this.signInWays = new SignInWays(this.knownSites);
    this.unread = new UnreadTexts(folder);
    this.freePresses = new SiteRecords(join(folder, 'free-presses'));
    this.downloads = new Downloads(w, botId, ({ id, name: fileName, bytes: sizeBytes }) =>
      this.viewers.broadcast('download', { id, fileName, sizeBytes }),
    );
  }

  /** Whether there is a page to show. A sleeping browser restores its page for a viewer. */
  get hasPage(): boolean {
    return this.starting !== null || this.lastPage.url !== '';
  }

  get isOpen(): boolean {
    return this.browser !== null;
  }

  open(): Promise<OpenBrowser> {
    this.lastUsedAt = this.w.clock.now();
    this.starting ??= this.start();
    return this.starting;
  }

  watch(
    connection: ViewerConnection,
    { resume, size }: { resume?: string; size?: ViewportSize },
  ): void {
    const viewer = this.viewers.connect(connection, resume);
    this.control.claimReservation(viewer.id);
    const emit: EmitEvent = (name, data) => viewer.send(name, data);
    if (this.browser) {
      emitTabs(this.browser, emit);
      this.browser.active.emitOpenRequests(emit);
    }
    if (!this.viewers.showLatest(viewer)) emit('waiting', { reason: 'starting' });
    this.onWatchedChange();
    this.open()
      .then(() => size && this.resize(size))
      .catch(() => {});
  }

  /**
   * Gives a person control before a window shows the browser, or ends any person's control.
   * Returns false if another person has control.
   */
  async setPersonControl(isTaking: boolean): Promise<boolean> {
    if (!isTaking) {
      this.control.release();
      return false;
    }
    this.requirePersonMayAct();
    // Control is taken before the browser starts, so that no bot step begins in between.
    if (!this.control.reserve()) return false;
    await this.open().catch((error) => {
      this.control.release();
      throw error;
    });
    return true;
  }

  /** Throws if the browser runs on the computer of somebody else, who only lets guests look at pages. */
  requirePersonMayAct(): void {
    if (this.w.callbacks.getBrowserAccess(this.w, this.botId) !== 'act')
      throw new ApiError(403, 'only_looks', 'The owner of this bot only lets you look at pages.');
  }

  /** Runs one step of a bot in the tab of its thread, as soon as no person controls the browser. */
  runBotStep<Result>(
    { threadId, isAgreed, whenFull, ...options }: BotStepOptions,
    work: (browser: OpenBrowser, signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    return this.control.runBotStep(options, async (signal) => {
      this.whenFull = whenFull;
      const browser = await this.open().finally(() => {
        this.whenFull = undefined;
      });
      // With another size, a page can draw a view of its own, without what a person has written.
      if (this.size !== DESKTOP && !this.viewers.isWatched) {
        const areHeld = await Promise.all(browser.tabs.map((tab) => this.holdsDraft(tab)));
        if (!areHeld.includes(true)) await this.resize(DESKTOP);
      }
      await this.threadTabs.show(browser, threadId, isAgreed);
      return work(browser, signal);
    });
  }

  /**
   * Returns the tab that the bot last read in this thread, unless a person has used the browser
   * since.
   */
  findSeenTab(threadId: string): Tab | undefined {
    const isSeen = this.browser !== null && this.threadTabs.isUnchangedFor(threadId);
    return isSeen ? this.threadTabs.find(this.browser as OpenBrowser, threadId) : undefined;
  }

  /** Returns the tab of a conversation, also if a person has used it since. */
  findTab(threadId: string): Tab | undefined {
    return this.browser ? this.threadTabs.find(this.browser, threadId) : undefined;
  }

  /** Whether a page holds what a person has written or chosen, who may want to go on with it. */
  async holdsDraft({ page, url, hasDraft }: Tab): Promise<boolean> {
    if (!hasDraft) return false;
    const own = this.unread.list(url).map(([, value]) => normalizeSpaces(value));
    const read = evaluateInFrames(
      page,
      (_, texts, script) => [script.isFilledIn(script.saysSearch, texts)],
      own,
    );
    // A page that does not answer may hold something.
    return (await read.catch(() => [true])).includes(true);
  }

  async uploadFiles(tab: Tab, files: PageUpload[], requestId?: string): Promise<void> {
    if (!tab.files.isWaiting(requestId)) throw notFound('file_request');
    await tab.files.choose(
      await savePageUploads(join(this.folder, ARTIFACTS_FOLDER, 'given'), files),
    );
  }

  async resize(size: ViewportSize): Promise<void> {
    this.size = size;
    await this.browser?.resize(size);
    this.emitStatus();
  }

  async restart(): Promise<void> {
    await this.close();
    await this.open();
  }

  closeIfIdle(): void {
    this.viewers.sendHeartbeats();
    if (!this.browser) return;
    void this.browser.process.endIfStuck();
    const now = this.w.clock.now();
    const { control, viewers, threadTabs } = this;
    // After a yes, the bot goes on in the page as it is.
    if (control.isBotActive || control.isHeld || viewers.isWatched || threadTabs.isNeeded)
      this.lastUsedAt = now;
    const isIdle = now - this.lastUsedAt > readIdleTimeout(this.w);
    if (isIdle || !canUseBrowser(this.w, this.botId)) void this.sleep();
  }

  async sleep(): Promise<void> {
    this.viewers.disconnectAll({ asleep: true });
    await this.close();
  }

  async close(): Promise<void> {
    const browser = await this.starting?.catch(() => null);
    if (browser) {
      this.reset();
      this.closing = browser.close().catch(() => {});
    }
    // An earlier call may still be closing the browser.
    await this.closing;
  }

  onTabsChange(): void {
    const { browser } = this;
    if (!browser) return;
    const { url } = browser.active;
    this.lastPage.url = url === BLANK_PAGE ? '' : url;
    emitTabs(browser, this.emit);
    this.updateScreencast();
    this.emitControl();
  }

  onWatchedChange(): void {
    this.updateScreencast();
    this.emitStatus();
    this.emitControl();
  }

  onDownload(download: Download): void {
    this.downloads.add(download);
  }

  onLinksRead = (links: PageLink[]): Promise<void> => this.readLinks.add(links);

  /** Where a person has control, they may sign in, also in a frame. */
  onPress(address: string, tab: Tab): void {
    if (!this.control.isHeld) return;
    this.knownSites.add(address);
    this.browser?.outdateOthers(tab);
  }

  onWrite(tab: Tab): void {
    if (this.control.isHeld) tab.hasDraft = true;
  }

  onViewerLeft(id: string): void {
    this.control.release(id);
  }

  onDialogChange(tab: Tab): void {
    void this.browser?.fit(tab).catch(() => {});
    this.emitControl();
  }

  emit: EmitEvent = (name, data) => this.viewers.broadcast(name, data);

  /** Handles a browser process that ended unexpectedly. */
  onClosed(): void {
    if (!this.browser) return;
    if (Date.now() - this.openedAt < CRASH_WINDOW_MS) this.lastPage.url = '';
    this.reset();
    const message = translate(this.w, 'The browser closed unexpectedly.');
    this.viewers.disconnectAll({ message, retryable: true });
  }

  private async start(): Promise<OpenBrowser> {
    try {
      await this.closing;
      const options = {
        folder: this.folder,
        getEgressPolicy: () => readEgressPolicy(this.w, this.botId),
        readDownloadLimits: () => readFileLimits(this.w),
        locale: languageOf(this.w) === 'ru' ? 'ru-RU' : 'en-US',
        size: this.size,
        knownSites: this.knownSites,
        signInWays: this.signInWays,
      };
      const browser = await OpenBrowser.start(options, this);
      this.browser = browser;
      this.openedAt = Date.now();
      // Waits for the last page, because a second navigation at the same time would cancel one of
      // them.
      if (this.lastPage.url) await restorePage(browser, this.lastPage.url);
      this.onTabsChange();
      this.onWatchedChange();
      return browser;
    } catch (error) {
      this.starting = null;
      const isRefusal = error instanceof ApiError;
      const message = isRefusal ? error.message : translate(this.w, 'The browser does not start.');
      if (!isRefusal) console.error(error);
      this.viewers.disconnectAll({ message });
      throw error;
    }
  }

  private reset(): void {
    this.starting = null;
    this.browser = null;
    this.threadTabs.clear();
    this.updateScreencast();
  }

  private updateScreencast(): void {
    const tab = this.viewers.isWatched ? this.browser?.active : undefined;
    if (!tab) this.viewers.clearPicture();
    this.screencast.setTab(tab ?? null);
  }

  private emitStatus(): void {
    this.emit('status', describeStatus(this.isOpen, this.screencast.isActive, this.size));
  }

  private emitControl(): void {
    const { active } = this.browser ?? {};
    const { url = '' } = active ?? {};
    if (this.control.isHeld) this.knownSites.add(url);
    if (this.control.isHeld && active) active.agreed = null;
    if (this.viewers.isWatched) this.knownSites.noteSeen(url);
    const dialog = describeDialog(this.w, this.browser?.active.dialog);
    this.viewers.sendToEach('control', (id) => ({ ...this.control.describe(id), dialog }));
  }
}
