import type { LanguageModelUsage } from 'ai';
import { translate } from '../base/texts/language';
import type { TurnBudget } from '../bot/turn/budget';
import type { Turn } from '../bot/turn/turn';
import type { ResourceOwner } from '../bot/turn/turnResources';
import type { Workspace } from '../context';
import { recordUsage, SHOWCASE_GRANT_ID } from '../integrations/models/modelUsage';
import { findBlockingCap } from '../integrations/models/spendCaps';
import { StoppedByCap } from '../integrations/models/turnErrors';
import { isBlocked } from '../people/accountInvites';
import { deletePendingRequest, type HostedUsage, savePendingRequest } from '../sharing/lentBudget';
import { findLoan } from '../sharing/loan';
import type { ModelSelection } from '../wire';
import { findRoom } from '../workspaces/rooms';
import { isRoomBudgetUsedUp, isShowcaseBudgetUsedUp } from './roomBudget';

const createCapError = (w: Workspace, text: string): StoppedByCap =>
  new StoppedByCap(translate(w, text), undefined, { text });

/**
 * Limits what a host pays for the answers of bots: by the budget of the room, and by the host's
 * own spending caps. `lenderBudget` applies as well where another person lends the bot.
 */
export class HostBudget implements TurnBudget {
  private requestId = '';

  constructor(
    private readonly turn: Turn,
    private readonly host: ResourceOwner,
    private readonly lenderBudget?: TurnBudget,
  ) {}

  async requireBudget(choice: ModelSelection, input: number): Promise<void> {
    const { w } = this.turn;
    if (isBlocked(w, this.host.w.accountId)) {
      const text =
        "The person who pays for me can't use Tolva at the moment, so I'm stopping here.";
      throw createCapError(w, text);
    }
    const room = findRoom(w, w.accountId);
    if (room && isRoomBudgetUsedUp(w, room)) {
      const text =
        "The budget of this room is used up, so I'm stopping here. Its owner can raise it.";
      throw createCapError(w, text);
    }
    // The bots of rooms and demos are lent there, so each has a loan.
    const loan = findLoan(w, this.turn.botId);
    // The host is not present, so caps on unattended work apply too. The host has set none for the
    // bots of other people.
    const isDemoBudgetUsedUp = !room && isShowcaseBudgetUsedUp(w, SHOWCASE_GRANT_ID);
    if (isDemoBudgetUsedUp || findBlockingCap(this.host.w, loan?.invite.botId ?? '', true)) {
      const text =
        "The person who pays for me has reached their own limit, so I'm stopping here for now.";
      throw createCapError(w, text);
    }
    await this.lenderBudget?.requireBudget(choice, input);
    const hosted = this.getUsage();
    if (loan) this.requestId = savePendingRequest(w, loan.grant.id, { choice, input, hosted });
  }

  charge(
    choice: ModelSelection,
    usage: Partial<LanguageModelUsage>,
    estimate: { input: number; output: number },
  ): void {
    const { accountId, ...source } = this.getUsage();
    const { w } = this.host;
    w.db.transaction(() => {
      recordUsage({ ...source, w, threadId: '' }, choice, usage, estimate);
      deletePendingRequest(w, this.requestId);
    });
    this.lenderBudget?.charge(choice, usage, estimate);
  }

  release(): void {
    deletePendingRequest(this.host.w, this.requestId);
    this.lenderBudget?.release();
  }

  private getUsage(): HostedUsage {
    const { id, w, botId } = this.turn;
    const grantId = findRoom(w, w.accountId)?.id ?? SHOWCASE_GRANT_ID;
    return { accountId: this.host.w.accountId, id, botId, grantId };
  }
}
