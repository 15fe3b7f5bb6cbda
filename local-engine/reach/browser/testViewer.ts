/**
 * Plays a watching window over HTTP: it opens the event stream, keeps what it parses, and posts
 * actions under the id that the `ready` event brought. Reading goes on in the background and wakes
 * whoever waits in `next`, which then searches the kept events again. Actions that carry the id
 * therefore need an opened stream first.
 */
type Data = Record<string, unknown>;

/** A window that watches the browser of a bot, as a page of the app would. */
export class TestViewer {
  readonly events: { name: string; data: Data }[] = [];
  id = '';
  status = 0;
  /** Whether pictures are confirmed, as a page does that can follow. */
  confirms = true;
  isOver = false;
  private readonly stopper = new AbortController();
  private wake: () => void = () => {};

  private constructor(private readonly url: string) {}

  static async open(engineUrl: string, botId: string, query = ''): Promise<TestViewer> {
    const viewer = new TestViewer(`${engineUrl}/api/bots/${botId}/browser`);
    const answer = await fetch(`${viewer.url}/live?${query}`, { signal: viewer.stopper.signal });
    viewer.status = answer.status;
    // A refused stream counts as over, so `next` throws at once instead of waiting for events that
    // cannot come.
    viewer.isOver = !answer.ok;
    if (answer.ok && answer.body) {
      void viewer.read(answer.body);
      viewer.id = String((await viewer.next('ready')).viewerId);
    }
    return viewer;
  }

  /** The latest event of a name, or the first one that comes and fits. */
  async next(name: string, fits: (data: Data) => boolean = () => true): Promise<Data> {
    for (;;) {
      // Only the latest event of the name is tested, and it may have come before the call. A
      // fitting one that was followed by another that does not fit is passed over.
      const last = this.events.findLast((event) => event.name === name);
      if (last && fits(last.data)) return last.data;
      if (this.isOver) throw new Error(`The stream ended without "${name}".`);
      await new Promise<void>((resolve) => {
        // There is room for one waiter, so calls that have to wait must follow one another.
        this.wake = resolve;
      });
    }
  }

  async act(action: object): Promise<{ status: number; error?: string }> {
    const answer = await fetch(`${this.url}/action`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ viewerId: this.id, ...action }),
    });
    return { status: answer.status, ...(await answer.json()) };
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
    const answer = await fetch(`${this.url}/upload?chooser=${chooser}`, {
      method: 'POST',
      body: form,
    });
    return answer.status;
  }

  close(): void {
    this.stopper.abort();
  }

  private async read(body: ReadableStream<Uint8Array>): Promise<void> {
    const decoder = new TextDecoder();
    let text = '';
    try {
      for await (const piece of body) {
        // A piece may end in the middle of an event or of a character. The decoder holds back the
        // unfinished bytes, and the last part after the split waits in `text` for the next piece.
        const blocks = (text + decoder.decode(piece, { stream: true })).split('\n\n');
        text = blocks.pop() ?? '';
        for (const block of blocks) this.hear(block);
        this.wake();
      }
    } catch {
      // A cut stream simply ends.
    }
    // Set before the wake, so that a waiter finds the stream over and throws instead of sleeping
    // again.
    this.isOver = true;
    this.wake();
  }

  private hear(block: string): void {
    const [, name = ''] = /^event: (.*)$/m.exec(block) ?? [];
    const [, json = '{}'] = /^data: (.*)$/m.exec(block) ?? [];
    const data: Data = JSON.parse(json);
    this.events.push({ name, data });
    if (name === 'frame' && this.confirms) void this.act({ type: 'ack', seq: data.seq });
  }
}
