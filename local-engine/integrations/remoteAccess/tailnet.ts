import type { Server } from 'node:http';
import { request } from 'node:https';
import { ApiError } from '../../base/http/apiError';
import { openRemoteListener, type RemoteListener } from '../../base/http/remoteListener';
import type { Settings } from '../../settings';
import { type BackgroundProgram, startBackgroundProgram } from './backgroundProgram';
import { readTailscaleStatus, type TailscaleProblem, type TailscaleState } from './tailscale';

const RESPONSE_TIMEOUT_MS = 8000;
const SERVE_READY_PATTERN = /available within your tailnet/i;

/** Serves this engine with HTTPS in the user's Tailscale network. */
export class Tailnet {
  private listener: RemoteListener | null = null;
  private serveProgram: (BackgroundProgram & { name: string }) | null = null;
  private stopped: Promise<void> | undefined;
  private status: TailscaleState | null = null;
  /** Whether a request to the address has reached this engine. */
  private isReachable = false;

  constructor(
    private readonly server: Server,
    private readonly settings: Settings,
  ) {}

  private get port(): number {
    return this.settings.tailnetPort ?? 443;
  }

  get origin(): string | null {
    return this.serveProgram && new URL(`https://${this.serveProgram.name}:${this.port}`).origin;
  }

  get hosts(): string[] {
    return this.origin ? [new URL(this.origin).host] : [];
  }

  get state() {
    const { status, origin, isReachable } = this;
    const isRenamed = this.serveProgram && status?.name && status.name !== this.serveProgram.name;
    const missing: TailscaleProblem | null = isRenamed ? 'custom-name' : 'not-listening';
    return {
      name: status?.name ?? null,
      network: status?.tailnet ?? null,
      origin,
      isReady: origin !== null && isReachable,
      problem: status?.problem ?? (origin !== null && !isReachable ? missing : null),
    };
  }

  /** Whether the address belongs to a phone, or to this computer itself. */
  async isPhone(address: string): Promise<boolean> {
    if (this.status?.ownAddresses.includes(address)) return true;
    // The stored status does not contain devices that joined later.
    if (!this.status?.phoneByAddress.has(address)) this.status = await readTailscaleStatus();
    return this.status.phoneByAddress.get(address) === true;
  }

  /**
   * Makes this engine available in the tailnet. Starts again if the name of this computer has
   * changed.
   */
  async open(): Promise<void> {
    this.status = await readTailscaleStatus();
    const { command, problem, name } = this.status;
    if (problem || !name) {
      this.stopServing();
      if (problem !== 'not-installed' && problem !== 'no-cli') return;
      throw new ApiError(409, problem, 'This computer has no Tailscale that could be switched on.');
    }
    if (this.serveProgram?.name !== name || !this.serveProgram.isRunning()) {
      this.stopServing();
      // The previous Tailscale program uses the port until it has ended.
      await this.stopped;
      this.listener ??= await openRemoteListener(this.server, 'tailscale', '127.0.0.1');
      const target = `http://127.0.0.1:${this.listener.port}`;
      // `tailscale serve` runs in the foreground, so it stops serving when the program ends. The
      // address then leads nowhere instead of to another program on this port.
      const helper = await startBackgroundProgram(
        command,
        ['serve', `--https=${this.port}`, target],
        SERVE_READY_PATTERN,
      );
      this.serveProgram = { ...helper, name };
    }
  }

  isStopped(): boolean {
    return !this.serveProgram?.isRunning();
  }

  close(): void {
    this.stopServing();
    this.listener?.close();
    this.listener = null;
    this.status = null;
  }

  private stopServing(): void {
    this.stopped = this.serveProgram?.stop() ?? this.stopped;
    this.serveProgram = null;
    this.isReachable = false;
  }

  async checkAddress(): Promise<void> {
    const { origin } = this;
    this.isReachable = origin !== null && (await this.isThisEngine(origin));
  }

  private isThisEngine(origin: string): Promise<boolean> {
    const isSimulated = this.settings.tailnetPort !== undefined;
    return new Promise((resolve) => {
      const call = request(`${origin}/api/auth/session`, {
        timeout: RESPONSE_TIMEOUT_MS,
        ...(isSimulated && { lookup: lookupLocalhost, rejectUnauthorized: false }),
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

/** A DNS lookup for tests, in which all names of the tailnet lead to this computer. */
const lookupLocalhost = (
  _name: string,
  options: { all?: boolean },
  found: (...answer: never[]) => void,
) => {
  const here = options.all ? [null, [{ address: '127.0.0.1', family: 4 }]] : [null, '127.0.0.1', 4];
  found(...(here as never[]));
};
