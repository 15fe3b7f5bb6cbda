/**
 * Connects the windows of one test. Node's own `BroadcastChannel` reaches all tests that run at
 * the same time.
 */
export class TestChannel {
  private static readonly all = new Set<TestChannel>();
  onmessage: ((event: { data: unknown }) => void) | null = null;

  constructor(private readonly name: string) {
    TestChannel.all.add(this);
  }

  postMessage(data: unknown): void {
    for (const other of [...TestChannel.all]) {
      if (other !== this && other.name === this.name) other.onmessage?.({ data });
    }
  }

  close(): void {
    TestChannel.all.delete(this);
  }
}
