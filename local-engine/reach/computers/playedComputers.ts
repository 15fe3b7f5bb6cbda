import type { PackageId } from '../../../src/engine/computers/catalogue';
import type { Clock } from '../../base/clock';
import { notFound } from '../../base/http/refusal';
import { type Handover, isWaiting } from './handovers';

const WAKES = 2000;
const JOINS = 3000;
const STARTS = 1500;

const steps = ['requested', 'allocating', 'booting', 'healthcheck'];

export interface Played {
  accountId: string;
  computerId: string;
  type: 'cloud_computer' | 'byo_vps';
  label: string;
  startedAt: number;
  readyAt: number;
  isAsleep: boolean;
  /** The request that began it. */
  requestId?: string;
  setup?: { packageId: PackageId; startedAt: number };
  /** Since when the user's own network carries what it asks of websites. */
  exitSince: number | null;
  /** When it was taken back to an earlier copy. */
  restoredAt: number[];
  handovers: Handover[];
  isOverspending: boolean;
  /** What came of each request that may come again. */
  answers: Map<string, unknown>;
}

/** Stands in for computers that are rented or have joined by a code: each comes and wakes by the
 * clock. Only tests see them. */
export class PlayedComputers {
  private list: Played[] = [];

  constructor(private readonly clock: Clock) {}

  private add(accountId: string, fields: Pick<Played, 'type' | 'label' | 'requestId'>, ms: number) {
    const startedAt = this.clock.now();
    const computerId = `played-${this.list.length + 1}`;
    const times = { startedAt, readyAt: startedAt + ms, isAsleep: false };
    const computer: Played = {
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

  describe(accountId: string, hasScreen: boolean) {
    const now = this.clock.now();
    return (
      this.list
        .filter((one) => one.accountId === accountId)
        // A server that was given a code is not heard of before it has joined.
        .filter(({ type, startedAt }) => type !== 'byo_vps' || startedAt + JOINS <= now)
        .map(({ computerId, type, label, isAsleep, readyAt, handovers }) => ({
          computerId,
          type,
          label,
          status: isAsleep ? 'sleeping' : readyAt > now ? 'booting' : 'online',
          capabilities: { liveScreen: hasScreen, humanTakeover: hasScreen },
          ...(handovers.some((one) => isWaiting(one, now)) && {
            screen: { mode: 'HANDOVER_REQUESTED' },
          }),
        }))
    );
  }

  find(accountId: string, id: string): Played | undefined {
    return this.list.find((one) => one.accountId === accountId && one.computerId === id);
  }

  sleep(computer: Played): void {
    computer.isAsleep = true;
  }

  /** Also a running one: then it starts anew. */
  wake(computer: Played) {
    computer.isAsleep = false;
    computer.readyAt = this.clock.now() + WAKES;
    return { status: 'booting', estimatedReadyMs: WAKES };
  }

  remove(computer: Played): void {
    this.list = this.list.filter((one) => one !== computer);
  }

  /** A server joins a little after it was given its code. */
  enroll(accountId: string) {
    const { computerId } = this.add(accountId, { type: 'byo_vps', label: 'Workshop' }, JOINS);
    return { code: `TOLVA-${computerId.toUpperCase()}`, ttlSec: 600 };
  }

  /** The same request is the same computer. */
  provision(accountId: string, requestId: string) {
    const known = this.list.find(
      (one) => one.accountId === accountId && one.requestId === requestId,
    );
    const fields = { type: 'cloud_computer', label: 'Desk', requestId } as const;
    const { computerId } = known ?? this.add(accountId, fields, STARTS);
    return { tenant: this.readTenant(accountId, computerId), idempotentReplay: Boolean(known) };
  }

  readTenant(accountId: string, tenantId: string) {
    const computer = this.find(accountId, tenantId);
    if (!computer) throw notFound('tenant');
    const { startedAt, requestId } = computer;
    const step = Math.floor(((this.clock.now() - startedAt) / STARTS) * steps.length);
    return { tenantId, computerId: tenantId, requestId, state: steps[step] ?? 'ready' };
  }
}
