import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Workspace } from '../../context';
import { BotBrowser } from './botBrowser';

const LOOKS_EVERY = 15_000;
const CLOSES_WITHIN = 5000;

/** The browsers of all bots: at most one for each, with a profile of its own. */
export class Browsers {
  private readonly all = new Map<string, BotBrowser>();
  private readonly looking = setInterval(() => this.tidy(), LOOKS_EVERY).unref();

  constructor(private readonly folder: string) {}

  of(w: Workspace, botId: string): BotBrowser {
    const known = this.all.get(botId);
    if (known) return known;
    // It outlives the request: its language is the one in which the account read last.
    const browser = new BotBrowser({ ...w, language: undefined }, botId, join(this.folder, botId));
    this.all.set(botId, browser);
    return browser;
  }

  find(botId: string): BotBrowser | undefined {
    return this.all.get(botId);
  }

  /** Ends the browsers that nobody has used for long. */
  tidy(): void {
    for (const browser of this.all.values()) browser.tidy();
  }

  /** Takes away all that the browser of a deleted bot knew. */
  async remove(botId: string): Promise<void> {
    await this.all.get(botId)?.close();
    this.all.delete(botId);
    const folder = join(this.folder, botId);
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(console.error);
  }

  /** Each stores its cookies first. One that hangs is ended with the process. */
  async closeAll(): Promise<void> {
    clearInterval(this.looking);
    const closed = Promise.all([...this.all.values()].map((browser) => browser.close()));
    await Promise.race([closed, wait(CLOSES_WITHIN, null, { ref: false })]);
  }
}
