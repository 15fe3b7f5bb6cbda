import type { LanguageModelUsage } from 'ai';
import { phrase } from '../base/words/language';
import type { Giver } from '../bot/turn/means';
import type { Purse } from '../bot/turn/purse';
import type { Turn } from '../bot/turn/turn';
import type { Workspace } from '../context';
import { lookUpRoom } from '../homes/rooms';
import { isShut } from '../people/invitations';
import { StoppedByCap } from '../reach/models/brokeOff';
import { findStoppingCap } from '../reach/models/spendCaps';
import { noteUsage, SHOWCASE_BOOKS } from '../reach/models/usage';
import type { ModelSelection } from '../wire';
import { isShowcaseUsedUp, isUsedUp } from './budget';

const stop = (w: Workspace, text: string): StoppedByCap =>
  new StoppedByCap(phrase(w, text), undefined, { text });

/** The purse of a host: for a room as far as its budget goes, for everything as far as their own caps
 * do. `lent` counts as well where somebody lends the bot. */
export class HostPurse implements Purse {
  constructor(
    private readonly turn: Turn,
    private readonly host: Giver,
    private readonly lent?: Purse,
  ) {}

  async needMoney(choice: ModelSelection, input: number): Promise<void> {
    const { w } = this.turn;
    if (isShut(w, this.host.w.accountId)) {
      const text = 'Whoever pays for me cannot use Tolva at the moment, so I stop here.';
      throw stop(w, text);
    }
    const room = lookUpRoom(w, w.accountId);
    if (room && isUsedUp(w, room)) {
      const text = 'The budget of this room is used up, so I stop here. Its owner can raise it.';
      throw stop(w, text);
    }
    // The host does not sit there: whatever ends unattended work ends this too.
    const isOver = !room && isShowcaseUsedUp(w, SHOWCASE_BOOKS);
    if (isOver || findStoppingCap(this.host.w, '', true)) {
      const text = 'Whoever pays for me has reached a limit of their own, so I stop here for now.';
      throw stop(w, text);
    }
    await this.lent?.needMoney(choice, input);
  }

  pay(
    choice: ModelSelection,
    usage: Partial<LanguageModelUsage>,
    guess: { input: number; output: number },
  ): void {
    const { id, w, botId } = this.turn;
    const grantId = lookUpRoom(w, w.accountId)?.id ?? SHOWCASE_BOOKS;
    noteUsage({ id, w: this.host.w, botId, threadId: '', grantId }, choice, usage, guess);
    this.lent?.pay(choice, usage, guess);
  }

  keep(): void {
    this.lent?.keep();
  }
}
