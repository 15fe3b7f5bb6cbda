/*
 * Keeps who steers which screen, and hands signed-in desktop lines to viewers by one-time tickets.
 * `issueTicket` stores a line and `redeem` gives it out once; a line not fetched within 30 seconds
 * is destroyed. The holds from `holdOf` are shared by its callers, and `waitForPerson` looks at
 * the same ones to keep a bot waiting.
 */
import type { Clock } from '../../base/clock';
import { newToken } from '../../base/ids';
import { phrase } from '../../base/words/language';
import type { Turn } from '../../bot/turn/turn';
import { worksAt } from '../computers/workPlace';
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
  /**
   * Redeemed lines stay here as well until their socket closes, so that `close` reaches them.
   */
  private readonly lines = new Set<DesktopLine['socket']>();
  private readonly holds: { accountId: string; computerId: string | null; hold: ScreenHold }[] = [];

  constructor(private readonly clock: Clock) {}

  /** Who steers the screen of a computer; without an id, that of the user's own desktop. */
  holdOf(accountId: string, computerId: string | null, lasts: number): ScreenHold {
    // `null` is compared like an id, so the user's own desktop has one entry per account. `lasts`
    // counts only when the hold is first made.
    const known = this.holds.find(
      (one) => one.accountId === accountId && one.computerId === computerId,
    );
    if (known) return known.hold;
    const hold = new ScreenHold(() => this.clock.now(), lasts);
    this.holds.push({ accountId, computerId, hold });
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
      // After `redeem` the ticket is gone and `delete` gives false, so a line in use survives the
      // timer.
      if (this.passes.delete(ticket)) socket.destroy();
    };
    // Unreferenced, so a waiting ticket does not keep the process running.
    setTimeout(drop, TICKET_LASTS).unref();
    return ticket;
  }

  redeem(ticket: string, accountId: string, path: string): Pass | null {
    const pass = this.passes.get(ticket);
    // A wrong account or path leaves the ticket valid for its owner; an unknown ticket ends here
    // too.
    if (pass?.accountId !== accountId || pass.path !== path) return null;
    this.passes.delete(ticket);
    return pass;
  }

  private isHeldFor({ w, threadId }: Turn): boolean {
    return this.holds.some(
      ({ accountId, computerId, hold }) =>
        accountId === w.accountId && hold.heldUntil() !== null && worksAt(w, threadId, computerId),
    );
  }

  /** A bot's next step waits while a person has the screen on which it works. */
  async waitForPerson(turn: Turn): Promise<void> {
    if (!this.isHeldFor(turn)) return;
    const text = 'You have control of the screen. I go on as soon as you hand it back.';
    turn.draft.think(phrase(turn.w, text));
    // Asked anew each round, so a screen handed back after 1.2 seconds is noticed at about 1.5.
    while (this.isHeldFor(turn)) await turn.pause(LOOK_EVERY);
  }

  close(): void {
    for (const socket of this.lines) socket.destroy();
  }
}
