import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Door, openDoor } from './base/http/door';
import { startOfDay } from './homes/routines/days';
import type { Run } from './homes/routines/routines';
import { openEngine } from './openEngine';
import { listen } from './server';
import type { Settings } from './settings';
import { readerPath } from './testReader';
import type { MessageRecord } from './wire';

type Json = Record<string, unknown>;

export interface Answer<Body = Json> {
  status: number;
  body: Body;
  headers: Headers;
}

/** A frame as it came over the wire, with its id if it had one. */
export interface SeenFrame extends Json {
  id?: string;
  kind: string;
  event?: Json;
  message?: MessageRecord;
  run?: Run;
}

/** A whole engine for one test, with its own port and data. Its bots work at ten times the pace. */
export class TestEngine {
  /** Calls that were refused, and whose answer nobody has looked at. */
  private readonly refused = new Set<string>();

  private constructor(
    readonly folder: string,
    readonly engine: ReturnType<typeof openEngine>,
    readonly server: Awaited<ReturnType<typeof listen>>,
    private readonly doorForOthers: Door,
  ) {}

  static async start(changes: Partial<Settings> = {}): Promise<TestEngine> {
    const folder = changes.dataFolder ?? mkdtempSync(join(tmpdir(), 'tolva-engine-'));
    const engine = openEngine({
      port: 0,
      clientFolder: folder,
      runnerPath: join(folder, 'runner.mjs'),
      readerPath,
      hosts: [],
      needsSignIn: false,
      isOpen: true,
      isTest: true,
      isFast: true,
      localServers: [],
      github: { clientId: 'test' },
      makersUrl: 'http://127.0.0.1:9',
      ...changes,
      dataFolder: folder,
    });
    const server = await listen(engine);
    return new TestEngine(folder, engine, server, await openDoor(server, 'wifi', '127.0.0.1'));
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  /** Where other computers ask. */
  get urlForOthers(): string {
    return `http://127.0.0.1:${this.doorForOthers.port}`;
  }

  /** Ends the engine; its data stays for the next one. */
  async stop(): Promise<void> {
    this.doorForOthers.shut();
    await this.engine.close();
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  async restart(): Promise<TestEngine> {
    await this.stop();
    return TestEngine.start({ dataFolder: this.folder });
  }

  async remove(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true, force: true });
    // What a test only does in passing, such as its set-up, has to work.
    if (this.refused.size > 0) throw new Error(`Refused: ${[...this.refused].join('\n')}`);
  }

  /** Goes on to twenty past two of the next night: no day and no hour begins while a test counts. */
  awayFromMidnight(timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone): void {
    const { clock } = this.engine;
    const now = clock.now();
    clock.advance(startOfDay(now, timeZone, 1) + 140 * 60_000 - now);
  }

  /** A call that names its sender comes from another computer. */
  async call<Body = Json>(
    method: string,
    path: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<Answer<Body>> {
    const url = 'x-forwarded-for' in headers ? this.urlForOthers : this.url;
    const answer = await fetch(url + path, {
      method,
      headers: { 'content-type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    const text = await answer.text();
    const isJson = answer.headers.get('content-type')?.includes('json');
    const parsed = isJson ? JSON.parse(text) : text;
    const { status, headers: fields } = answer;
    const line = `${method} ${path} ${status} ${text}`;
    if (!answer.ok) this.refused.add(line);
    const show = <Value>(value: Value) => {
      this.refused.delete(line);
      return value;
    };
    return {
      get status() {
        return show(status);
      },
      get body() {
        return show(parsed as Body);
      },
      headers: fields,
    };
  }

  /** The bot that every workspace opens with. */
  async mainBot(): Promise<{ id: string; threadId: string }> {
    const { body } = await this.call<{ bots: { id: string; threadId: string }[] }>(
      'GET',
      '/api/bots',
    );
    return body.bots[0] as { id: string; threadId: string };
  }

  async send(text: string, fields: Json = {}): Promise<Answer> {
    const { id, threadId } = await this.mainBot();
    const sendId = `send ${Math.random()}`;
    return this.call('POST', `/api/bots/${id}/messages`, { text, threadId, sendId, ...fields });
  }

  async messages(threadId?: string): Promise<MessageRecord[]> {
    const id = threadId ?? (await this.mainBot()).threadId;
    const path = `/api/threads/${id}/messages?limit=500`;
    return (await this.call<{ messages: MessageRecord[] }>('GET', path)).body.messages;
  }

  /** Waits until the thread's turn and everything behind it is over; gives its messages. */
  async idle(threadId?: string): Promise<MessageRecord[]> {
    const id = threadId ?? (await this.mainBot()).threadId;
    for (let turn = this.engine.turns.of(id); turn; turn = this.engine.turns.of(id))
      await turn.done;
    return this.messages(id);
  }

  /** Sends a message and gives the last one of the answer; below it may stand what was changed. */
  async ask(text: string): Promise<MessageRecord> {
    await this.send(text);
    return (await this.idle()).findLast(({ kind }) => kind !== 'digest') as MessageRecord;
  }

  /** All that the engine has mailed. */
  readLetters = (): string => readFileSync(join(this.folder, 'outbox.jsonl'), 'utf8');

  /** The code in the letter that was sent last. */
  readMailedCode(): string {
    return (
      this.readLetters()
        .match(/\b\d{6}\b/g)
        ?.at(-1) ?? ''
    );
  }

  async stream(since?: string, headers: Record<string, string> = {}): Promise<TestStream> {
    const query = since === undefined ? '' : `?since=${encodeURIComponent(since)}`;
    const stream = new TestStream();
    await stream.open(`${this.url}/api/events${query}`, headers);
    await stream.next((frame) => frame.kind === 'hello');
    return stream;
  }
}

/** An event stream that keeps what it hears. */
export class TestStream {
  readonly frames: SeenFrame[] = [];
  isOver = false;
  private readonly stopper = new AbortController();
  private wake: () => void = () => {};

  async open(url: string, headers: Record<string, string>): Promise<void> {
    const answer = await fetch(url, { headers, signal: this.stopper.signal });
    if (!answer.ok || !answer.body) throw new Error(`The stream answered ${answer.status}.`);
    void this.read(answer.body);
  }

  close(): void {
    this.stopper.abort();
  }

  get lastId(): string | undefined {
    return this.frames.findLast((frame) => frame.id)?.id;
  }

  /** The first frame that fits, however long it takes to come. */
  async next(fits: (frame: SeenFrame) => boolean): Promise<SeenFrame> {
    for (;;) {
      const frame = this.frames.find(fits);
      if (frame) return frame;
      if (this.isOver) throw new Error('The stream ended before this frame.');
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
  }

  private async read(body: ReadableStream<Uint8Array>): Promise<void> {
    const decoder = new TextDecoder();
    let text = '';
    try {
      for await (const piece of body) {
        const events = (text + decoder.decode(piece, { stream: true })).split('\n\n');
        text = events.pop() ?? '';
        this.frames.push(...events.map(readFrame));
        this.wake();
      }
    } catch {
      // A cut stream simply ends.
    }
    this.isOver = true;
    this.wake();
  }
}

function readFrame(event: string): SeenFrame {
  const [, id] = /^id: (.*)$/m.exec(event) ?? [];
  const [, data = '{}'] = /^data: (.*)$/m.exec(event) ?? [];
  return { ...JSON.parse(data), id };
}
