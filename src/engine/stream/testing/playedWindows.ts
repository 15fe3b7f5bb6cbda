import { vi } from 'vitest';
import { openSharedSource } from '../sharedSource';

interface Line {
  onopen?: () => void;
  onmessage?: (event: { data: string; lastEventId: string }) => void;
  tell(data: string, id: number | ''): void;
  close(): void;
}

/** Several windows of one browser and the engine that they read. Words keep their order on their way,
 * but each way takes its own time. */
export class PlayedWindows {
  last = 0;
  readonly lines = new Set<Line>();
  private readonly windows: PlayedWindow[] = [];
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

  /** The same numbers for the same seed. */
  random(): number {
    this.seed = (this.seed * 48_271) % 2_147_483_647;
    return this.seed / 2_147_483_647;
  }

  way(): (arrive: () => void) => void {
    const queue: (() => void)[] = [];
    return (arrive) => {
      queue.push(arrive);
      setTimeout(() => queue.shift()?.(), this.random() * 5);
    };
  }

  open(session?: string | null): PlayedWindow {
    // No two windows open in the same moment.
    vi.setSystemTime(Date.now() + 1);
    const opened = new PlayedWindow(this, this.windows.length, session);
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

  /** What a window says next to the others does not arrive. */
  loseNextWord(): void {
    this.isNextLost = true;
  }

  spread(from: PlayedWindow, data: unknown): void {
    const isLost = this.isNextLost;
    this.isNextLost = false;
    if (!isLost) for (const each of this.windows) if (each !== from) each.hear(data);
  }
}

export class PlayedWindow {
  readonly heard: string[] = [];
  /** The last event before the first that it has to hear. */
  begin = Number.NaN;
  isOpen = true;
  private isFrozen = false;
  private source = { close() {} };
  private readonly line = new Set<Line>();
  private readonly hearing: (arrive: () => void) => void;
  readonly channel = {
    onmessage: (_: object) => {},
    postMessage: (data: unknown) => this.isFrozen || this.all.spread(this, data),
    close: () => {},
  };

  constructor(
    private readonly all: PlayedWindows,
    private readonly number: number,
    private readonly session: string | null | undefined,
  ) {
    this.hearing = all.way();
  }

  start(): void {
    this.source = openSharedSource('', (cursor) => `${this.number} after ${cursor}`, {
      open() {},
      error() {},
      message: (data) => /\d/.test(data) && this.heard.push(data),
      session: () => this.session,
    });
  }

  hear(data: unknown): void {
    this.hearing(() => this.isOpen && !this.isFrozen && this.channel.onmessage({ data }));
  }

  connect(since: string): Line {
    const { lines } = this.all;
    const bring = this.all.way();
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
      // Every line hears at which place it is.
      for (const each of lines) each.tell('ping', last);
    });
    return line;
  }

  close(): void {
    this.isOpen = false;
    this.source.close();
  }

  /** It does nothing any more, but its line stands. */
  hang(): void {
    this.isFrozen = true;
  }

  /** Its process ends without a word. */
  kill(): void {
    this.hang();
    for (const line of this.line) line.close();
    this.close();
  }
}
