import type { ServerResponse } from 'node:http';
import type { Frame } from '../../wire';
import type { Database } from '../database/database';
import { repeat } from '../repeat';
import { EventLog } from './eventLog';

/** Puts an event into the words of one kind of reader: lines of the stream, or nothing. */
export type Speak = (data: string, id?: string) => string;

interface Reader {
  /** Whose events the reader hears. */
  homes: string[];
  /** Who listens. */
  person: string;
  /** Absent for pages that take the events as they are. */
  speak?: Speak;
  /** Whether the reader may still listen: its session can run out while the stream is open. */
  isWelcome: () => boolean;
}

interface Stream extends Reader {
  response: ServerResponse;
}

interface Opening extends Reader {
  /** By which the page sees whether somebody else has signed in here, in another tab. */
  session?: string | null;
  /** The cursor up to which this client knows everything. */
  since: string | undefined;
  /** What a client must hear that starts anew: the turns that are running. */
  tellRunning: () => Frame[];
}

const BURST = 100;
const PING_EVERY = 15_000;
/** A reader that is this far behind is cut off; it comes back with its cursor. */
const MAX_UNREAD = 16 * 1024 * 1024;

const asTheyAre: Speak = (data) => `data: ${data}`;

const write = (
  { response, speak = asTheyAre }: Pick<Stream, 'response' | 'speak'>,
  data: string,
  id?: string,
): void => {
  const words = speak(data, id);
  if (words) response.write(`${id ? `id: ${id}\n` : ''}${words}\n\n`);
};

/** Tells every open page what changes in its homes, in the order in which it was stored. */
export class Events {
  private readonly log = new EventLog();
  private readonly streams = new Set<Stream>();
  private readonly bursts = new Map<string, (() => Frame) | null>();
  /** The last event of each home. */
  private readonly last = new Map<string, string>();
  private closedUntil = 0;
  private readonly pings = repeat(PING_EVERY, () => this.ping());

  constructor(private readonly db: Database) {}

  publish(home: string, frame: Frame): void {
    this.db.afterCommit(() => {
      const data = JSON.stringify(frame);
      const id = this.log.add(home, data);
      this.last.set(home, id);
      for (const stream of this.streams) {
        if (stream.homes.includes(home)) this.send(stream, data, id);
      }
    });
  }

  /**
   * For frames of which only the latest counts. The first of a burst goes out at once, what follows
   * shortly after it as one.
   */
  publishLatest(home: string, name: string, read: () => Frame): void {
    const key = `${home}/${name}`;
    if (this.bursts.has(key)) {
      this.bursts.set(key, read);
      return;
    }
    this.bursts.set(key, null);
    this.publish(home, read());
    const end = () => {
      const latest = this.bursts.get(key);
      this.bursts.delete(key);
      if (latest) this.publishLatest(home, name, latest);
    };
    setTimeout(end, BURST).unref();
  }

  get isClosed(): boolean {
    return Date.now() < this.closedUntil;
  }

  /** Answers with the stream itself: the greeting, what was missed, then whatever happens. */
  open(response: ServerResponse, { since, session, tellRunning, ...reader }: Opening): void {
    const missed = since === undefined ? null : this.log.since(since, reader.homes);
    response.writeHead(200, {
      'content-type': 'text/event-stream; charset=utf-8',
      'cache-control': 'no-store',
      'x-accel-buffering': 'no',
    });
    const hello = { kind: 'hello', cursor: this.log.cursor, resumed: missed !== null, session };
    const stream = { ...reader, response };
    write(stream, JSON.stringify(hello));
    for (const { id, data } of missed ?? []) write(stream, data, id);
    if (!missed) for (const frame of tellRunning()) write(stream, JSON.stringify(frame));
    this.streams.add(stream);
    // Several windows of a person hear at once that they are at the same place: one line is enough.
    const own = [...this.streams].filter(({ person }) => person === reader.person);
    if (own.length > 1) for (const each of own) this.pingTo(each);
    response.on('close', () => this.streams.delete(stream));
  }

  /** Changes with everything that happens in a home; empty where nothing has happened yet. */
  lastOf(home: string): string {
    return this.last.get(home) ?? '';
  }

  /** Who has a page open that hears a home. */
  listenersTo(home: string): Set<string> {
    const hears = [...this.streams].filter(({ homes }) => homes.includes(home));
    return new Set(hears.map(({ person }) => person));
  }

  /** Ends the streams of those who may no longer listen, once they have read what they were told. */
  dismiss(): void {
    for (const stream of this.streams) {
      if (stream.isWelcome()) continue;
      this.streams.delete(stream);
      stream.response.end();
    }
  }

  /** Cuts all streams as a lost network would and takes no new ones for a while. */
  cut(ms: number): void {
    this.closedUntil = Date.now() + ms;
    this.close(() => true);
  }

  /** Makes every open page of a home read everything again. */
  startAnew(home: string): void {
    this.log.beginAnew(home);
    this.close((stream) => stream.homes.includes(home));
  }

  forgetCursors(): void {
    this.log.forget();
  }

  stop(): void {
    this.bursts.clear();
    clearInterval(this.pings);
    this.close(() => true);
  }

  private close(isMeant: (stream: Stream) => boolean): void {
    for (const stream of [...this.streams].filter(isMeant)) {
      this.streams.delete(stream);
      stream.response.destroy();
    }
  }

  private send(stream: Stream, data: string, id?: string): void {
    write(stream, data, id);
    if (stream.response.writableLength > MAX_UNREAD) this.close((other) => other === stream);
  }

  /** Carries the cursor along: a quiet home must not fall behind while others are busy. */
  private ping(): void {
    this.close((stream) => !stream.isWelcome());
    for (const stream of this.streams) this.pingTo(stream);
  }

  private pingTo(stream: Stream): void {
    this.send(stream, '{"kind":"ping"}', this.log.cursor);
  }
}
