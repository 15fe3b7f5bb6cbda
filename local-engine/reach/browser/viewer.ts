import type { ServerResponse } from 'node:http';
import { newToken } from '../../base/ids';

const MOST_UNDER_WAY = 2;
/** A picture that was not confirmed by then is lost. */
const CONFIRMED_WITHIN = 5000;

/** A window that says nothing to its pictures for so long is gone, although its line still seems to
 * stand: a laptop was closed, a phone has lost its network. */
const ANSWERS_WITHIN = 2 * 60_000;

export interface Picture {
  seq: number;
  event: string;
  sentAt: number;
}

export interface Line {
  response: ServerResponse;
  /** Whether the viewer may still look: a session can end while the stream is open. */
  isWelcome: () => boolean;
}

export const eventOf = (name: string, data: object): string =>
  `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`;

/** One window that watches the browser. It keeps its name while its line is lost. */
export class Viewer {
  readonly id = newToken();
  /** Forgets the window when its line stays lost. */
  leaving?: NodeJS.Timeout;
  private line: Line | null = null;
  private underWay: Picture[] = [];
  private next: Picture | null = null;
  /** Since when it owes an answer to a picture. */
  private askedAt: number | null = null;

  get isConnected(): boolean {
    return this.line !== null;
  }

  connect(line: Line, whenLost: () => void): void {
    this.line?.response.end();
    this.line = line;
    this.underWay = [];
    this.next = null;
    this.askedAt = null;
    line.response.writeHead(200, {
      'content-type': 'text/event-stream; charset=utf-8',
      'cache-control': 'no-store',
      'x-accel-buffering': 'no',
    });
    line.response.on('close', () => {
      if (this.line !== line) return;
      this.line = null;
      whenLost();
    });
  }

  tell(name: string, data: object): void {
    this.line?.response.write(eventOf(name, data));
  }

  /** Shows a picture, or the latest of several as soon as there is room for one. */
  show(picture: Picture): void {
    const now = Date.now();
    this.underWay = this.underWay.filter(({ sentAt }) => now - sentAt < CONFIRMED_WITHIN);
    if (this.underWay.length >= MOST_UNDER_WAY) {
      this.next = picture;
      return;
    }
    this.next = null;
    this.underWay.push({ ...picture, sentAt: now });
    this.askedAt ??= now;
    this.line?.response.write(picture.event);
  }

  /** The window has said something. */
  hear(): void {
    this.askedAt = null;
  }

  confirm(seq: number): void {
    this.underWay = this.underWay.filter((picture) => picture.seq > seq);
    if (this.next) this.show(this.next);
  }

  /** Sends a sign of life, unless the viewer has no right to look any more or gives none itself. */
  beat(): void {
    const isSilent = this.askedAt !== null && Date.now() - this.askedAt > ANSWERS_WITHIN;
    if (isSilent) this.line?.response.destroy();
    else if (this.line?.isWelcome()) this.tell('heartbeat', {});
    else this.end();
  }

  end(): void {
    this.line?.response.end();
  }
}
