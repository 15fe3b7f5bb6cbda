import type { OpenBrowser } from './openBrowser';
import type { Tab } from './tab';

interface SeenTab {
  tabId: string;
  /**
   * The number of takeovers by people when the bot last read the tab. If it has grown since, the
   * page may have changed.
   */
  takeoverCount: number;
}

/**
 * Remembers the tab of each conversation and whether a person has used the browser since the bot
 * read it.
 */
export class ThreadTabs {
  private readonly seenTabs = new Map<string, SeenTab>();

  constructor(
    private readonly getTakeoverCount: () => number,
    private readonly isThreadBusy: (threadId: string) => boolean,
  ) {}

  isUnchangedFor(threadId: string): boolean {
    return this.seenTabs.get(threadId)?.takeoverCount === this.getTakeoverCount();
  }

  find(browser: OpenBrowser, threadId: string): Tab | undefined {
    return browser.find(this.seenTabs.get(threadId)?.tabId);
  }

  /** What another conversation has read there before no longer counts. */
  saveSeen(threadId: string, { id: tabId }: Tab): void {
    for (const [thread, seen] of this.seenTabs)
      if (thread !== threadId && seen.tabId === tabId) this.seenTabs.delete(thread);
    this.seenTabs.set(threadId, { tabId, takeoverCount: this.getTakeoverCount() });
  }

  /** Whether another conversation is working in a tab, or waits there for an answer of its user. */
  isTaken = (threadId: string, { id }: Tab): boolean =>
    [...this.seenTabs].some(
      ([thread, { tabId }]) => thread !== threadId && tabId === id && this.isThreadBusy(thread),
    );

  /**
   * Shows the tab of a conversation. A new conversation uses the shown tab, unless it is
   * taken.
   */
  async show(browser: OpenBrowser, threadId: string, isAgreed: boolean): Promise<void> {
    const { active } = browser;
    // After a takeover the bot continues in the tab that the person has left open.
    const isOwn = isAgreed || this.isUnchangedFor(threadId);
    const ownTab = isOwn ? this.find(browser, threadId) : undefined;
    if (ownTab && ownTab !== active) await browser.show(ownTab);
    else if (!ownTab && this.isTaken(threadId, active)) await browser.openTab();
  }

  /** Whether a conversation is working in the browser or waits for an answer of its user. */
  get isNeeded(): boolean {
    return [...this.seenTabs.keys()].some(this.isThreadBusy);
  }

  clear(): void {
    this.seenTabs.clear();
  }
}
