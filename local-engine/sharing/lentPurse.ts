import type { LanguageModelUsage } from 'ai';
import { newId } from '../base/ids';
import type { Purse } from '../bot/turn/purse';
import type { Turn } from '../bot/turn/turn';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { noteCost, noteUsage, priceOf } from '../reach/models/usage';
import { ANSWER_USD, takeMessage } from '../reach/starter/allowance';
import { starterInstance } from '../reach/starter/instance';
import type { ModelSelection } from '../wire';
import { usedOf } from './budget';
import { readGrantOf } from './grants';
import { readInviteOf } from './invites';
import { type Loan, needBudget, needLent } from './loan';
import { SharingRefusal } from './refusals';
import { type Running, runningOf } from './running';
import { withinLoan } from './stopLent';

/** More tokens than a model writes at once. */
const LONGEST = 64_000;
/** How long answers are that nobody has counted. */
const USUAL = 1000;

/** Whose books hold what a guest uses. Nothing there leads to what was said. */
const spenderFor = ({ owner, invite, grant }: Loan) => ({
  id: newId(),
  w: owner,
  botId: invite.botId,
  threadId: '',
  grantId: grant.id,
});

interface Cut {
  choice: ModelSelection;
  input: number;
}

/** The purse of whoever lends the model, as far as the budget of the invitation goes. Near its end the
 * requests of all guests go one after the other, so that no more than one can run over it. */
export class LentPurse implements Purse {
  private requestId = '';
  private readonly running: Running;

  constructor(
    private readonly turn: Pick<Turn, 'w' | 'until'>,
    private readonly loan: Loan,
  ) {
    this.running = runningOf(loan.invite.id);
  }

  async needMoney(choice: ModelSelection, input: number): Promise<void> {
    const { turn, running } = this;
    for (;;) {
      const loan = this.look();
      const { amount } = loan.invite.terms.cap;
      const most = this.mostFor(choice, input);
      const others = running.sum;
      const isFar = amount === null || usedOf(loan.owner, loan.invite) + others + most <= amount;
      if (isFar || others === 0) {
        this.begin({ choice, input }, most);
        return;
      }
      await turn.until(running.next());
    }
  }

  pay(
    choice: ModelSelection,
    usage: Partial<LanguageModelUsage>,
    guess: { input: number; output: number },
  ): void {
    const { loan } = this;
    try {
      loan.owner.db.transaction(() => {
        noteUsage(spenderFor(loan), choice, usage, guess);
        this.forget();
      });
    } finally {
      this.running.end(this.requestId);
    }
  }

  keep(): void {
    this.running.end(this.requestId);
    this.forget();
  }

  /** The owner may have changed everything since the turn began. */
  private look(): Loan {
    const { owner, grant: known } = this.loan;
    const grant = readGrantOf(owner, known.id);
    const loan = { owner, grant, invite: readInviteOf(owner, grant.inviteId) };
    withinLoan(this.turn.w, () => {
      needLent(loan);
      needBudget(loan);
    });
    return loan;
  }

  private mostFor(choice: ModelSelection, input: number): number {
    const { owner, invite } = this.loan;
    if (invite.terms.cap.unit === 'tokens') return input + LONGEST;
    return priceOf(owner, choice, { input, cachedInput: 0, output: LONGEST }).cost ?? 0;
  }

  private begin(cut: Cut, most: number): void {
    const { owner, grant } = this.loan;
    this.requestId = newId();
    const sql = 'INSERT INTO lentRequests (id, grantId, record) VALUES (?, ?, ?)';
    owner.db.run(sql, this.requestId, grant.id, JSON.stringify(cut));
    this.running.begin(this.requestId, most);
  }

  private forget(): void {
    this.loan.owner.db.run('DELETE FROM lentRequests WHERE id = ?', this.requestId);
  }
}

/** Takes one message of the shared pool for a guest. */
export function takeFromPool(w: Workspace, loan: Loan): void {
  const { owner } = loan;
  withinLoan(w, () =>
    owner.db.transaction(() => {
      needBudget(loan);
      if (takeMessage(owner)) throw new SharingRefusal('ERR_SPONSOR_QUOTA_EXCEEDED');
      const { instanceId, models } = starterInstance;
      noteCost(spenderFor(loan), { instanceId, model: models.default }, ANSWER_USD);
    }),
  );
}

/** Pays the requests that ran when the last process ended: their makers have counted them. */
export function payCutRequests(engine: Engine): void {
  const { db } = engine;
  const cut = db.all<{ grantId: string; record: string }>(
    'SELECT grantId, record FROM lentRequests',
  );
  db.transaction(() => {
    for (const { grantId, record } of cut) {
      const grant = readGrantOf(engine, grantId);
      const invite = readInviteOf(engine, grant.inviteId);
      const owner = workspaceOf(engine, invite.ownerId);
      const { choice, input }: Cut = JSON.parse(record);
      noteUsage(spenderFor({ grant, invite, owner }), choice, {}, { input, output: USUAL });
    }
    db.run('DELETE FROM lentRequests');
  });
}
