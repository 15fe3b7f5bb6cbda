import { setTimeout as wait } from 'node:timers/promises';
import type { Tab } from './tab';

interface Picture {
  data: string;
  metadata: object;
}

const format = { format: 'jpeg', quality: 70 } as const;
/** In pixels. Larger pictures arrive too slowly for a live view. */
const MAX_PICTURE_SIZE = 2000;
const SCREENSHOT_DELAY_MS = 300;
const RETRY_DELAY_MS = 100;
const TITLE_INTERVAL_MS = 1000;

export class Screencast {
  private currentTab: Tab | null = null;
  private targetTab: Tab | null = null;
  private isChanging = false;
  private hasPicture = false;
  private titleTimer?: NodeJS.Timeout;
  private readonly subscribedTabs = new WeakSet<Tab>();

  constructor(private readonly onPicture: (picture: Picture) => void) {}

  get isActive(): boolean {
    return this.targetTab !== null;
  }

  setTab(tab: Tab | null): void {
    this.targetTab = tab;
    // The next viewer needs a new picture.
    if (!tab) this.hasPicture = false;
    clearInterval(this.titleTimer);
    // Chrome sends no event when a page changes its title.
    if (tab)
      this.titleTimer = setInterval(() => void tab.refreshTitle(), TITLE_INTERVAL_MS).unref();
    if (!this.isChanging) void this.switchTab();
  }

  private async switchTab(): Promise<void> {
    this.isChanging = true;
    while (this.currentTab !== this.targetTab) {
      const [previous, next] = [this.currentTab, this.targetTab];
      this.currentTab = next;
      await previous?.session.send('Page.stopScreencast').catch(() => {});
      if (!next) continue;
      try {
        await this.start(next);
      } catch {
        // Chrome cannot start a screencast while the page navigates, so this is tried again.
        this.currentTab = null;
        await wait(RETRY_DELAY_MS);
      }
    }
    this.isChanging = false;
  }

  private async start(tab: Tab): Promise<void> {
    const { session } = tab;
    if (!this.subscribedTabs.has(tab)) {
      this.subscribedTabs.add(tab);
      session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
        // Chrome sends the next picture only after this confirmation. It is sent at once, so that
        // a slow viewer does not delay the others.
        session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
        if (tab !== this.targetTab) return;
        this.hasPicture = true;
        this.onPicture({ data, metadata });
      });
    }
    this.hasPicture = false;
    const size = { maxWidth: MAX_PICTURE_SIZE, maxHeight: MAX_PICTURE_SIZE };
    await session.send('Page.startScreencast', { ...format, ...size });
    void this.showScreenshot(tab);
  }

  /**
   * Takes a screenshot if no picture has come, because Chrome may send none for a page without
   * movement.
   */
  private async showScreenshot(tab: Tab): Promise<void> {
    for (;;) {
      await wait(SCREENSHOT_DELAY_MS, undefined, { ref: false });
      if (this.hasPicture || tab !== this.targetTab) return;
      const still = await tab.session.send('Page.captureScreenshot', format).catch(() => null);
      if (!still || this.hasPicture || tab !== this.targetTab) continue;
      this.hasPicture = true;
      this.onPicture({ data: still.data, metadata: {} });
    }
  }
}
