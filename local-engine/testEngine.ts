import { cpSync, mkdtempSync, readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fetchOwnerCookie } from '../scripts/ownerCookie.mjs';
import { openRemoteListener, type RemoteListener } from './base/http/remoteListener';
import { removeWhenFree } from './base/removeWhenFree';
import { startOfDay } from './base/texts/startOfDay';
import type { TestModel } from './integrations/models/testModel';
import { openEngine } from './openEngine';
import { createOwnerAddress } from './people/ownerAddress';
import { listen } from './server';
import type { Settings } from './settings';
import { readerPath, tablesPath } from './testReader';
import type { MessageRecord } from './wire';
import type { Run } from './workspaces/routines/routines';

type Json = Record<string, unknown>;

export interface ApiResponse<Body = Json> {
  status: number;
  body: Body;
  headers: Headers;
}

/** A frame as received, with its event id if it had one. */
export interface ReceivedFrame extends Json {
  id?: string;
  kind: string;
  event?: Json;
  message?: MessageRecord;
  run?: Run;
}

/**
 * A complete engine for one test, with its own port and data folder. Its bots work ten times
 * faster.
 */
export class TestEngine {
  /** The cookie of the owner's browser. Empty if everybody has to sign in. */
  ownerCookie = '';
  /** Failed requests whose response the test has not looked at. */
  private readonly uncheckedFailures = new Set<string>();

  private constructor(
    readonly folder: string,
    readonly engine: ReturnType<typeof openEngine>,
    readonly server: Awaited<ReturnType<typeof listen>>,
    private readonly remoteListener: RemoteListener,
  ) {}

  static async start(changes: Partial<Settings> = {}): Promise<TestEngine> {
    const folder = changes.dataFolder ?? mkdtempSync(join(tmpdir(), 'tolva-engine-'));
    const engine = openEngine({
      port: 0,
      clientFolder: folder,
      runnerPath: join(folder, 'runner.mjs'),
      readerPath,
      tablesPath,
      hosts: [],
      needsSignIn: false,
      isSignUpOpen: true,
      isTest: true,
      isFast: true,
      localServers: [],
      github: { clientId: 'test' },
      testProviderUrl: 'http://127.0.0.1:9',
      ...changes,
      dataFolder: folder,
    });
    const server = await listen(engine).catch(async (error) => {
      await engine.close();
      throw error;
    });
    const remoteListener = await openRemoteListener(server, 'wifi', '127.0.0.1');
    const tolva = new TestEngine(folder, engine, server, remoteListener);
    if (!engine.settings.needsSignIn) await tolva.openOwnerBrowser();
    return tolva;
  }

