/*
 * Keeps the viewers of a browser by id and passes events and pictures on to them. A viewer whose
 * connection closes stays in the map for a while, so that it can return under the same id; after
 * that it is removed and the listener is told. The latest picture is kept as well, for heartbeats
 * and for viewers that need the current state.
 */
import { ApiError, notFound } from '../../base/http/apiError';
import { formatEvent, type Picture, Viewer, type ViewerConnection } from './viewer';

const MAX_VIEWERS = 8;
const RECONNECT_TIMEOUT_MS = 60_000;

export interface ViewersListener {
  onWatchedChange(): void;
  onViewerLeft(id: string): void;
}

export class Viewers {
  private readonly all = new Map<string, Viewer>();
  private latestPicture: Picture | null = null;
  /**
   * Keeps counting after `clearPicture`, because `Viewer.confirm` takes a number as confirming all
   * pictures up to it.
   */
  private seq = 0;

  constructor(private readonly listener: ViewersListener) {}

  get isWatched(): boolean {
    return [...this.all.values()].some(({ isConnected }) => isConnected);
  }

  /** Connects a viewer. `viewerId` is the earlier id of a viewer that reconnects. */
  connect(connection: ViewerConnection, viewerId: string | undefined): Viewer {
    const viewer = this.all.get(viewerId ?? '') ?? new Viewer();
    // Only other connected viewers count. With eight connected, a ninth is refused, but one of the
    // eight can still replace its own connection.
    const others = [...this.all.values()].filter((one) => one.isConnected && one !== viewer);
    if (others.length >= MAX_VIEWERS) {
      throw new ApiError(429, 'too_many_viewers', 'Too many windows are watching this browser.');
    }
    // Otherwise the timer from the last disconnect would remove the viewer although it is back.
    clearTimeout(viewer.removalTimer);
    this.all.set(viewer.id, viewer);
    viewer.connect(connection, () => this.handleDisconnect(viewer));
    // An id that is no longer known leads to a new viewer with another id, so the client has to
    // learn which one applies.
    viewer.send('ready', { viewerId: viewer.id });
    return viewer;
  }

  find(id: string): Viewer {
    const viewer = this.all.get(id);
    if (!viewer) throw notFound('viewer');
    // Each lookup counts as a sign of life and ends the viewer's silence, so use this only for
    // requests that come from the viewer itself.
    viewer.markAlive();
    return viewer;
  }

  broadcast(name: string, data: object): void {
    for (const viewer of this.all.values()) viewer.send(name, data);
  }

  sendToEach(name: string, describe: (id: string) => object): void {
    for (const viewer of this.all.values()) viewer.send(name, describe(viewer.id));
  }

  show(picture: { data: string; metadata: object }): void {
    this.seq += 1;
    const event = formatEvent('frame', { seq: this.seq, format: 'jpeg', ...picture });
    // The event is formatted once for all viewers. Each viewer sets `sentAt` in its own copy when
    // it really sends the picture.
    this.latestPicture = { seq: this.seq, event, sentAt: 0 };
    for (const viewer of this.all.values()) viewer.show(this.latestPicture);
  }

  showLatest(viewer: Viewer): boolean {
    if (this.latestPicture) viewer.show(this.latestPicture);
    return this.latestPicture !== null;
  }

  clearPicture(): void {
    this.latestPicture = null;
  }

  sendHeartbeats(): void {
    for (const viewer of this.all.values()) {
      viewer.sendHeartbeat();
      // The viewer has to confirm this picture, which shows that it is still there even if the
      // page does not change.
      if (this.latestPicture) viewer.show(this.latestPicture);
    }
  }

  isConnected(id: string): boolean {
    return this.all.get(id)?.isConnected ?? false;
  }

  disconnectAll(reason: object): void {
    this.broadcast('error', reason);
    for (const viewer of this.all.values()) {
      // Removed before the connection ends, so that `handleDisconnect` no longer finds the viewer
      // and starts no timer. The reason is broadcast first, while the streams are still open.
      this.removeViewer(viewer);
      viewer.disconnect();
    }
  }

  private handleDisconnect(viewer: Viewer): void {
    if (!this.all.has(viewer.id)) return;
    // `onViewerLeft` follows only if the viewer has not returned in time, while `onWatchedChange`
    // is called at once. `unref` keeps this timer from holding the process open.
    viewer.removalTimer = setTimeout(() => this.removeViewer(viewer), RECONNECT_TIMEOUT_MS).unref();
    this.listener.onWatchedChange();
  }

  private removeViewer(viewer: Viewer): void {
    this.all.delete(viewer.id);
    this.listener.onViewerLeft(viewer.id);
  }
}
