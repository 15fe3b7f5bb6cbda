import type { OpenBrowser } from './openBrowser';
import type { Tab } from './tab';

interface Look {
  tabId: string;
  /** How often people had taken the browser by then. */
  times: number;
}

/** Which tab each conversation of a bot goes on in, and whether it still is as the bot saw it. */
export class ThreadTabs {
  private readonly looks = new Map<string, Look>();

  constructor(
    private readonly countTimes: () => number,
    private readonly isAtWork: (threadId: string) => boolean,
  ) {}

  /** Whether nobody else has used the browser since the bot looked. */
  isKnownTo(threadId: string): boolean {
    return this.looks.get(threadId)?.times === this.countTimes();
  }

  find(browser: OpenBrowser, threadId: string): Tab | undefined {
    return browser.find(this.looks.get(threadId)?.tabId);
  }

  note(threadId: string, { id: tabId }: Tab): void {
    this.looks.set(threadId, { tabId, times: this.countTimes() });
  }

  /** Shows the tab of a conversation. One that begins takes the shown page over, unless another
   * conversation is at work there. */
  async show(browser: OpenBrowser, threadId: string): Promise<void> {
    const { id: shown } = browser.active;
    // A person leaves the page that matters now.
    const own = this.isKnownTo(threadId) && this.find(browser, threadId);
    const isTaken = [...this.looks].some(
      ([thread, { tabId }]) => thread !== threadId && tabId === shown && this.isAtWork(thread),
    );
    if (own && own.id !== shown) await browser.show(own);
    else if (!own && isTaken) await browser.openTab();
  }

  forget(): void {
    this.looks.clear();
  }
}
