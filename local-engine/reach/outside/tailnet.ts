import type { Server } from 'node:http';
import { request } from 'node:https';
import { type Door, openDoor } from '../../base/http/door';
import { Refusal } from '../../base/http/refusal';
import type { Settings } from '../../settings';
import { type HelperProgram, startHelper } from './helperProgram';
import { askTailscale, type TailscaleProblem, type TailscaleState } from './tailscale';

const LONGEST_ANSWER = 8000;
const SERVED = /available within your tailnet/i;

/** The address of this computer in the user's Tailscale network, with https. */
export class Tailnet {
  private door: Door | null = null;
  private serving: (HelperProgram & { name: string }) | null = null;
  private stopping: Promise<void> | undefined;
  private known: TailscaleState | null = null;
  /** Whether a request by that address has found its way back to this engine. */
  private answers = false;

  constructor(
    private readonly server: Server,
    private readonly settings: Settings,
  ) {}

  private get port(): number {
    return this.settings.tailnetPort ?? 443;
  }

  get origin(): string | null {
    return this.serving && new URL(`https://${this.serving.name}:${this.port}`).origin;
  }

  get hosts(): string[] {
    return this.origin ? [new URL(this.origin).host] : [];
  }

  get state() {
    const { known, origin, answers } = this;
    const isRenamed = this.serving && known?.name && known.name !== this.serving.name;
    const missing: TailscaleProblem | null = isRenamed ? 'custom-name' : 'not-listening';
    return {
      name: known?.name ?? null,
      network: known?.tailnet ?? null,
      origin,
      isReady: origin !== null && answers,
      problem: known?.problem ?? (origin !== null && !answers ? missing : null),
    };
  }

  /** Whether a phone asks from this address, or this computer itself. */
  async isPhone(address: string): Promise<boolean> {
    if (this.known?.own.includes(address)) return true;
    // Who is new in the network is not known yet.
    if (!this.known?.isPhone.has(address)) this.known = await askTailscale();
    return this.known.isPhone.get(address) === true;
  }

  /** Has the address served, and anew when its name has changed. */
  async open(): Promise<void> {
    this.known = await askTailscale();
    const { command, problem, name } = this.known;
    if (problem || !name) {
      this.stopServing();
      if (problem !== 'not-installed' && problem !== 'no-cli') return;
      throw new Refusal(409, problem, 'This computer has no Tailscale that could be switched on.');
    }
    if (this.serving?.name !== name || !this.serving.isRunning()) {
      this.stopServing();
      // Until then it keeps the port.
      await this.stopping;
      this.door ??= await openDoor(this.server, 'tailscale', '127.0.0.1');
      const target = `http://127.0.0.1:${this.door.port}`;
      // In the foreground: what it serves is gone with it, and no other program inherits the name.
      const helper = await startHelper(command, ['serve', `--https=${this.port}`, target], SERVED);
      this.serving = { ...helper, name };
    }
  }

  isLost(): boolean {
    return !this.serving?.isRunning();
  }

  close(): void {
    this.stopServing();
    this.door?.shut();
    this.door = null;
    this.known = null;
  }

  private stopServing(): void {
    this.stopping = this.serving?.stop() ?? this.stopping;
    this.serving = null;
    this.answers = false;
  }

  async tryAddress(): Promise<void> {
    const { origin } = this;
    this.answers = origin !== null && (await this.leadsHere(origin));
  }

  private leadsHere(origin: string): Promise<boolean> {
    const isPlayed = this.settings.tailnetPort !== undefined;
    return new Promise((resolve) => {
      const call = request(`${origin}/api/auth/session`, {
        timeout: LONGEST_ANSWER,
        ...(isPlayed && { lookup: toHere, rejectUnauthorized: false }),
      });
      call.once('response', (answer) => {
        answer.resume();
        resolve(answer.statusCode === 200);
      });
      call.once('timeout', () => call.destroy());
      call.once('error', () => resolve(false));
      call.end();
    });
  }
}

/** A test plays the network on this computer. */
const toHere = (_name: string, options: { all?: boolean }, found: (...answer: never[]) => void) => {
  const here = options.all ? [null, [{ address: '127.0.0.1', family: 4 }]] : [null, '127.0.0.1', 4];
  found(...(here as never[]));
};
