/*
 * Plays a viewer of a bot's browser over HTTP. One live request stays open while a background loop
 * turns its stream into a growing list of events, which `next()` searches and waits on. Actions
 * and uploads travel as separate POST requests. The `ready` event brings the id that actions send
 * along, so opening waits for it.
 */
import type { TestEngine } from '../../testEngine';

type Data = Record<string, unknown>;

export class TestViewer {
  readonly events: { name: string; data: Data }[] = [];
  id = '';
  status = 0;
  confirmsPictures = true;
  hasEnded = false;
  private readonly abortController = new AbortController();
  /**
   * Holds one waiter, and a second `next()` waiting at the same time would replace the first, so
   * wait for one event at a time.
   */
  private wake: () => void = () => {};

  private constructor(
    private readonly tolva: TestEngine,
    private readonly path: string,
  ) {}

  /**
   * A refused request does not throw: the viewer comes back with its status, already ended and
   * without an id.
   */
  static async open(tolva: TestEngine, botId: string, query = ''): Promise<TestViewer> {
    const viewer = new TestViewer(tolva, `/api/bots/${botId}/browser`);
    const response = await tolva.fetch(`${viewer.path}/live?${query}`, {
      signal: viewer.abortController.signal,
    });
    viewer.status = response.status;
    viewer.hasEnded = !response.ok;
    if (response.ok && response.body) {
      void viewer.read(response.body);
      viewer.id = String((await viewer.next('ready')).viewerId);
    }
    return viewer;
  }

  /**
   * Only the latest event of a name counts, even if it came before the call. An earlier match
   * followed by a newer event that does not match is passed over.
   */
  async next(name: string, matches: (data: Data) => boolean = () => true): Promise<Data> {
    for (;;) {
      const last = this.events.findLast((event) => event.name === name);
      if (last && matches(last.data)) return last.data;
      if (this.hasEnded) throw new Error(`The stream ended before the event "${name}".`);
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
  }

  async act(action: object): Promise<{ status: number; error?: string }> {
    const response = await this.tolva.fetch(`${this.path}/action`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ viewerId: this.id, ...action }),
    });
    return { status: response.status, ...(await response.json()) };
  }

  async take(): Promise<void> {
    await this.act({ type: 'take' });
    await this.next('control', ({ controlling }) => controlling === true);
  }

  click(x: number, y: number): Promise<{ status: number }> {
    const press = { type: 'input_mouse', x, y, button: 'left', clickCount: 1 };
    const events = ['mousePressed', 'mouseReleased'].map((eventType) => ({ ...press, eventType }));
    return this.act({ type: 'input_batch', events });
  }

  async upload(chooser: string, name: string, content: string): Promise<number> {
    const form = new FormData();
    form.append('file', new File([content], name));
    const response = await this.tolva.fetch(`${this.path}/upload?chooser=${chooser}`, {
      method: 'POST',
      body: form,
    });
    return response.status;
  }

  close(): void {
    this.abortController.abort();
  }

  private async read(body: ReadableStream<Uint8Array>): Promise<void> {
    const decoder = new TextDecoder();
    let text = '';
    try {
      for await (const piece of body) {
        // A piece may end inside an event: `event: a\n\nevent: b` gives one block and keeps
        // `event: b` for the next piece.
        const blocks = (text + decoder.decode(piece, { stream: true })).split('\n\n');
        text = blocks.pop() ?? '';
        for (const block of blocks) this.handleEvent(block);
        this.wake();
      }
    } catch {
      // A lost connection ends the stream as well.
    }
    // Set before waking, so that a waiting `next()` throws instead of waiting again.
    this.hasEnded = true;
    this.wake();
  }

  private handleEvent(block: string): void {
    const [, name = ''] = /^event: (.*)$/m.exec(block) ?? [];
    const [, json = '{}'] = /^data: (.*)$/m.exec(block) ?? [];
    const data: Data = JSON.parse(json);
    this.events.push({ name, data });
    // Not awaited, so that reading goes on while the confirmation is under way.
    if (name === 'frame' && this.confirmsPictures) void this.act({ type: 'ack', seq: data.seq });
  }
}
