import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base, expect } from '@playwright/test';
import { findFreePort } from '../local-engine/base/http/testPort';
import { Phone } from './simulatedPhone';

/*
 * A journey has to pass on a laptop where each step takes ten times as long as here, at the first try.
 *
 * - Wait for what a person would see, never for a time, and never take for granted that something has
 *   happened by now. Before you type, wait until the window in front of the field has gone.
 * - What passes by, such as a running step, is looked at while the bot stands still:
 *   `engine.control({ do: 'halt', at: 'words or step' })`, and the same without `at` lets it go on.
 *   `holdBack()` does so with a request.
 * - What the engine, the clipboard or the microphone has by now is polled: a page says "Saved" first.
 * - Places are compared with `placesOf()`: all seen at one moment, and at rest.
 * - Opening a page costs more than anything else: go on in the one that is open.
 * - `taskset -c 0 npx playwright test <file>` shows what a slow machine makes of it. If it fails there,
 *   ask first whether a person with such a machine would meet the same fault.
 */

/** The engine of a worker. Each journey finds it with an empty folder and its own settings. */
export class TestEngine {
  data = '';
  private env: NodeJS.ProcessEnv = {};
  private process: ChildProcess | null = null;
  constructor(readonly port: number) {}

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  private isRunning(): boolean {
    return this.process?.exitCode === null && this.process.signalCode === null;
  }

  async startAnew(env: Record<string, string>): Promise<void> {
    const before = this.data;
    this.data = await mkdtemp(join(tmpdir(), 'tolva-'));
    const own = {
      PORT: String(this.port),
      TOLVA_DATA: this.data,
      TOLVA_TEST: '1',
      TOLVA_PATIENCE: '10',
      TOLVA_OPEN_SIGN_UP: '1',
    };
    this.env = { ...process.env, ...own, ...env };
    await this.start();
    if (before) await rm(before, { recursive: true, force: true });
  }

  /** A process that runs opens its folder anew, which is much quicker than another process. */
  async start(): Promise<void> {
    const running = this.isRunning() ? this.process : null;
    const child =
      running ??
      spawn(process.execPath, ['dist/engine/main.js'], {
        env: this.env,
        stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      });
    this.process = child;
    await new Promise<void>((resolve, reject) => {
      const fail = () => reject(new Error('The engine ended while it started.'));
      child.once('exit', fail);
      child.once('message', () => {
        child.off('exit', fail);
        resolve();
      });
      running?.send(this.env);
    });
  }

  /** Ends the process as a power cut would. */
  async kill(): Promise<void> {
    const child = this.process;
    if (!child || !this.isRunning()) return;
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

  /** Goes on to noon, so that no day and no routine begins during a journey. Gives the time for pages
   * that speak of days. */
  async toNoon(days = 1): Promise<number> {
    const noon = new Date();
    noon.setDate(noon.getDate() + days);
    const ms = noon.setHours(12, 0, 0, 0) - Date.now();
    return Number((await this.control({ do: 'advance', ms })).now);
  }

  /** The code in the letter that was sent last. */
  async readMailedCode(): Promise<string> {
    const letters = await readFile(join(this.data, 'outbox.jsonl'), 'utf8');
    return letters.match(/\b\d{6}\b/g)?.at(-1) ?? '';
  }

  /** What the owner changes at the computer itself. It has to work: a journey that goes on without it
   * fails somewhere else. */
  async change<T = unknown>(method: string, path: string, data: object): Promise<T> {
    const answer = await fetch(this.url + path, {
      method,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(data),
    });
    if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`);
    return (await answer.json()) as T;
  }

  async read<T>(path: string): Promise<T> {
    const answer = await fetch(this.url + path);
    if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
    return (await answer.json()) as T;
  }
}

interface OfTest {
  engineEnv: Record<string, string>;
  engine: TestEngine;
  /** The page reaches the engine through the transport of the phone app. */
  byPhone: boolean;
}

interface OfWorker {
  workerEngine: TestEngine;
}

export const test = base.extend<OfTest, OfWorker>({
  workerEngine: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names of this pattern
    async ({}, use) => {
      const engine = new TestEngine(await findFreePort());
      await use(engine);
      await engine.kill();
      await rm(engine.data, { recursive: true, force: true });
    },
    { scope: 'worker' },
  ],
  engineEnv: [{}, { option: true }],
  engine: async ({ workerEngine, engineEnv }, use) => {
    await workerEngine.startAnew(engineEnv);
    await use(workerEngine);
  },
  byPhone: [false, { option: true }],
  page: async ({ page, engine, byPhone }, use) => {
    if (!byPhone) return use(page);
    const phone = new Phone(engine);
    await phone.pair();
    await phone.plugInto(page.context());
    await use(page);
    expect(phone.asked).not.toEqual([]);
  },
});

export { expect };
