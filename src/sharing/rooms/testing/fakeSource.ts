/*
 * Swaps the global `EventSource` for a class that records its instances in one static array, so a
 * test can take the newest with `last` and send it named events with `say`.
 */
import { vi } from 'vitest';

/** A room's stream in the hands of a test. */
export class FakeSource extends EventTarget {
  static readonly all: FakeSource[] = [];
  isClosed = false;
  onopen: (() => void) | null = null;
  onerror: (() => void) | null = null;
  onmessage: (() => void) | null = null;

  constructor(readonly path: string) {
    super();
    FakeSource.all.push(this);
  }

  static install(): void {
    FakeSource.all.length = 0;
    vi.stubGlobal('EventSource', FakeSource);
  }

  static get last(): FakeSource {
    const source = FakeSource.all.at(-1);
    if (!source) throw new Error('Nobody has opened a stream.');
    return source;
  }

  close(): void {
    // Sets only the flag. `say` still reaches the listeners afterwards, so a test has to check
    // `isClosed` itself.
    this.isClosed = true;
  }

  say(name: string, payload: unknown): void {
    this.dispatchEvent(new MessageEvent(name, { data: JSON.stringify(payload) }));
  }
}
