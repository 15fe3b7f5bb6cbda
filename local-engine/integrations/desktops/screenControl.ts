import { ApiError } from '../../base/http/apiError';
import { newId, newToken } from '../../base/ids';

export interface LeaseClaim {
  leaseId: string;
  fencingToken: string;
}

export interface Lease extends LeaseClaim {
  expiresAt: number;
}

interface HeldLease extends Lease {
  requestId: string;
  sessionId: string;
}

/** After a lost connection, a person has this long to return before the bots continue. */
const ABANDONED_AFTER_MS = 10 * 60_000;

const leaseErrors = {
  lease_held: 'Somebody else controls this screen.',
  lease_revoked: 'Control of this screen has ended.',
  lease_expired: 'Control of this screen has run out.',
} as const;

export type LeaseErrorCode = keyof typeof leaseErrors;

export const leaseError = (code: LeaseErrorCode) => new ApiError(409, code, leaseErrors[code]);

/** Decides who controls a screen. One person can hold the lease, and bots wait meanwhile. */
export class ScreenControl {
  private lease: HeldLease | null = null;

  constructor(
    private readonly now: () => number,
    private readonly leaseMs: number,
  ) {}

  /**
   * Takes control. The same `requestId` gets the same lease again, because the first response may
   * have been lost.
   */
  take(requestId: string, sessionId = ''): Lease {
    if (this.lease && this.lease.expiresAt > this.now()) {
      if (this.lease.requestId === requestId) return this.lease;
      throw leaseError('lease_held');
    }
    const expiresAt = this.now() + this.leaseMs;
    this.lease = { leaseId: newId(), fencingToken: newToken(), expiresAt, requestId, sessionId };
    return this.lease;
  }

  findLeaseError({ leaseId, fencingToken }: LeaseClaim): LeaseErrorCode | null {
    const { lease } = this;
    if (lease?.leaseId !== leaseId || lease.fencingToken !== fencingToken) return 'lease_revoked';
    return lease.expiresAt > this.now() ? null : 'lease_expired';
  }

  renew(claim: LeaseClaim): Lease {
    const errorCode = this.findLeaseError(claim);
    if (errorCode || !this.lease) throw leaseError(errorCode ?? 'lease_revoked');
    this.lease.expiresAt = this.now() + this.leaseMs;
    return this.lease;
  }

  /**
   * Ends a person's control of the screen. This is also needed after the lease has expired,
   * because bots wait until it is released.
   */
  release(claim: LeaseClaim): void {
    if (!this.lease) return;
    if (this.findLeaseError(claim) === 'lease_revoked') throw leaseError('lease_revoked');
    this.lease = null;
  }

  isHeldBy(sessionId: string): boolean {
    return this.lease?.sessionId === sessionId && this.lease.expiresAt > this.now();
  }

  extendForSession(sessionId: string): void {
    if (this.lease && this.isHeldBy(sessionId)) this.lease.expiresAt = this.now() + this.leaseMs;
  }

  releaseSession(sessionId: string): void {
    if (this.lease?.sessionId === sessionId) this.lease = null;
  }

  /** Returns until when a person has control, or null if bots may work. */
  getHeldUntil(): number | null {
    if (this.lease && this.lease.expiresAt + ABANDONED_AFTER_MS <= this.now()) this.lease = null;
    return this.lease?.expiresAt ?? null;
  }
}
