import type { Clock } from '../base/clock';
import { ApiError } from '../base/http/apiError';

/**
 * Wrong codes are limited by the network address that sends them and by the e-mail address that
 * received the code. Sent mail is limited too, so that the mailboxes of others cannot be flooded.
 */
const limits = {
  sender: {
    most: 20,
    minutes: 10,
    code: 'too_many_tries',
    text: 'Too many wrong codes. Try again in ten minutes.',
  },
  address: {
    most: 10,
    minutes: 60,
    code: 'too_many_this_hour',
    text: 'Too many wrong codes for this address. Try again in an hour.',
  },
  letters: {
    most: 20,
    minutes: 60,
    code: 'too_many_letters',
    text: 'Many codes were sent already. Use the last one, or try again in an hour.',
  },
};

type LimitKind = keyof typeof limits;

/** Counts wrong codes and sent mail. A new code does not reset the count. */
export class RateLimiter {
  private readonly attempts = new Map<string, { count: number; since: number }>();

  constructor(private readonly clock: Pick<Clock, 'now'>) {}

  /** Tries a code, and counts the attempt for its sender if it fails. */
  attempt<Result>(sender: string, tryCode: () => Result): Result {
    this.requireBelowLimit('sender', sender);
    try {
      return tryCode();
    } catch (error) {
      if (error instanceof ApiError) this.countAttempt('sender', sender);
      throw error;
    }
  }

  /**
   * For codes that are too long to guess. The right code always works, even after too many
   * attempts, because behind some tunnels all people share one address.
   */
  attemptLongCode<Result>(sender: string, tryCode: () => Result): Result {
    try {
      return tryCode();
    } catch (error) {
      return this.attempt(sender, () => {
        throw error;
      });
    }
  }

  /** Counts a mail that a sender has requested. */
  countMail(sender: string): void {
    this.requireBelowLimit('letters', sender);
    this.countAttempt('letters', sender);
  }

  /** Throws if there were too many attempts. Call it before the code is checked. */
  requireBelowLimit(kind: LimitKind, name: string): void {
    const { most, code, text } = limits[kind];
    if (this.count(kind, name) >= most) throw new ApiError(429, code, text);
  }

  countAttempt(kind: LimitKind, name: string): void {
    for (const key of this.attempts.keys()) if (!this.isFresh(key)) this.attempts.delete(key);
    const key = `${kind} ${name}`;
    const known = this.attempts.get(key) ?? { count: 0, since: this.clock.now() };
    this.attempts.set(key, { ...known, count: known.count + 1 });
  }

  private count(kind: LimitKind, name: string): number {
    const key = `${kind} ${name}`;
    return this.isFresh(key) ? (this.attempts.get(key)?.count ?? 0) : 0;
  }

  private isFresh(key: string): boolean {
    const { minutes } = limits[key.split(' ')[0] as LimitKind];
    const age = this.clock.now() - (this.attempts.get(key)?.since ?? Number.NEGATIVE_INFINITY);
    // If the clock is set back, old attempts no longer count. Otherwise they would lock people
    // out for longer.
    return age >= 0 && age < minutes * 60_000;
  }
}
