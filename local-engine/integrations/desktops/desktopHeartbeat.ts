import type { Socket } from 'node:net';
import type { ViewerMessage } from './viewerMessages';

const PING_AFTER_MS = 3000;
/** If a ping is unanswered for this long, further input is held back. */
const HOLD_INPUT_AFTER_MS = 1000;
const DISCONNECT_AFTER_MS = 8000;

const UPDATE_REQUEST = 3;
/** Requests a single pixel, even if it has not changed. This works as a ping, which VNC lacks. */
const PING = Buffer.from([UPDATE_REQUEST, 0, 0, 0, 0, 0, 0, 1, 0, 1]);

/**
 * Detects that a desktop has fallen asleep. Its connection stays open, and when it wakes it would
 * execute all input sent meanwhile, perhaps in another window.
 */
export class DesktopHeartbeat {
  private lastMessageAt = Date.now();
  private pingedAt: number | null = null;
  /**
   * Whether the viewer has requested pictures. Before that it may still be choosing the picture
   * format, and a ping would get in between.
   */
  private isReady = false;
  private heldInput: Uint8Array[] = [];

  constructor(private readonly socket: Pick<Socket, 'write' | 'resetAndDestroy'>) {}

  get isHoldingInput(): boolean {
    return this.heldInput.length > 0;
  }

  markAlive(): void {
    this.lastMessageAt = Date.now();
    this.pingedAt = null;
    for (const bytes of this.heldInput.splice(0)) this.socket.write(bytes);
  }

  send({ bytes, isInput }: ViewerMessage): void {
    if (bytes[0] === UPDATE_REQUEST) this.isReady = true;
    if (isInput && this.unansweredMs > HOLD_INPUT_AFTER_MS) this.heldInput.push(bytes);
    else this.socket.write(bytes);
  }

  /**
   * Sends a ping after some silence. If the desktop does not answer, resets the connection, which
   * also drops unsent input.
   */
  check(): void {
    if (this.unansweredMs > DISCONNECT_AFTER_MS) this.socket.resetAndDestroy();
    else if (
      this.pingedAt === null &&
      this.isReady &&
      Date.now() - this.lastMessageAt > PING_AFTER_MS
    ) {
      this.pingedAt = Date.now();
      this.socket.write(PING);
    }
  }

  private get unansweredMs(): number {
    return this.pingedAt === null ? 0 : Date.now() - this.pingedAt;
  }
}
