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

  /**
   * Shows the tab of a conversation. A new conversation uses the shown tab, unless another
   * conversation is working there or waits for an answer of its user.
   */
  async show(browser: OpenBrowser, threadId: string, isAgreed: boolean): Promise<void> {
    const { id: shown } = browser.active;
    // After a takeover the bot continues in the tab that the person has left open.
    const isOwn = isAgreed || this.isUnchangedFor(threadId);
    const ownTab = isOwn ? this.find(browser, threadId) : undefined;
    const isTaken = [...this.seenTabs].some(
      ([thread, { tabId }]) => thread !== threadId && tabId === shown && this.isThreadBusy(thread),
    );
    if (ownTab && ownTab.id !== shown) await browser.show(ownTab);
    else if (!ownTab && isTaken) await browser.openTab();
  }

  /** Whether a conversation is working in the browser or waits for an answer of its user. */
  get isNeeded(): boolean {
    return [...this.seenTabs.keys()].some(this.isThreadBusy);
  }

  clear(): void {
    this.seenTabs.clear();
  }
}
