import type { Clock } from '../base/clock';
import { Refusal } from '../base/http/refusal';

/** What may stand behind a wrong code: who sent it, or the address that the code was mailed to. And
 * nobody may fill the inboxes of others with codes. */
const kinds = {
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

type Kind = keyof typeof kinds;

/** Counts wrong codes, over all codes that were given out meanwhile. */
export class Tries {
  private readonly wrong = new Map<string, { count: number; since: number }>();

  constructor(private readonly clock: Pick<Clock, 'now'>) {}

  /** Lets somebody try a code, and remembers who sent it when it is refused. */
  from<Result>(sender: string, tryCode: () => Result): Result {
    this.needLeft('sender', sender);
    try {
      return tryCode();
    } catch (error) {
      if (error instanceof Refusal) this.note('sender', sender);
      throw error;
    }
  }

  /** The same for a code that is too long to be guessed: the right one always opens, as behind some
   * tunnels all the world is one sender. */
  longCode<Result>(sender: string, tryCode: () => Result): Result {
    try {
      return tryCode();
    } catch (error) {
      return this.from(sender, () => {
        throw error;
      });
    }
  }

  /** Counts a letter that somebody has sent to an address. */
  letterFrom(sender: string): void {
    this.needLeft('letters', sender);
    this.note('letters', sender);
  }

  /** Refuses before the code is looked at. */
  needLeft(kind: Kind, name: string): void {
    const { most, code, text } = kinds[kind];
    if (this.count(kind, name) >= most) throw new Refusal(429, code, text);
  }

  note(kind: Kind, name: string): void {
    for (const key of this.wrong.keys()) if (!this.isFresh(key)) this.wrong.delete(key);
    const key = `${kind} ${name}`;
    const known = this.wrong.get(key) ?? { count: 0, since: this.clock.now() };
    this.wrong.set(key, { ...known, count: known.count + 1 });
  }

  private count(kind: Kind, name: string): number {
    const key = `${kind} ${name}`;
    return this.isFresh(key) ? (this.wrong.get(key)?.count ?? 0) : 0;
  }

  private isFresh(key: string): boolean {
    const { minutes } = kinds[key.split(' ')[0] as Kind];
    const age = this.clock.now() - (this.wrong.get(key)?.since ?? Number.NEGATIVE_INFINITY);
    // A clock that was set back must not lock anybody out for longer.
    return age >= 0 && age < minutes * 60_000;
  }
}
