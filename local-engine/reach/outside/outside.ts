import type { Server } from 'node:http';
import type { Database } from '../../base/database/database';
import type { Settings } from '../../settings';
import type { HelperProgram } from './helperProgram';
import { HomeNetwork, homeAddresses } from './homeNetwork';
import { keepAwake } from './keepAwake';
import { ownAddress } from './ownAddress';
import { Tailnet } from './tailnet';

const SWITCHES = ['wifi', 'tailscale', 'computers', 'keepAwake'] as const;
export type Switch = (typeof SWITCHES)[number];
export const isSwitch = (name: string): name is Switch => SWITCHES.includes(name as Switch);

/** Networks change, and programs end. */
const LOOK_EVERY = 10_000;

/** By which ways phones and other computers find this engine. All are shut unless somebody opens
 * them; what is open is so again after a restart. */
export class Outside {
  private readonly on: Set<Switch>;
  private readonly fixedHosts: string[];
  /** Both wait for the server; nobody can ask before it listens. */
  private home!: HomeNetwork;
  private tailnet!: Tailnet;
  private awake: HelperProgram | null = null;
  private last: Promise<unknown> = Promise.resolve();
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

  /** The server listens now, at this computer alone. */
  start(server: Server): void {
    const { settings } = this;
    const findAddresses = () => settings.homeAddresses ?? homeAddresses();
    this.home = new HomeNetwork(server, settings.port, findAddresses);
    this.tailnet = new Tailnet(server, settings);
    this.timer = setInterval(() => this.look(), LOOK_EVERY).unref();
    void this.check();
  }

  /** Fails, and leaves the switch as it was, when what it promises cannot be had. */
  turn(name: Switch, isOn: boolean): Promise<void> {
    return this.inTurn(async () => {
      const was = this.on.has(name);
      this.put(name, isOn);
      try {
        await this.apply(name);
      } catch (error) {
        this.put(name, was);
        throw error;
      }
    });
  }

  /** Looks again whether all that is open can be reached. */
  check(): Promise<void> {
    return this.inTurn(async () => {
      // None keeps the others shut; the next look tries it again.
      for (const name of this.on) await this.apply(name).catch(() => {});
    });
  }

  /** Phones may come by each open way; other computers of the tailnet only where they are allowed. */
  async mayEnterTailnet(address: string): Promise<boolean> {
    return this.on.has('computers') || (await this.tailnet.isPhone(address));
  }

  /** By which addresses others find this engine; null for a way that is shut. */
  get origins() {
    const [host] = this.home.hosts;
    const { origin, isReady } = this.tailnet.state;
    return {
      home: host ? `http://${host}` : null,
      tailnet: isReady ? origin : null,
      own: ownAddress(this.fixedHosts, this.settings.port),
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
      keepAwake: this.awake?.isRunning() === true,
    };
  }

  close(): void {
    this.isClosed = true;
    clearInterval(this.timer);
    this.awake?.stop();
    this.home?.close();
    this.tailnet?.close();
  }

  private put(name: Switch, isOn: boolean): void {
    if (isOn) this.on.add(name);
    else this.on.delete(name);
    this.db.run(
      `INSERT INTO meta (key, value) VALUES ('outside', ?)
        ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
      JSON.stringify([...this.on]),
    );
  }

  /** One change after the other: each finds what the one before has opened. */
  private inTurn(work: () => Promise<void>): Promise<void> {
    const next = this.last.then(work);
    this.last = next.catch(() => {});
    return next;
  }

  private look(): void {
    const isLost = this.on.has('tailscale') && this.tailnet.isLost();
    if (isLost || this.on.has('wifi')) void this.check();
  }

  /** Does what the switch says. */
  private async apply(name: Switch): Promise<void> {
    const { home, tailnet } = this;
    if (this.isClosed) return;
    const isOn = this.on.has(name);
    try {
      if (name === 'wifi') await (isOn ? home.open() : home.close());
      if (name === 'tailscale') await (isOn ? tailnet.open() : tailnet.close());
      if (name === 'keepAwake') await this.keepAwake(isOn);
    } finally {
      this.settings.hosts = [...this.fixedHosts, ...home.hosts, ...tailnet.hosts];
      // The engine may have ended meanwhile.
      if (this.isClosed) this.close();
    }
    // The engine answers to the name from now on.
    if (name === 'tailscale') await tailnet.tryAddress();
  }

  private async keepAwake(isOn: boolean): Promise<void> {
    if (!isOn) this.awake?.stop();
    else if (!this.awake?.isRunning()) this.awake = await keepAwake();
    if (!isOn) this.awake = null;
  }
}
