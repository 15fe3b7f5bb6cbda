import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base, expect } from '@playwright/test';
import { findFreePort } from '../local-engine/base/http/testPort';
import { fetchOwnerCookie } from '../scripts/ownerCookie.mjs';
import { SimulatedPhone } from './simulatedPhone';

/*
 * How to write a browser test. It must pass at the first try, even on a laptop where each step takes
 * ten times as long.
 *
 * - Wait for what the user sees, never for a fixed time, and never assume that something has already
 *   happened. Before you type, wait until the window in front of the field has closed.
 * - To check a short-lived state, such as a running step, stop the bot with
 *   `engine.control({ do: 'halt', at: 'words or step' })`. The same call without `at` continues.
 *   `holdRequests()` does the same for requests.
 * - Poll the state of the engine, the clipboard and the microphone: a page shows "Saved" earlier.
 * - Compare positions with `getStableBoxes()`, which measures all elements in the same frame after
 *   they have stopped moving.
 * - Opening a page is the slowest step, so continue in the open one.
 * - `taskset -c 0 npx playwright test <file>` simulates a slow machine. If a test fails there, first
 *   check whether a user with such a machine would have the same problem.
 */

/** The `storageState` of a browser context that is not the owner's. */
export const strangerState = { cookies: [], origins: [] };

/**
 * The engine process of a test worker. Each test gets an empty data folder and its own settings.
 */
export class TestEngine {
  data = '';
  /** The cookie of the owner's browsers. Empty if everybody has to sign in. */
  ownerCookie = '';
  private env: NodeJS.ProcessEnv = {};
  private process: ChildProcess | null = null;
  constructor(readonly port: number) {}

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  private isRunning(): boolean {
    return this.process?.exitCode === null && this.process.signalCode === null;
  }

  async startEmpty(env: Record<string, string>): Promise<void> {
    const previousData = this.data;
    this.data = await mkdtemp(join(tmpdir(), 'tolva-'));
    const defaults = {
      PORT: String(this.port),
      TOLVA_DATA: this.data,
      TOLVA_TEST: '1',
      TOLVA_PATIENCE: '10',
      TOLVA_OPEN_SIGN_UP: '1',
    };
    this.env = { ...process.env, ...defaults, ...env };
    await this.start();
    // On Windows, the process can still hold files of the previous test, which then remain.
    if (previousData) await rm(previousData, { recursive: true, force: true }).catch(() => {});
  }

  /**
   * A running process reopens its data folder, which is much faster than starting a new process.
   */
  async start(): Promise<void> {
    const running = this.isRunning() ? this.process : null;
    const child =
      running ??
      spawn(process.execPath, ['dist/engine/main.js'], {
        env: this.env,
        stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      });
    this.process = child;
    const { address } = await new Promise<{ address: string }>((resolve, reject) => {
      const fail = () => reject(new Error('The engine exited during its start.'));
      child.once('exit', fail);
      child.once('message', (message) => {
        child.off('exit', fail);
        resolve(message as { address: string });
      });
      running?.send(this.env);
    });
    this.ownerCookie = address.includes('#code=') ? await fetchOwnerCookie(address) : '';
  }

  /** Kills the process without a shutdown, as a power failure does. */
  async kill(): Promise<void> {
    const child = this.process;
    if (!child || !this.isRunning()) return;
    const ended = new Promise((resolve) => child.once('exit', resolve));
    child.kill('SIGKILL');
    await ended;
  }

  /** Makes a new browser context the owner's. */
  get ownerState() {
    const [name = '', value = ''] = this.ownerCookie.split('=');
    const cookie = { name, value, path: '/', expires: -1, httpOnly: true, secure: false };
    const cookies = ['127.0.0.1', 'localhost'].map((domain) => ({
      ...cookie,
      domain,
      sameSite: 'Lax' as const,
    }));
    return { cookies: name ? cookies : [], origins: [] };
  }

  /** Sends a request as the owner at the engine's own computer. */
  fetch(path: string, { headers, ...init }: RequestInit = {}): Promise<Response> {
    return fetch(this.url + path, { ...init, headers: { cookie: this.ownerCookie, ...headers } });
  }

  async control(body: Record<string, unknown>): Promise<Record<string, unknown>> {
    const answer = await this.fetch('/__control', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    if (!answer.ok) throw new Error(`${JSON.stringify(body)}: ${await answer.text()}`);
    return (await answer.json()) as Record<string, unknown>;
  }

  /**
   * Moves the engine's clock to noon, so that no new day and no routine starts during a test.
   * Returns the new time for pages that show dates.
   */
  async advanceToNoon(days = 1): Promise<number> {
    const noon = new Date();
    noon.setDate(noon.getDate() + days);
    const ms = noon.setHours(12, 0, 0, 0) - Date.now();
    return Number((await this.control({ do: 'advance', ms })).now);
  }

  /** Returns the code in the last e-mail that the engine sent. */
  async readEmailedCode(): Promise<string> {
    const emails = await readFile(join(this.data, 'outbox.jsonl'), 'utf8');
    return emails.match(/\b\d{6}\b/g)?.at(-1) ?? '';
  }

  /**
   * Sends JSON as the owner. Throws if it fails, because the test would otherwise fail at a later,
   * misleading step.
   */
  async send<T = unknown>(method: string, path: string, data: object): Promise<T> {
    const answer = await this.fetch(path, {
      method,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(data),
    });
    if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`);
    return (await answer.json()) as T;
  }

  async read<T>(path: string): Promise<T> {
    const answer = await this.fetch(path);
    if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
    return (await answer.json()) as T;
  }
}

interface TestFixtures {
  engineEnv: Record<string, string>;
  engine: TestEngine;
  /** Whether the page connects to the engine through the transport of the phone app. */
  usesPhoneTransport: boolean;
}

interface WorkerFixtures {
  workerEngine: TestEngine;
}

export const test = base.extend<TestFixtures, WorkerFixtures>({
  workerEngine: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
    async ({}, use) => {
      const engine = new TestEngine(await findFreePort());
      await use(engine);
      await engine.kill();
      // The browsers of the bots end only after the engine, and still write files meanwhile.
      await rm(engine.data, { recursive: true, force: true, maxRetries: 10 });
    },
    { scope: 'worker' },
  ],
  engineEnv: [{}, { option: true }],
  engine: async ({ workerEngine, engineEnv }, use) => {
    await workerEngine.startEmpty(engineEnv);
    await use(workerEngine);
  },
  // All contexts and requests of a test are the owner's, unless they set another state.
  storageState: async ({ engine }, use) => use(engine.ownerState),
  usesPhoneTransport: [false, { option: true }],
  page: async ({ page, engine, usesPhoneTransport }, use) => {
    if (!usesPhoneTransport) return use(page);
    const phone = new SimulatedPhone(engine);
    await phone.pair();
    await phone.attach(page.context());
    await use(page);
    expect(phone.requestedUrls).not.toEqual([]);
  },
});

export { expect };
