/*
 * Stands in for the browser's `EventSource` during tests. After `install`, code that opens a
 * stream creates an instance of this class, which the test picks up through `last` and drives with
 * `emit` or by calling the handler fields.
 */
import { vi } from 'vitest';

/** An event stream that the test controls. */
export class FakeEventSource extends EventTarget {
  static readonly all: FakeEventSource[] = [];
  isClosed = false;
  onopen: (() => void) | null = null;
  onerror: (() => void) | null = null;
  onmessage: (() => void) | null = null;

  constructor(readonly path: string) {
    super();
    FakeEventSource.all.push(this);
  }

  static install(): void {
    // Empties the shared array in place, so that `last` cannot return a stream from an earlier
    // test.
    FakeEventSource.all.length = 0;
    vi.stubGlobal('EventSource', FakeEventSource);
  }

  static get last(): FakeEventSource {
    const source = FakeEventSource.all.at(-1);
    if (!source) throw new Error('No event stream was opened.');
    return source;
  }

  close(): void {
    this.isClosed = true;
  }

  emit(name: string, payload: unknown): void {
    this.dispatchEvent(new MessageEvent(name, { data: JSON.stringify(payload) }));
  }
}
