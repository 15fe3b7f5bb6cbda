import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Workspace } from '../../context';
import { BotBrowser } from './botBrowser';

const CLEANUP_INTERVAL_MS = 15_000;
const CLOSE_TIMEOUT_MS = 5000;

/** The browsers of all bots. Each bot has at most one, with its own profile. */
export class Browsers {
  private readonly all = new Map<string, BotBrowser>();
  private readonly cleanupTimer = setInterval(() => this.closeIdle(), CLEANUP_INTERVAL_MS).unref();

  constructor(private readonly folder: string) {}

  getOrCreate(w: Workspace, botId: string): BotBrowser {
    const existing = this.all.get(botId);
    if (existing) return existing;
    // The browser stays open after the request that opens it, so it uses the account's last
    // language instead of the request's.
    const browser = new BotBrowser({ ...w, language: undefined }, botId, join(this.folder, botId));
    this.all.set(botId, browser);
    return browser;
  }

  find(botId: string): BotBrowser | undefined {
    return this.all.get(botId);
  }

  closeIdle(): void {
    for (const browser of this.all.values()) browser.closeIfIdle();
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
