import type { ServerResponse } from 'node:http';
import type { Frame } from '../../wire';
import type { Database } from '../database/database';
import { repeat } from '../repeat';
import { EventLog } from './eventLog';

/**
 * Converts an event into the lines that a client of a certain kind expects. An empty string skips
 * the event.
 */
export type FormatEvent = (data: string, id?: string) => string;

interface Subscriber {
  /** The workspaces whose events the stream carries. */
  workspaceIds: string[];
  /** The account of the person who receives the events. */
  person: string;
  /** Whether the page is in the background. It only listens to notify its user. */
  isHidden?: boolean;
  /** Converts the events for clients that need another format. Pages get them unchanged. */
  format?: FormatEvent;
  /** Returns whether the person still has access. It can end while the stream is open. */
  isAuthorized: () => boolean;
}

interface Stream extends Subscriber {
  response: ServerResponse;
}

interface StreamOptions extends Subscriber {
  /** Shows the page whether another account has signed in to this browser, in another tab. */
  session?: string | null;
  /** The cursor of the last event that this client has received. */
  since: string | undefined;
  /** Returns the events of the running turns, for a client that connects without a known cursor. */
  listRunningTurns: () => Frame[];
}

const BURST_MS = 100;
const PING_INTERVAL_MS = 15_000;
const ACCESS_CHECK_INTERVAL_MS = 1000;
/** A client that is this far behind is disconnected. It reconnects with its cursor. */
export const MAX_UNSENT_BYTES = 16 * 1024 * 1024;

const formatUnchanged: FormatEvent = (data) => `data: ${data}`;

const write = (
  { response, format = formatUnchanged }: Pick<Stream, 'response' | 'format'>,
  data: string,
  id?: string,
): void => {
  const text = format(data, id);
  if (text) response.write(`${id ? `id: ${id}\n` : ''}${text}\n\n`);
};

/**
 * Sends every change of a workspace to its open pages, in the order in which the changes were
 * stored.
 */
export class Events {
  private readonly log = new EventLog();
  private readonly streams = new Set<Stream>();
  private readonly bursts = new Map<string, (() => Frame) | null>();
  /** The id of the last event of each workspace. */
  private readonly lastEventIds = new Map<string, string>();
  private closedUntil = 0;
  private readonly pings = repeat(PING_INTERVAL_MS, () => this.ping());
  private readonly accessChecks = repeat(ACCESS_CHECK_INTERVAL_MS, () => this.closeUnauthorized());

  constructor(private readonly db: Database) {}

  publish(workspaceId: string, frame: Frame): void {
    this.db.afterCommit(() => {
      const data = JSON.stringify(frame);
      const id = this.log.add(workspaceId, data);
      this.lastEventIds.set(workspaceId, id);
      for (const stream of this.streams) {
        if (stream.workspaceIds.includes(workspaceId)) this.send(stream, data, id);
      }
    });
  }

  /**
   * Publishes frames of which only the latest counts. The first of a burst is sent at once, and
   * those that follow shortly after are merged into one.
   */
  publishLatest(workspaceId: string, name: string, read: () => Frame): void {
    const key = `${workspaceId}/${name}`;
    if (this.bursts.has(key)) {
      this.bursts.set(key, read);
      return;
    }
    this.bursts.set(key, null);
    this.publish(workspaceId, read());
    const end = () => {
      const latest = this.bursts.get(key);
      this.bursts.delete(key);
      if (latest) this.publishLatest(workspaceId, name, latest);
    };
    setTimeout(end, BURST_MS).unref();
  }

  get isClosed(): boolean {
    return Date.now() < this.closedUntil;
  }

  /** Responds with the event stream: a greeting, the missed events, then all new ones. */
  open(
    response: ServerResponse,
    { since, session, listRunningTurns, ...subscriber }: StreamOptions,
  ): void {
    const missed = since === undefined ? null : this.log.since(since, subscriber.workspaceIds);
    response.writeHead(200, {
      'content-type': 'text/event-stream; charset=utf-8',
      'cache-control': 'no-store',
      'x-accel-buffering': 'no',
    });
    const hello = { kind: 'hello', cursor: this.log.cursor, resumed: missed !== null, session };
    const stream = { ...subscriber, response };
    write(stream, JSON.stringify(hello));
    for (const { id, data } of missed ?? []) write(stream, data, id);
    if (!missed) for (const frame of listRunningTurns()) write(stream, JSON.stringify(frame));
    this.streams.add(stream);
    // Windows of one browser can share a single stream once their streams have delivered the same
    // event id. An immediate ping delivers that id without delay.
    const own = [...this.streams].filter(({ person }) => person === subscriber.person);
    if (own.length > 1) for (const each of own) this.pingTo(each);
    response.on('close', () => this.streams.delete(stream));
  }

  /**
   * Returns an id that changes with every event of the workspace, or an empty string if there was
   * no event yet.
   */
  lastEventId(workspaceId: string): string {
    return this.lastEventIds.get(workspaceId) ?? '';
  }

  /** Returns the people who see a page of the workspace. */
  listListeners(workspaceId: string): Set<string> {
    const subscribed = [...this.streams].filter(
      ({ workspaceIds, isHidden }) => !isHidden && workspaceIds.includes(workspaceId),
    );
    return new Set(subscribed.map(({ person }) => person));
  }

  /**
   * Ends the streams of people who no longer have access, after sending what is still in their
   * buffers.
   */
  closeUnauthorized(): void {
    for (const stream of this.streams) {
      if (stream.isAuthorized()) continue;
      this.streams.delete(stream);
      stream.response.end();
    }
  }

  /** For tests: closes all streams as if the network was lost, and refuses new ones for a while. */
  cut(ms: number): void {
    this.closedUntil = Date.now() + ms;
    this.close(() => true);
  }

  /** Makes all open pages of a workspace reload their data. */
  forceReload(workspaceId: string): void {
    this.log.resetWorkspace(workspaceId);
    this.close((stream) => stream.workspaceIds.includes(workspaceId));
  }

  forgetCursors(): void {
    this.log.clear();
  }

  stop(): void {
    this.bursts.clear();
    clearInterval(this.pings);
    clearInterval(this.accessChecks);
    this.close(() => true);
  }

  private close(matches: (stream: Stream) => boolean): void {
    for (const stream of [...this.streams].filter(matches)) {
      this.streams.delete(stream);
      stream.response.destroy();
    }
  }

  private send(stream: Stream, data: string, id?: string): void {
    write(stream, data, id);
    if (stream.response.writableLength > MAX_UNSENT_BYTES) this.close((other) => other === stream);
  }

  /**
   * Sends the current cursor along, so that the cursor of a quiet workspace does not expire while
   * others are busy.
   */
  private ping(): void {
    for (const stream of this.streams) this.pingTo(stream);
  }

  private pingTo(stream: Stream): void {
    this.send(stream, '{"kind":"ping"}', this.log.cursor);
  }
}
