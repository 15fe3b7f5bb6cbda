import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { notFound } from '../../base/http/apiError';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { BotBrowser } from './botBrowser';
import type { OpenBrowser } from './openBrowser';
import type { LoginPart } from './tab';

const CLEANUP_INTERVAL_MS = 15_000;
const CLOSE_TIMEOUT_MS = 5000;

const PLACE_CHECK_INTERVAL_MS = 500;
/** A bot that is working may soon need its page again. */
const KEPT_WHILE_WORKING_MS = 2 * 60_000;

/** A browser that starts as soon as its account has a place for it. */
class QueuedBrowser extends BotBrowser {
  isStarting = false;
  usedAt = 0;
  private opening: Promise<OpenBrowser> | null = null;

  constructor(
    readonly owner: Workspace,
    readonly id: string,
    folder: string,
    private readonly takePlace: (browser: QueuedBrowser) => Promise<void>,
  ) {
    super(owner, id, folder);
  }

  override get hasPage(): boolean {
    return this.opening !== null || super.hasPage;
  }

  override open(): Promise<OpenBrowser> {
    this.usedAt = this.owner.clock.now();
    if (this.isOpen) return super.open();
    this.opening ??= this.takePlace(this)
      .then(() => super.open())
      .finally(() => {
        this.opening = null;
        this.isStarting = false;
      });
    return this.opening;
  }

  /** Whether nobody would miss the browser if it slept. Its next use opens the last page again. */
  get isIdle(): boolean {
    const { control, owner, id, usedAt } = this;
    if (!this.isOpen || control.isBotActive || control.isHeld) return false;
    const isWorking = owner.turns.listByBot(id).length > 0;
    return !isWorking || owner.clock.now() - usedAt > KEPT_WHILE_WORKING_MS;
  }
}

/** The browsers of all bots. Each bot has at most one, with its own profile. */
export class Browsers {
  /** Up to which part lent logins were sent, by their `SentLogin.key`. */
  readonly sentLogins = new Map<string, LoginPart>();
  private readonly all = new Map<string, QueuedBrowser>();
  /** Those that wait for a place, in their order. */
  private readonly waiting = new Set<QueuedBrowser>();
  private readonly cleanupTimer = setInterval(() => this.closeIdle(), CLEANUP_INTERVAL_MS).unref();

  constructor(
    private readonly folder: string,
    /** Each browser needs hundreds of megabytes, so an account has only a few open at once. */
    private readonly maxOpen = 5,
  ) {}

  getOrCreate(w: Workspace, botId: string): BotBrowser {
    const existing = this.all.get(botId);
    if (existing) return existing;
    // The browser stays open after the request that opens it, so it uses the account's last
    // language instead of the request's.
    const browser = new QueuedBrowser(
      { ...w, language: undefined },
      botId,
      join(this.folder, botId),
      (one) => this.takePlace(one),
    );
    this.all.set(botId, browser);
    return browser;
  }

  find(botId: string): BotBrowser | undefined {
    return this.all.get(botId);
  }

  closeIdle(): void {
    for (const browser of this.all.values()) browser.closeIfIdle();
  }

  /** Puts an idle browser to sleep if there is no free place, or waits until one is idle. */
  private async takePlace(browser: QueuedBrowser): Promise<void> {
    const { owner, id, viewers } = browser;
    const isSibling = (one: QueuedBrowser) => one.owner.accountId === owner.accountId;
    this.waiting.add(browser);
    try {
      while (true) {
        const siblings = [...this.all.values()].filter(isSibling);
        const open = siblings.filter(({ isOpen, isStarting }) => isOpen || isStarting);
        const isNext = [...this.waiting].find(isSibling) === browser;
        if (isNext && open.length < this.maxOpen) break;
        const [idle] = open
          .filter(({ isIdle }) => isIdle)
          .toSorted(
            (one, other) =>
              Number(one.viewers.isWatched) - Number(other.viewers.isWatched) ||
              Number(one.threadTabs.isNeeded) - Number(other.threadTabs.isNeeded) ||
              one.usedAt - other.usedAt,
          );
        if (isNext && idle) await idle.sleep();
        else {
          const text =
            'Other browsers are in use right now ({count}). This one opens as soon as one of them is free.';
          const message = translate(owner, text, { count: open.length });
          // Their windows show the message and connect again by themselves.
          viewers.disconnectAll({ message, retryable: true });
          browser.whenFull?.(message);
          await wait(PLACE_CHECK_INTERVAL_MS, null, { ref: false });
        }
        owner.shutdownSignal.throwIfAborted();
        if (this.all.get(id) !== browser) throw notFound('bot');
      }
      browser.isStarting = true;
    } finally {
      this.waiting.delete(browser);
    }
  }

  async remove(botId: string): Promise<void> {
    await this.all.get(botId)?.close();
    this.all.delete(botId);
    const folder = join(this.folder, botId);
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(console.error);
  }

  /**
   * Waits until the browsers have stored their cookies. A browser that hangs ends with the
   * process.
   */
  async closeAll(): Promise<void> {
    clearInterval(this.cleanupTimer);
    const closed = Promise.all([...this.all.values()].map((browser) => browser.close()));
    await Promise.race([closed, wait(CLOSE_TIMEOUT_MS, null, { ref: false })]);
  }
}
