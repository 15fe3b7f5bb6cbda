/*
 * Holds signed-in VNC connections until a viewer collects them, and makes bots wait while a person
 * has control. `issueTicket` files a connection under a random ticket, and `redeemTicket` hands it
 * over once. `waitForPerson` polls the controls that `getControl` has created. All of this lives
 * in memory, and `close` destroys the sockets still open, redeemed or not.
 */
import type { Clock } from '../../base/clock';
import { newToken } from '../../base/ids';
import { translate } from '../../base/texts/language';
import type { Turn } from '../../bot/turn/turn';
import { isThreadWorkingOn } from '../computers/workPlace';
import type { ViewerRights } from './desktopViewer';
import type { DesktopConnection } from './openDesktop';
import { ScreenControl } from './screenControl';

interface ViewerPass {
  accountId: string;
  path: string;
  connection: DesktopConnection;
  rights: ViewerRights;
}

const TICKET_LIFETIME_MS = 30_000;
const POLL_INTERVAL_MS = 500;

export class Desktops {
  private readonly passes = new Map<string, ViewerPass>();
  private readonly sockets = new Set<DesktopConnection['socket']>();
  private readonly controls: {
    accountId: string;
    computerId: string | null;
    hold: ScreenControl;
  }[] = [];

  constructor(private readonly clock: Clock) {}

  /**
   * Returns the object that decides who controls the screen of a computer. For the user's own
   * desktop, `computerId` is null.
   */
  getControl(accountId: string, computerId: string | null, leaseMs: number): ScreenControl {
    // `leaseMs` counts only when the control is created; later calls get the existing one with its
    // first lease time.
    const existing = this.controls.find(
      (one) => one.accountId === accountId && one.computerId === computerId,
    );
    if (existing) return existing.hold;
    const control = new ScreenControl(() => this.clock.now(), leaseMs);
    this.controls.push({ accountId, computerId, hold: control });
    return control;
  }

  /** Returns a ticket that opens one socket at `path`. It expires soon. */
  issueTicket(pass: ViewerPass): string {
    const ticket = newToken();
    const { socket } = pass.connection;
    this.sockets.add(socket);
    socket.on('close', () => this.sockets.delete(socket));
    this.passes.set(ticket, pass);
    const expire = () => {
      // After redemption `delete` returns false, so the timer leaves a connection in use alone.
      if (this.passes.delete(ticket)) socket.destroy();
    };
    // `unref` keeps a pending ticket from holding the process open.
    setTimeout(expire, TICKET_LIFETIME_MS).unref();
    return ticket;
  }

  redeemTicket(ticket: string, accountId: string, path: string): ViewerPass | null {
    const pass = this.passes.get(ticket);
    // A wrong account or path leaves the pass in place, so the rightful viewer can still redeem
    // it.
    if (pass?.accountId !== accountId || pass.path !== path) return null;
    this.passes.delete(ticket);
    return pass;
  }

  /**
   * An expired lease still counts here, because `getHeldUntil` reports it until it is released or
   * abandoned.
   */
  private isPersonInControl({ w, threadId }: Turn): boolean {
    return this.controls.some(
      ({ accountId, computerId, hold: control }) =>
        accountId === w.accountId &&
        control.getHeldUntil() !== null &&
        isThreadWorkingOn(w, threadId, computerId),
    );
  }

  /** Pauses a bot's next step while a person controls the screen on which it works. */
  async waitForPerson(turn: Turn): Promise<void> {
    if (!this.isPersonInControl(turn)) return;
    const text = "You have control of the screen. I'll continue as soon as you hand it back.";
    // Written once before the loop, so that polling does not repeat it.
    turn.draft.think(translate(turn.w, text));
    while (this.isPersonInControl(turn)) await turn.pause(POLL_INTERVAL_MS);
  }

  close(): void {
    for (const socket of this.sockets) socket.destroy();
  }
}
