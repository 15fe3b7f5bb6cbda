import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base, expect } from '@playwright/test';

/** An engine of its own for one test, with its own port and data. */
export class TestEngine {
  private process: ChildProcess | null = null;
  constructor(
    readonly port: number,
    readonly data: string,
    private readonly env: Record<string, string> = {},
  ) {}

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  async start(): Promise<void> {
    const child = spawn(process.execPath, ['dist/engine/main.js'], {
      env: {
        ...process.env,
        PORT: String(this.port),
        TOLVA_DATA: this.data,
        TOLVA_TEST: '1',
        TOLVA_OPEN_SIGN_UP: '1',
        ...this.env,
      },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    this.process = child;
    while (child.exitCode === null && child.signalCode === null) {
      try {
        if ((await fetch(`${this.url}/api/auth/session`)).status < 500) return;
      } catch {
        // Not listening yet.
      }
      await new Promise((resolve) => setTimeout(resolve, 25));
    }
    throw new Error('The engine ended while it started.');
  }

  /** Ends the process as a power cut would. */
  async kill(): Promise<void> {
    const child = this.process;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = new Promise((resolve) => child.once('exit', resolve));
    child.kill('SIGKILL');
    await ended;
  }

  async control(body: Record<string, unknown>): Promise<Record<string, unknown>> {
    const answer = await fetch(`${this.url}/__control`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    if (!answer.ok) throw new Error(`${JSON.stringify(body)}: ${await answer.text()}`);
    return (await answer.json()) as Record<string, unknown>;
  }

  /** The code in the letter that was sent last. */
  async readMailedCode(): Promise<string> {
    const letters = await readFile(join(this.data, 'outbox.jsonl'), 'utf8');
    return letters.match(/\b\d{6}\b/g)?.at(-1) ?? '';
  }

  async read<T>(path: string): Promise<T> {
    const answer = await fetch(this.url + path);
    if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
    return (await answer.json()) as T;
  }
}

function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer();
    server.once('error', reject);
    server.listen(0, '127.0.0.1', () => {
      const address = server.address();
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0));
    });
  });
}

export const test = base.extend<{ engineEnv: Record<string, string>; engine: TestEngine }>({
  engineEnv: [{}, { option: true }],
  engine: async ({ engineEnv }, use) => {
    const data = await mkdtemp(join(tmpdir(), 'tolva-'));
    const engine = new TestEngine(await freePort(), data, engineEnv);
    await engine.start();
    await use(engine);
    await engine.kill();
    await rm(data, { recursive: true, force: true });
  },
});

export { expect };
