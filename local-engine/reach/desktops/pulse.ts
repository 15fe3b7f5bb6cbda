import type { Socket } from 'node:net';
import type { ViewerMessage } from './viewerMessages';

const ASKS_AFTER = 3000;
/** Without an answer for so long, nothing is typed into the dark any more. */
const DOUBTS_AFTER = 1000;
const GONE_AFTER = 8000;

const WANTS_PICTURE = 3;
/** The picture of a single point, whether or not it has changed. */
const ONE_POINT = Buffer.from([WANTS_PICTURE, 0, 0, 0, 0, 0, 0, 1, 0, 1]);

/** Speaks to a desktop as long as it is awake. One that falls asleep keeps its line: when it wakes it
 * would do what was typed meanwhile, perhaps in another window. */
export class Pulse {
  private heardAt = Date.now();
  private askedAt: number | null = null;
  /** Before that, viewer and desktop have not agreed on how a picture is sent. */
  private hasPictures = false;
  private waiting: Uint8Array[] = [];

  constructor(private readonly socket: Pick<Socket, 'write' | 'resetAndDestroy'>) {}

  /** The desktop has said something. */
  hear(): void {
    this.heardAt = Date.now();
    this.askedAt = null;
    for (const bytes of this.waiting.splice(0)) this.socket.write(bytes);
  }

  send({ bytes, isInput }: ViewerMessage): void {
    if (bytes[0] === WANTS_PICTURE) this.hasPictures = true;
    if (isInput && this.silence > DOUBTS_AFTER) this.waiting.push(bytes);
    else this.socket.write(bytes);
  }

  /** Asks for a sign of life when none came by itself; ends the line of a desktop that gives none,
   * with all that has not arrived. */
  beat(): void {
    if (this.silence > GONE_AFTER) this.socket.resetAndDestroy();
    else if (this.askedAt === null && this.hasPictures && Date.now() - this.heardAt > ASKS_AFTER) {
      this.askedAt = Date.now();
      this.socket.write(ONE_POINT);
    }
  }

  /** For how long it owes an answer. */
  private get silence(): number {
    return this.askedAt === null ? 0 : Date.now() - this.askedAt;
  }
}
