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

interface Attempts {
  count: number;
  since: number;
}

/** Counts wrong codes and sent mail. A new code does not reset the count. */
export class RateLimiter {
  /** The oldest attempts come first. */
  private readonly attempts: Record<LimitKind, Map<string, Attempts>> = {
    sender: new Map(),
    address: new Map(),
    letters: new Map(),
  };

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
    const known = this.attempts[kind].get(name);
    if (known && known.count >= most && this.isFresh(kind, known))
      throw new ApiError(429, code, text);
  }

  countAttempt(kind: LimitKind, name: string): void {
    const attempts = this.attempts[kind];
    for (const [old, one] of attempts) {
      // Going through all of them would make each wrong code slower than the one before.
      if (this.isFresh(kind, one)) break;
      attempts.delete(old);
    }
    const known = attempts.get(name);
    if (known && this.isFresh(kind, known)) known.count += 1;
    else {
      attempts.delete(name);
      attempts.set(name, { count: 1, since: this.clock.now() });
    }
  }

  private isFresh(kind: LimitKind, { since }: Attempts): boolean {
    const { minutes } = limits[kind];
    const age = this.clock.now() - since;
    // If the clock is set back, old attempts no longer count. Otherwise they would lock people
    // out for longer.
    return age >= 0 && age < minutes * 60_000;
  }
}
