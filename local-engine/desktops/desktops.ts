/*
 * Hands out one-time tickets for the sockets of screens and keeps track of which screens people
 * hold. A ticket from issueTicket is redeemed once, by the same account and for the same path, or
 * its socket is destroyed when the time is up. Holds are kept per account and screen name, and
 * waitForPerson lets a bot's turn pause until none of the account is held.
 */
import { phrase } from '../bot/language';
import type { Turn } from '../bot/turn';
import type { Clock } from '../clock';
import { newToken } from '../ids';
import type { DesktopLine } from './openDesktop';
import { ScreenHold } from './screenHold';
import type { ViewerRules } from './viewer';

interface Pass {
  accountId: string;
  path: string;
  line: DesktopLine;
  rules: ViewerRules;
}

const TICKET_LASTS = 30_000;
const LOOK_EVERY = 500;

/** The screens that people watch and steer. */
export class Desktops {
  private readonly passes = new Map<string, Pass>();
  private readonly lines = new Set<DesktopLine['socket']>();
  private readonly holds = new Map<string, { accountId: string; hold: ScreenHold }>();

  constructor(private readonly clock: Clock) {}

  /** Who steers the screen `name` of an account. */
  holdOf(accountId: string, name: string, lasts: number): ScreenHold {
    const key = `${accountId} ${name}`;
    const known = this.holds.get(key);
    if (known) return known.hold;
    const hold = new ScreenHold(() => this.clock.now(), lasts);
    this.holds.set(key, { accountId, hold });
    return hold;
  }

  /** Opens one socket at `path`, once and soon. */
  issueTicket(pass: Pass): string {
    const ticket = newToken();
    const { socket } = pass.line;
    this.lines.add(socket);
    socket.on('close', () => this.lines.delete(socket));
    this.passes.set(ticket, pass);
    const drop = () => {
      // The delete succeeds only if nobody has redeemed the ticket, so a socket in use survives
      // the 30 seconds.
      if (this.passes.delete(ticket)) socket.destroy();
    };
    setTimeout(drop, TICKET_LASTS).unref();
    return ticket;
  }

  redeem(ticket: string, accountId: string, path: string): Pass | null {
    const pass = this.passes.get(ticket);
    // An unknown ticket ends here too. A wrong account or path does not use the ticket up.
    if (pass?.accountId !== accountId || pass.path !== path) return null;
    this.passes.delete(ticket);
    return pass;
  }

  isHeld(accountId: string): boolean {
    return [...this.holds.values()].some(
      (one) => one.accountId === accountId && one.hold.heldUntil() !== null,
    );
  }

  /** A bot's next step waits while a person has the screen. */
  async waitForPerson(turn: Turn): Promise<void> {
    const { accountId } = turn.w;
    if (!this.isHeld(accountId)) return;
    const text = 'You have control of the screen. I go on as soon as you hand it back.';
    turn.thinkAloud(phrase(turn.w, text));
    // Looks again every half second, at all screens of the account.
    while (this.isHeld(accountId)) await turn.pause(LOOK_EVERY);
  }

  close(): void {
    for (const socket of this.lines) socket.destroy();
  }
}