  /** The following requests come from a new browser of the owner. */
  async openOwnerBrowser(): Promise<void> {
    this.ownerCookie = await fetchOwnerCookie(createOwnerAddress(this.engine, this.url));
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  /** Requests to this address count as requests from other computers. */
  get remoteUrl(): string {
    return `http://127.0.0.1:${this.remoteListener.port}`;
  }

  /** Stops the engine. Its data folder stays for a restart. */
  async stop(): Promise<void> {
    this.remoteListener.close();
    await this.engine.close();
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  async restart(): Promise<TestEngine> {
    await this.stop();
    return TestEngine.start({ dataFolder: this.folder });
  }

  /** Continues with what is on the disk at this moment, as after a power cut. */
  async cutPower(): Promise<TestEngine> {
    const folder = mkdtempSync(join(tmpdir(), 'tolva-engine-'));
    cpSync(this.folder, folder, { recursive: true });
    await this.remove();
    return TestEngine.start({ dataFolder: folder });
  }

  async remove(): Promise<void> {
    await this.stop();
    await removeWhenFree(this.folder);
    // Requests whose response the test ignores, such as those of its set-up, must succeed.
    if (this.uncheckedFailures.size > 0)
      throw new Error(`Unexpected failed requests:\n${[...this.uncheckedFailures].join('\n')}`);
  }

  /** Moves the clock to 2:20 of the next night, so that no day or hour begins during the test. */
  awayFromMidnight(timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone): void {
    const { clock } = this.engine;
    const now = clock.now();
    clock.advance(startOfDay(now, timeZone, 1) + 140 * 60_000 - now);
  }

  /** Without a session, requests from this computer are the owner's. An empty cookie makes them a stranger's. */
  private asOwner = (headers: Record<string, string>): Record<string, string> =>
    'authorization' in headers ? headers : { cookie: this.ownerCookie, ...headers };

  /** Sends a request from this computer. */
  fetch(path: string, init: RequestInit & { headers?: Record<string, string> } = {}) {
    return fetch(this.url + path, { ...init, headers: this.asOwner(init.headers ?? {}) });
  }

  /** A request with `x-forwarded-for` comes from another computer. */
  async call<Body = Json>(
    method: string,
    path: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<ApiResponse<Body>> {
    const init = {
      method,
      headers: { 'content-type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    };
    const answer =
      'x-forwarded-for' in headers
        ? await fetch(this.remoteUrl + path, init)
        : await this.fetch(path, init);
    const text = await answer.text();
    const isJson = answer.headers.get('content-type')?.includes('json');
    const parsed = isJson ? JSON.parse(text) : text;
    const { status, headers: fields } = answer;
    const line = `${method} ${path} ${status} ${text}`;
    if (!answer.ok) this.uncheckedFailures.add(line);
    const markChecked = <Value>(value: Value) => {
      this.uncheckedFailures.delete(line);
      return value;
    };
    return {
      get status() {
        return markChecked(status);
      },
      get body() {
        return markChecked(parsed as Body);
      },
      headers: fields,
    };
  }

  /** The bot that every new workspace starts with. */
  async mainBot(): Promise<{ id: string; threadId: string }> {
    const { body } = await this.call<{ bots: { id: string; threadId: string }[] }>(
      'GET',
      '/api/bots',
    );
    return body.bots[0] as { id: string; threadId: string };
  }

  /** The main bot answers with this model from now on. Returns the id of the connection. */
  async connectModel({ url, key }: Pick<TestModel, 'url' | 'key'>, name = 'small') {
    const server = { displayName: 'Maker', url, key: key ?? undefined };
    const path = '/api/instances/openai-compat';
    const { body } = await this.call<{ instanceId: string }>('POST', path, server);
    const modelSelection = { instanceId: body.instanceId, model: name };
    await this.call('PATCH', `/api/bots/${(await this.mainBot()).id}`, { modelSelection });
    return body.instanceId;
  }

  async send(text: string, fields: Json = {}): Promise<ApiResponse> {
    const { id, threadId } = await this.mainBot();
    const sendId = `send ${Math.random()}`;
    return this.call('POST', `/api/bots/${id}/messages`, { text, threadId, sendId, ...fields });
  }

  async messages(threadId?: string): Promise<MessageRecord[]> {
    const id = threadId ?? (await this.mainBot()).threadId;
    const path = `/api/threads/${id}/messages?limit=500`;
    return (await this.call<{ messages: MessageRecord[] }>('GET', path)).body.messages;
  }

  /** Waits until the thread has no running or queued turn, and returns its messages. */
  async waitUntilIdle(threadId?: string): Promise<MessageRecord[]> {
    const id = threadId ?? (await this.mainBot()).threadId;
    for (let turn = this.engine.turns.get(id); turn; turn = this.engine.turns.get(id))
      await turn.done;
    return this.messages(id);
  }

  /** Sends a message and returns the last message of the answer, without the summary of changes. */
  async ask(text: string): Promise<MessageRecord> {
    await this.send(text);
    return (await this.waitUntilIdle()).findLast(({ kind }) => kind !== 'digest') as MessageRecord;
  }

  /** Returns all mail that the engine has sent. */
  readSentMail = (): string => readFileSync(join(this.folder, 'outbox.jsonl'), 'utf8');

  /** Returns the code from the last mail. */
  readMailedCode(): string {
    return (
      this.readSentMail()
        .match(/\b\d{6}\b/g)
        ?.at(-1) ?? ''
    );
  }

  async stream(since?: string, headers: Record<string, string> = {}): Promise<TestStream> {
    const query = since === undefined ? '' : `?since=${encodeURIComponent(since)}`;
    const stream = new TestStream();
    await stream.open(`${this.url}/api/events${query}`, this.asOwner(headers));
    await stream.next((frame) => frame.kind === 'hello');
    return stream;
  }
}

/** An event stream that stores all received frames. */
export class TestStream {
  readonly frames: ReceivedFrame[] = [];
  isOver = false;
  private readonly stopper = new AbortController();
  private wake: () => void = () => {};

  async open(url: string, headers: Record<string, string>): Promise<void> {
    const answer = await fetch(url, { headers, signal: this.stopper.signal });
    if (!answer.ok || !answer.body)
      throw new Error(`The event stream failed with status ${answer.status}.`);
    void this.read(answer.body);
  }

  close(): void {
    this.stopper.abort();
  }

  get lastId(): string | undefined {
    return this.frames.findLast((frame) => frame.id)?.id;
  }

  /** Returns the first matching frame, and waits for it if necessary. */
  async next(matches: (frame: ReceivedFrame) => boolean): Promise<ReceivedFrame> {
    for (;;) {
      const frame = this.frames.find(matches);
      if (frame) return frame;
      if (this.isOver) throw new Error('The event stream ended before the expected frame.');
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
      // A stream that the engine has cut off is not an error.
    }
    this.isOver = true;
    this.wake();
  }
}

function readFrame(event: string): ReceivedFrame {
  const [, id] = /^id: (.*)$/m.exec(event) ?? [];
  const [, data = '{}'] = /^data: (.*)$/m.exec(event) ?? [];
  return { ...JSON.parse(data), id };
}
