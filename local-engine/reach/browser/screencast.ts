import { setTimeout as wait } from 'node:timers/promises';
import type { Tab } from './tab';

interface Picture {
  data: string;
  metadata: object;
}

const format = { format: 'jpeg', quality: 70 } as const;
/** Larger ones come too slowly to look like a moving page. */
const LARGEST = 2000;
const STILL_AFTER = 300;
const AGAIN_AFTER = 100;
const READS_EVERY = 1000;

/** Draws one tab as long as somebody looks. */
export class Screencast {
  private drawn: Tab | null = null;
  private wanted: Tab | null = null;
  private isChanging = false;
  private isShown = false;
  private reading?: NodeJS.Timeout;
  private readonly ready = new WeakSet<Tab>();

  constructor(private readonly show: (picture: Picture) => void) {}

  get isDrawing(): boolean {
    return this.wanted !== null;
  }

  /** Draws this tab from now on; none when nobody looks. */
  draw(tab: Tab | null): void {
    this.wanted = tab;
    // What was seen before is forgotten: whoever comes next needs a picture.
    if (!tab) this.isShown = false;
    clearInterval(this.reading);
    // Pages change their names without a sign.
    if (tab) this.reading = setInterval(() => void tab.readName(), READS_EVERY).unref();
    if (!this.isChanging) void this.change();
  }

  private async change(): Promise<void> {
    this.isChanging = true;
    while (this.drawn !== this.wanted) {
      const [before, next] = [this.drawn, this.wanted];
      this.drawn = next;
      await before?.session.send('Page.stopScreencast').catch(() => {});
      if (!next) continue;
      try {
        await this.start(next);
      } catch {
        // The browser refuses while a page gives way to the next one.
        this.drawn = null;
        await wait(AGAIN_AFTER);
      }
    }
    this.isChanging = false;
  }

  private async start(tab: Tab): Promise<void> {
    const { session } = tab;
    if (!this.ready.has(tab)) {
      this.ready.add(tab);
      session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
        // The browser draws the next one only after this, whoever is slow to look.
        session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
        if (tab !== this.wanted) return;
        this.isShown = true;
        this.show({ data, metadata });
      });
    }
    this.isShown = false;
    const size = { maxWidth: LARGEST, maxHeight: LARGEST };
    await session.send('Page.startScreencast', { ...format, ...size });
    void this.showStill(tab);
  }

  /** Of a page on which nothing moves there may come no picture at all. */
  private async showStill(tab: Tab): Promise<void> {
    for (;;) {
      await wait(STILL_AFTER, undefined, { ref: false });
      if (this.isShown || tab !== this.wanted) return;
      const still = await tab.session.send('Page.captureScreenshot', format).catch(() => null);
      if (!still || this.isShown || tab !== this.wanted) continue;
      this.isShown = true;
      this.show({ data: still.data, metadata: {} });
    }
  }
}
