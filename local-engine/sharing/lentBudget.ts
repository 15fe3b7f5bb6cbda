import type { LanguageModelUsage } from 'ai';
import { newId } from '../base/ids';
import type { TurnBudget } from '../bot/turn/budget';
import type { Turn } from '../bot/turn/turn';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { calculateCost, recordCost, recordUsage } from '../integrations/models/modelUsage';
import { ANSWER_COST_USD, consumeFreeMessage } from '../integrations/starter/allowance';
import { starterInstance } from '../integrations/starter/starterInstance';
import type { ModelSelection } from '../wire';
import { guardRow } from '../workspaces/threads/guardRow';
import { requireInvite } from './botInvites';
import { requireGrant } from './grants';
import { getInviteUsage } from './inviteBudget';
import { type Loan, requireActiveLoan, requireLoanBudget } from './loan';
import { withLoanErrors } from './loanErrors';
import { getRunningRequests, type RunningRequests } from './runningRequests';
import { SharingError } from './sharingErrors';

const MAX_ANSWER_TOKENS = 64_000;
/** The estimated length of an interrupted answer, whose tokens were never reported. */
const TYPICAL_ANSWER_TOKENS = 1000;

/** Usage of a guest is recorded in the owner's account, without a link to the conversation. */
const getUsageOwner = ({ owner, invite, grant }: Loan) => ({
  id: newId(),
  w: owner,
  botId: invite.botId,
  threadId: '',
  grantId: grant.id,
});

interface PendingRequest {
  choice: ModelSelection;
  input: number;
  /** Set if the host pays, and not the owner of the bot. */
  hosted?: HostedUsage;
}

/** Where to record the usage of a bot that answers with the model of a host. */
export interface HostedUsage {
  accountId: string;
  /** The id of the turn. */
  id: string;
  botId: string;
  grantId: string;
}

/** Stores a request until it has ended. Returns its id. */
export function savePendingRequest(
  { db }: Pick<Engine, 'db'>,
  grantId: string,
  request: PendingRequest,
): string {
  const id = newId();
  const sql = 'INSERT INTO lentRequests (id, grantId, record) VALUES (?, ?, ?)';
  db.run(sql, id, grantId, JSON.stringify(request));
  return id;
}

export const deletePendingRequest = ({ db }: Pick<Engine, 'db'>, id: string): void =>
  void db.run('DELETE FROM lentRequests WHERE id = ?', id);

/**
 * Limits guests to the budget of their invite. Near the end of the budget, the requests of all
 * guests run one after the other, so that at most one of them exceeds it.
 */
export class LentBudget implements TurnBudget {
  private requestId = '';
  private readonly running: RunningRequests;

  constructor(
    private readonly turn: Pick<Turn, 'w' | 'until'>,
    private readonly loan: Loan,
  ) {
    this.running = getRunningRequests(loan.invite.id);
  }

  async requireBudget(choice: ModelSelection, input: number): Promise<void> {
    const { turn, running } = this;
    for (;;) {
      const loan = this.reloadLoan();
      const { amount } = loan.invite.terms.cap;
      const maxCost = this.estimateMaxCost(choice, input);
      const otherCosts = running.sum;
      const fitsBudget =
        amount === null || getInviteUsage(loan.owner, loan.invite) + otherCosts + maxCost <= amount;
      if (fitsBudget || otherCosts === 0) {
        this.startRequest({ choice, input }, maxCost);
        return;
      }
      await turn.until(running.waitForEnd());
    }
  }

  charge(
    choice: ModelSelection,
    usage: Partial<LanguageModelUsage>,
    estimate: { input: number; output: number },
  ): void {
    const { loan } = this;
    try {
      loan.owner.db.transaction(() => {
        recordUsage(getUsageOwner(loan), choice, usage, estimate);
        deletePendingRequest(loan.owner, this.requestId);
      });
    } finally {
      this.running.end(this.requestId);
    }
  }

  release(): void {
    this.running.end(this.requestId);
    deletePendingRequest(this.loan.owner, this.requestId);
  }

  /** The owner may have changed or ended the loan since the turn began. */
  private reloadLoan(): Loan {
    const { owner, grant: oldGrant } = this.loan;
    const grant = requireGrant(owner, oldGrant.id);
    const loan = { owner, grant, invite: requireInvite(owner, grant.inviteId) };
    withLoanErrors(this.turn.w, () => {
      requireActiveLoan(loan);
      requireLoanBudget(loan);
    });
    return loan;
  }

  private estimateMaxCost(choice: ModelSelection, input: number): number {
    const { owner, invite } = this.loan;
    if (invite.terms.cap.unit === 'tokens') return input + MAX_ANSWER_TOKENS;
    return (
      calculateCost(owner, choice, { input, cachedInput: 0, output: MAX_ANSWER_TOKENS }).cost ?? 0
    );
  }

  private startRequest(request: PendingRequest, maxCost: number): void {
    const { owner, grant } = this.loan;
    this.requestId = savePendingRequest(owner, grant.id, request);
    this.running.begin(this.requestId, maxCost);
  }
}

/** Charges a guest's message to the free messages of the engine. */
export function chargeSharedPool(w: Workspace, loan: Loan): void {
  const { owner } = loan;
  withLoanErrors(w, () =>
    owner.db.transaction(() => {
      requireLoanBudget(loan);
      if (consumeFreeMessage(owner)) throw new SharingError('ERR_SPONSOR_QUOTA_EXCEEDED');
      const { instanceId, models } = starterInstance;
      recordCost(getUsageOwner(loan), { instanceId, model: models.default }, ANSWER_COST_USD);
    }),
  );
}

/**
 * Charges requests that were running when the engine stopped, because their providers have
 * counted them.
 */
export function chargeInterruptedRequests(engine: Engine): void {
  const { db } = engine;
  const interrupted = db.all<{ id: string; grantId: string; record: string; accountId: string }>(
    `SELECT lentRequests.*, ownerId AS accountId FROM lentRequests
      JOIN grants ON grants.id = grantId JOIN botInvites ON botInvites.id = inviteId`,
  );
  for (const row of interrupted) {
    const { id, grantId, record } = row;
    const forget = () => deletePendingRequest(engine, id);
    const charge = (owner: Workspace) => {
      const grant = requireGrant(engine, grantId);
      const invite = requireInvite(engine, grant.inviteId);
      const { choice, input, hosted }: PendingRequest = JSON.parse(record);
      const source = hosted
        ? { ...hosted, w: workspaceOf(engine, hosted.accountId), threadId: '' }
        : getUsageOwner({ grant, invite, owner });
      recordUsage(source, choice, {}, { input, output: TYPICAL_ANSWER_TOKENS });
      forget();
    };
    guardRow(engine, row, (owner) => db.transaction(() => charge(owner)), forget);
  }
}
