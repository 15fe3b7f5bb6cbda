/*
 * Keeps simulated computers in memory and derives their state from the clock whenever it is read.
 * No timers run: adding or waking a computer only stores times, which later calls compare with the
 * current time. Callers get the stored object from `find()` and hand it back to be put to sleep,
 * woken or removed. These objects are shared and mutable, so what other modules change in them
 * shows up here as well.
 */
import type { PackageId } from '../../../src/engine/computers/builtinPackages';
import type { Clock } from '../../base/clock';
import { notFound } from '../../base/http/apiError';
import { type Handover, isPending } from './handovers';

const WAKE_MS = 2000;
const JOIN_MS = 3000;
const BOOT_MS = 1500;

/**
 * Each step takes an equal part of `BOOT_MS`: 1500 / 4 = 375 ms.
 */
const bootSteps = ['requested', 'allocating', 'booting', 'healthcheck'];

export interface SimulatedComputer {
  accountId: string;
  computerId: string;
  type: 'cloud_computer' | 'byo_vps';
  label: string;
  startedAt: number;
  /**
   * Waking moves this time but not `startedAt`. A woken computer is therefore `booting` in
   * `describe()`, while `readTenant()` still goes by the first start.
   */
  readyAt: number;
  isAsleep: boolean;
  requestId?: string;
  setup?: { packageId: PackageId; startedAt: number };
  /**
   * When the computer starts to use the user's own network for web sites. Null if it uses the
   * server's.
   */
  exitSince: number | null;
  /**
   * One time for each restore. `listSnapshots()` turns them into `pre_rollback` entries.
   */
  restoredAt: number[];
  handovers: Handover[];
  isOverspending: boolean;
  /** Results by request id, for requests that are sent again. */
  answers: Map<string, unknown>;
}

/**
 * Simulates rented computers and servers that join by a code. They boot and wake by the clock.
 * Only tests use them.
 */
export class SimulatedComputers {
  private list: SimulatedComputer[] = [];

  constructor(private readonly clock: Clock) {}

  private add(
    accountId: string,
    fields: Pick<SimulatedComputer, 'type' | 'label' | 'requestId'>,
    bootMs: number,
  ) {
    const startedAt = this.clock.now();
    const computerId = `played-${this.list.length + 1}`;
    const times = { startedAt, readyAt: startedAt + bootMs, isAsleep: false };
    const computer: SimulatedComputer = {
      accountId,
      computerId,
      ...fields,
      ...times,
      exitSince: null,
      restoredAt: [],
      handovers: [],
      isOverspending: false,
      answers: new Map(),
    };
    this.list.push(computer);
    return computer;
  }

  /**
   * A `byo_vps` stays hidden until `JOIN_MS` has passed. Its `readyAt` is that same moment, so it
   * first appears as `online`, unless it was put to sleep or woken before. Sleep takes precedence
   * over the boot time.
   */
  describe(accountId: string, hasScreen: boolean) {
    const now = this.clock.now();
    return this.list
      .filter((one) => one.accountId === accountId)
      .filter(({ type, startedAt }) => type !== 'byo_vps' || startedAt + JOIN_MS <= now)
      .map(({ computerId, type, label, isAsleep, readyAt, handovers }) => ({
        computerId,
        type,
        label,
        status: isAsleep ? 'sleeping' : readyAt > now ? 'booting' : 'online',
        capabilities: { liveScreen: hasScreen, humanTakeover: hasScreen },
        ...(handovers.some((one) => isPending(one, now)) && {
          screen: { mode: 'HANDOVER_REQUESTED' },
        }),
      }));
  }

  find(accountId: string, id: string): SimulatedComputer | undefined {
    return this.list.find((one) => one.accountId === accountId && one.computerId === id);
  }

  sleep(computer: SimulatedComputer): void {
    computer.isAsleep = true;
  }

  /** Wakes the computer. A running one is restarted. */
  wake(computer: SimulatedComputer) {
    computer.isAsleep = false;
    computer.readyAt = this.clock.now() + WAKE_MS;
    return { status: 'booting', estimatedReadyMs: WAKE_MS };
  }

  remove(computer: SimulatedComputer): void {
    this.list = this.list.filter((one) => one !== computer);
  }

  /**
   * The computer is stored at once, so `find()` returns it before `describe()` lists it. The code
   * contains its id: `played-1` gives `TOLVA-PLAYED-1`.
   */
  enroll(accountId: string) {
    const { computerId } = this.add(accountId, { type: 'byo_vps', label: 'Workshop' }, JOIN_MS);
    return { code: `TOLVA-${computerId.toUpperCase()}`, ttlSec: 600 };
  }

  /** Returns the same computer if the request is sent again. */
  provision(accountId: string, requestId: string) {
    // Request ids count per account: the same id from another account adds a separate computer.
    const existing = this.list.find(
      (one) => one.accountId === accountId && one.requestId === requestId,
    );
    const fields = { type: 'cloud_computer', label: 'Desk', requestId } as const;
    const { computerId } = existing ?? this.add(accountId, fields, BOOT_MS);
    return { tenant: this.readTenant(accountId, computerId), idempotentReplay: Boolean(existing) };
  }

  readTenant(accountId: string, tenantId: string) {
    const computer = this.find(accountId, tenantId);
    if (!computer) throw notFound('tenant');
    const { startedAt, requestId } = computer;
    // After 800 ms this is floor(800 / 1500 * 4) = 2, `booting`. From 1500 ms on, the index is
    // past the last step and the state is `ready`.
    const step = Math.floor(((this.clock.now() - startedAt) / BOOT_MS) * bootSteps.length);
    return { tenantId, computerId: tenantId, requestId, state: bootSteps[step] ?? 'ready' };
  }
}
