import type { ServerResponse } from 'node:http';
import { MAX_UNSENT_BYTES } from '../../base/events/events';
import { newToken } from '../../base/ids';

const MAX_UNCONFIRMED = 2;
/** A picture that is not confirmed within this time counts as lost. */
const CONFIRM_TIMEOUT_MS = 5000;

/**
 * A viewer that confirms no picture for this long is disconnected. Its connection can look open
 * although a laptop was closed or a phone has lost its network.
 */
const SILENCE_TIMEOUT_MS = 2 * 60_000;

export interface Picture {
  seq: number;
  event: string;
  sentAt: number;
}

export interface ViewerConnection {
  response: ServerResponse;
  /** Checked with every heartbeat, because a session can end while the stream is open. */
  isAllowed: () => boolean;
}

export const formatEvent = (name: string, data: object): string =>
  `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`;

/** A window that shows the browser. It keeps its id when it reconnects. */
export class Viewer {
  readonly id = newToken();
  removalTimer?: NodeJS.Timeout;
  private connection: ViewerConnection | null = null;
  private unconfirmed: Picture[] = [];
  private nextPicture: Picture | null = null;
  /**
   * When the first picture was shown that the viewer has not responded to. Null if it has
   * responded to all.
   */
  private silentSince: number | null = null;

  get isConnected(): boolean {
    return this.connection !== null;
  }

  connect(connection: ViewerConnection, onDisconnect: () => void): void {
    this.connection?.response.end();
    this.connection = connection;
    this.unconfirmed = [];
    this.nextPicture = null;
    this.silentSince = null;
    connection.response.writeHead(200, {
      'content-type': 'text/event-stream; charset=utf-8',
      'cache-control': 'no-store',
      'x-accel-buffering': 'no',
    });
    connection.response.on('drain', () => this.nextPicture && this.show(this.nextPicture));
    connection.response.on('close', () => {
      if (this.connection !== connection) return;
      this.connection = null;
      onDisconnect();
    });
  }

  send(name: string, data: object): void {
    this.write(formatEvent(name, data));
  }

  /**
   * Sends a picture. A slow viewer only gets the latest one as soon as it has received and
   * confirmed earlier ones.
   */
  show(picture: Picture): void {
    const now = Date.now();
    this.silentSince ??= now;
    this.unconfirmed = this.unconfirmed.filter(({ sentAt }) => now - sentAt < CONFIRM_TIMEOUT_MS);
    const isBehind = this.connection?.response.writableNeedDrain;
    if (isBehind || this.unconfirmed.length >= MAX_UNCONFIRMED) {
      this.nextPicture = picture;
      return;
    }
    this.nextPicture = null;
    this.unconfirmed.push({ ...picture, sentAt: now });
    this.write(picture.event);
  }

  markAlive(): void {
    this.silentSince = null;
  }

  confirm(seq: number): void {
    this.unconfirmed = this.unconfirmed.filter((picture) => picture.seq > seq);
    if (this.nextPicture) this.show(this.nextPicture);
  }

  /** Sends a heartbeat. Disconnects a viewer that is silent or no longer allowed to watch. */
  sendHeartbeat(): void {
    const isSilent =
      this.silentSince !== null && Date.now() - this.silentSince > SILENCE_TIMEOUT_MS;
    if (isSilent) this.connection?.response.destroy();
    else if (this.connection?.isAllowed()) this.send('heartbeat', {});
    else this.disconnect();
  }

  disconnect(): void {
    this.connection?.response.end();
  }

  private write(event: string): void {
    const { response } = this.connection ?? {};
    response?.write(event);
    // When the viewer connects again, it gets the current state.
    if (response && response.writableLength > MAX_UNSENT_BYTES) response.destroy();
  }
}
