import { vi } from 'vitest';
import { openSharedEventSource } from '../sharedEventSource';

interface Line {
  onopen?: () => void;
  onmessage?: (event: { data: string; lastEventId: string }) => void;
  tell(data: string, id: number | ''): void;
  close(): void;
}

/**
 * Simulates several windows of one browser, and the engine that they are connected to. Messages
 * on one connection keep their order, but each connection has its own delay.
 */
export class SimulatedWindows {
  last = 0;
  readonly lines = new Set<Line>();
  private readonly windows: SimulatedWindow[] = [];
  private isNextLost = false;

  constructor(private seed = 1) {
    const { windows } = this;
    vi.stubGlobal('EventSource', function EventSource(address: string) {
      const [number, since] = address.split(' after ');
      return windows[Number(number)]?.connect(since ?? '');
    });
    vi.stubGlobal('BroadcastChannel', function BroadcastChannel() {
      return windows.at(-1)?.channel;
    });
  }

  /** Returns the same sequence of numbers for the same seed. */
  random(): number {
    this.seed = (this.seed * 48_271) % 2_147_483_647;
    return this.seed / 2_147_483_647;
  }

  createDelayedQueue(): (arrive: () => void) => void {
    const queue: (() => void)[] = [];
    return (arrive) => {
      queue.push(arrive);
      setTimeout(() => queue.shift()?.(), this.random() * 5);
    };
  }

  open(session?: string | null): SimulatedWindow {
    // Two windows never open at the same moment.
    vi.setSystemTime(Date.now() + 1);
    const opened = new SimulatedWindow(this, this.windows.length, session);
    this.windows.push(opened);
    opened.start();
    return opened;
  }

  closeAll(): void {
    for (const each of this.windows) each.close();
  }

  publish(count = 1): void {
    for (let at = 0; at < count; at += 1) {
      this.last += 1;
      for (const line of this.lines) line.tell(`${this.last}`, this.last);
    }
  }

  /** Drops the next message that a window broadcasts. */
  loseNextMessage(): void {
    this.isNextLost = true;
  }

  broadcast(from: SimulatedWindow, data: unknown): void {
    const isLost = this.isNextLost;
    this.isNextLost = false;
    if (!isLost) for (const each of this.windows) if (each !== from) each.receive(data);
  }
}

export class SimulatedWindow {
  readonly heard: string[] = [];
  /** The id after which this window has to receive every event. */
  begin = Number.NaN;
  isOpen = true;
  private isFrozen = false;
  private source = { close() {} };
  private readonly line = new Set<Line>();
  private readonly inbox: (arrive: () => void) => void;
  readonly channel = {
    onmessage: (_: object) => {},
    postMessage: (data: unknown) => this.isFrozen || this.all.broadcast(this, data),
    close: () => {},
  };

  constructor(
    private readonly all: SimulatedWindows,
    private readonly number: number,
    private readonly session: string | null | undefined,
  ) {
    this.inbox = all.createDelayedQueue();
  }

  start(): void {
    this.source = openSharedEventSource('', (cursor) => `${this.number} after ${cursor}`, {
      open() {},
      error() {},
      message: (data) => /\d/.test(data) && this.heard.push(data),
      session: () => this.session,
    });
  }

  receive(data: unknown): void {
    this.inbox(() => this.isOpen && !this.isFrozen && this.channel.onmessage({ data }));
  }

  connect(since: string): Line {
    const { lines } = this.all;
    const bring = this.all.createDelayedQueue();
    const line: Line = {
      tell: (data, id) =>
        bring(() => this.isFrozen || line.onmessage?.({ data, lastEventId: `${id}` })),
      close: () => {
        lines.delete(line);
        this.line.delete(line);
      },
    };
    this.line.add(line);
    bring(() => {
      if (this.isFrozen || !this.line.has(line)) return;
      const { last } = this.all;
      if (since === '') this.begin = last;
      line.tell('hello', '');
      for (let id = Number(since || last) + 1; id <= last; id += 1) line.tell(`${id}`, id);
      lines.add(line);
      // Sends every connection its current position.
      for (const each of lines) each.tell('ping', last);
    });
    return line;
  }

  close(): void {
    this.isOpen = false;
    this.source.close();
  }

  /** The window stops responding, but its connection stays open. */
  hang(): void {
    this.isFrozen = true;
  }

  /** The process of the window ends without a message to the others. */
  kill(): void {
    this.hang();
    for (const line of this.line) line.close();
    this.close();
  }
}
