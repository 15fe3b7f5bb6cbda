import { notFound, Refusal } from '../../base/http/refusal';
import { eventOf, type Line, type Picture, Viewer } from './viewer';

const MOST_VIEWERS = 8;
/** Whoever is away for longer has left. */
const AWAY = 60_000;

export interface ViewersWatcher {
  /** Somebody looks now, or nobody any more. */
  watchedChanged(): void;
  left(id: string): void;
}

/** Everybody who watches one browser. */
export class Viewers {
  private readonly all = new Map<string, Viewer>();
  private latest: Picture | null = null;
  private seq = 0;

  constructor(private readonly watcher: ViewersWatcher) {}

  get isWatched(): boolean {
    return [...this.all.values()].some(({ isConnected }) => isConnected);
  }

  /** Opens a line to a window; one that was here before keeps its name. */
  open(line: Line, resume: string | undefined): Viewer {
    const viewer = this.all.get(resume ?? '') ?? new Viewer();
    const others = [...this.all.values()].filter((one) => one.isConnected && one !== viewer);
    if (others.length >= MOST_VIEWERS) {
      throw new Refusal(429, 'too_many_viewers', 'Too many windows are watching this browser.');
    }
    clearTimeout(viewer.leaving);
    this.all.set(viewer.id, viewer);
    viewer.connect(line, () => this.lose(viewer));
    viewer.tell('ready', { viewerId: viewer.id });
    return viewer;
  }

  find(id: string): Viewer {
    const viewer = this.all.get(id);
    if (!viewer) throw notFound('viewer');
    viewer.hear();
    return viewer;
  }

  tell(name: string, data: object): void {
    for (const viewer of this.all.values()) viewer.tell(name, data);
  }

  tellEach(name: string, describe: (id: string) => object): void {
    for (const viewer of this.all.values()) viewer.tell(name, describe(viewer.id));
  }

  show(picture: { data: string; metadata: object }): void {
    this.seq += 1;
    const event = eventOf('frame', { seq: this.seq, format: 'jpeg', ...picture });
    this.latest = { seq: this.seq, event, sentAt: 0 };
    for (const viewer of this.all.values()) viewer.show(this.latest);
  }

  /** Shows the picture that the others see to somebody who has just come. */
  showLatest(viewer: Viewer): boolean {
    if (this.latest) viewer.show(this.latest);
    return this.latest !== null;
  }

  forgetPicture(): void {
    this.latest = null;
  }

  beat(): void {
    for (const viewer of this.all.values()) {
      viewer.beat();
      // Whoever is there confirms it, also when nothing moves in the page.
      if (this.latest) viewer.show(this.latest);
    }
  }

  isHere(id: string): boolean {
    return this.all.get(id)?.isConnected ?? false;
  }

  /** Says why, and lets everybody go. */
  end(reason: object): void {
    this.tell('error', reason);
    for (const viewer of this.all.values()) {
      this.leave(viewer);
      viewer.end();
    }
  }

  private lose(viewer: Viewer): void {
    if (!this.all.has(viewer.id)) return;
    viewer.leaving = setTimeout(() => this.leave(viewer), AWAY).unref();
    this.watcher.watchedChanged();
  }

  private leave(viewer: Viewer): void {
    this.all.delete(viewer.id);
    this.watcher.left(viewer.id);
  }
}
