import { Refusal } from '../../base/http/refusal';
import { newId, newToken } from '../../base/ids';

export interface Claim {
  leaseId: string;
  fencingToken: string;
}

export interface Lease extends Claim {
  expiresAt: number;
}

interface Held extends Lease {
  requestId: string;
  /** The watching session through which it was taken. */
  by: string;
}

/** A person whose connection is gone has this long to come back; then the bots go on. */
const ABANDONED_AFTER = 10 * 60_000;

const refusals = {
  lease_held: 'Somebody else controls this screen.',
  lease_revoked: 'Control of this screen has ended.',
  lease_expired: 'Control of this screen has run out.',
} as const;

export type HoldEnd = keyof typeof refusals;

export const refuseHold = (code: HoldEnd) => new Refusal(409, code, refusals[code]);

/** Who steers a screen: one person at a time, and no bot meanwhile. */
export class ScreenHold {
  private held: Held | null = null;

  constructor(
    private readonly now: () => number,
    private readonly lasts: number,
  ) {}

  /** A request that comes twice, because its answer was lost, gets the same lease. */
  take(requestId: string, by = ''): Lease {
    if (this.held && this.held.expiresAt > this.now()) {
      if (this.held.requestId === requestId) return this.held;
      throw refuseHold('lease_held');
    }
    const expiresAt = this.now() + this.lasts;
    this.held = { leaseId: newId(), fencingToken: newToken(), expiresAt, requestId, by };
    return this.held;
  }

  /** Why this claim no longer steers the screen, or null. */
  whyOver({ leaseId, fencingToken }: Claim): HoldEnd | null {
    const { held } = this;
    if (held?.leaseId !== leaseId || held.fencingToken !== fencingToken) return 'lease_revoked';
    return held.expiresAt > this.now() ? null : 'lease_expired';
  }

  renew(claim: Claim): Lease {
    const end = this.whyOver(claim);
    if (end || !this.held) throw refuseHold(end ?? 'lease_revoked');
    this.held.expiresAt = this.now() + this.lasts;
    return this.held;
  }

  /** Also a lease that has run out is given back: the bots wait for exactly this. */
  giveBack(claim: Claim): void {
    if (!this.held) return;
    if (this.whyOver(claim) === 'lease_revoked') throw refuseHold('lease_revoked');
    this.held = null;
  }

  isHeldBy(session: string): boolean {
    return this.held?.by === session && this.held.expiresAt > this.now();
  }

  /** The session is still connected. */
  keepFor(session: string): void {
    if (this.held && this.isHeldBy(session)) this.held.expiresAt = this.now() + this.lasts;
  }

  leave(session: string): void {
    if (this.held?.by === session) this.held = null;
  }

  /** Until when a person steers; null while the bots may work. */
  heldUntil(): number | null {
    if (this.held && this.held.expiresAt + ABANDONED_AFTER <= this.now()) this.held = null;
    return this.held?.expiresAt ?? null;
  }
}
