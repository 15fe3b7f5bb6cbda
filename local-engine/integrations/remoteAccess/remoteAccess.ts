import type { Server } from 'node:http';
import type { Database } from '../../base/database/database';
import type { Settings } from '../../settings';
import type { BackgroundProgram } from './backgroundProgram';
import { findHomeAddresses, HomeNetwork } from './homeNetwork';
import { keepAwake } from './keepAwake';
import { publicAddress } from './publicAddress';
import { Tailnet } from './tailnet';

const SWITCHES = ['wifi', 'tailscale', 'computers', 'keepAwake'] as const;
export type RemoteAccessSwitch = (typeof SWITCHES)[number];
export const isRemoteAccessSwitch = (name: string): name is RemoteAccessSwitch =>
  SWITCHES.includes(name as RemoteAccessSwitch);

/** Network addresses may change and programs may end, so open connections are checked regularly. */
const CHECK_INTERVAL_MS = 10_000;

/**
 * Lets phones and other computers connect to this engine. All connections are closed until the
 * owner switches them on. The switches are stored and apply again after a restart.
 */
export class RemoteAccess {
  private readonly on: Set<RemoteAccessSwitch>;
  private readonly fixedHosts: string[];
  /** `start()` sets both before the first request can arrive. */
  private home!: HomeNetwork;
  private tailnet!: Tailnet;
  private keepAwakeProgram: BackgroundProgram | null = null;
  private lastChange: Promise<unknown> = Promise.resolve();
  private timer?: NodeJS.Timeout;
  private isClosed = false;

  constructor(
    private readonly db: Database,
    private readonly settings: Settings,
  ) {
    this.fixedHosts = settings.hosts;
    const row = db.first<{ value: string }>("SELECT value FROM meta WHERE key = 'outside'");
    this.on = new Set(row ? JSON.parse(row.value) : []);
  }

  /** Called as soon as the server listens, which at first is only on this computer. */
  start(server: Server): void {
    const { settings } = this;
    const findAddresses = () => settings.homeAddresses ?? findHomeAddresses();
    this.home = new HomeNetwork(server, settings.port, findAddresses);
    this.tailnet = new Tailnet(server, settings);
    this.timer = setInterval(() => this.checkConnections(), CHECK_INTERVAL_MS).unref();
    void this.check();
  }

  /**
   * Switches a kind of access on or off and saves that. If it fails, the switch gets its old
   * value again and the error is thrown.
   */
  setSwitch(name: RemoteAccessSwitch, isOn: boolean): Promise<void> {
    return this.enqueue(async () => {
      const was = this.on.has(name);
      this.saveSwitch(name, isOn);
      try {
        await this.applySwitch(name);
      } catch (error) {
        this.saveSwitch(name, was);
        throw error;
      }
    });
  }

  /** Applies all active switches again. */
  check(): Promise<void> {
    return this.enqueue(async () => {
      // A switch that fails must not affect the others. The next check tries it again.
      for (const name of this.on) await this.applySwitch(name).catch(() => {});
    });
  }

  /**
   * Phones may always connect through the tailnet, other computers only with the switch
   * `computers`.
   */
  async canEnterTailnet(address: string): Promise<boolean> {
    return this.on.has('computers') || (await this.tailnet.isPhone(address));
  }

  /**
   * The addresses of this engine for other devices: in the home network, in the tailnet, and the
   * configured one. Null where there is none.
   */
  get origins() {
    const [host] = this.home.hosts;
    const { origin, isReady } = this.tailnet.state;
    return {
      home: host ? `http://${host}` : null,
      tailnet: isReady ? origin : null,
      own: publicAddress(this.fixedHosts, this.settings.port),
    };
  }

  describe() {
    const { name, network, origin, isReady, problem } = this.tailnet.state;
    const isServed = this.on.has('tailscale');
    return {
      routes: {
        wifi: { on: this.on.has('wifi'), origin: this.origins.home },
        tailscale: { on: isServed, computers: this.on.has('computers'), name },
      },
      tailnetName: network,
      tailscaleProblem: isServed ? problem : null,
      tailnetShare: { on: isServed, https: isReady, origin },
      ownOrigin: this.origins.own,
      keepAwake: this.keepAwakeProgram?.isRunning() === true,
    };
  }

  close(): void {
    this.isClosed = true;
    clearInterval(this.timer);
    this.keepAwakeProgram?.stop();
    this.home?.close();
    this.tailnet?.close();
  }

  private saveSwitch(name: RemoteAccessSwitch, isOn: boolean): void {
    if (isOn) this.on.add(name);
    else this.on.delete(name);
    this.db.run(
      `INSERT INTO meta (key, value) VALUES ('outside', ?)
        ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
      JSON.stringify([...this.on]),
    );
  }

  /** Runs changes one after another, because each depends on what the previous one has opened. */
  private enqueue(work: () => Promise<void>): Promise<void> {
    const next = this.lastChange.then(work);
    this.lastChange = next.catch(() => {});
    return next;
  }

  private checkConnections(): void {
    const isLost = this.on.has('tailscale') && this.tailnet.isStopped();
    if (isLost || this.on.has('wifi')) void this.check();
  }

  private async applySwitch(name: RemoteAccessSwitch): Promise<void> {
    const { home, tailnet } = this;
    if (this.isClosed) return;
    const isOn = this.on.has(name);
    try {
      if (name === 'wifi') await (isOn ? home.open() : home.close());
      if (name === 'tailscale') await (isOn ? tailnet.open() : tailnet.close());
      if (name === 'keepAwake') await this.keepAwake(isOn);
    } finally {
      this.settings.hosts = [...this.fixedHosts, ...home.hosts, ...tailnet.hosts];
      // The engine may have been closed while the connection was opened.
      if (this.isClosed) this.close();
    }
    // The engine accepts this host name only from now on, so the address is checked last.
    if (name === 'tailscale') await tailnet.checkAddress();
  }

  private async keepAwake(isOn: boolean): Promise<void> {
    if (!isOn) this.keepAwakeProgram?.stop();
    else if (!this.keepAwakeProgram?.isRunning()) this.keepAwakeProgram = await keepAwake();
    if (!isOn) this.keepAwakeProgram = null;
  }
}
