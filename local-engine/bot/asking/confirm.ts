/*
 * Carries a mutation from pending_approval to its end. A yes moves it to approved, and after the
 * commit carryOut moves it to in_flight, sends it and stores the state that came back. A no or a
 * passed deadline ends it without sending. Every step names the state it starts from, which keeps
 * two paths from both acting on one mutation. watchMutations has to start before this process
 * approves anything, because it ends whatever it finds approved or in flight.
 */
import { Refusal } from '../../base/http/refusal';
import { repeat } from '../../base/repeat';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { publishBot } from '../../homes/bots/bots';
import { logDecision } from '../../homes/threads/decisions';
import { changeMessage } from '../../homes/threads/messages';
import { closeRequest, findRequest } from '../../homes/threads/requests';
import {
  findMutation,
  type Mutation,
  type MutationState,
  moveMutation,
  needPending,
} from '../../reach/connectors/mutations';
import { sendMutation, uncertain } from '../../reach/connectors/sendMutation';
import { accessTo, type ServiceAccess } from '../../reach/connectors/services';
import { finishRun } from '../runs/routineRuns';
import { settle } from './decide';

const LOOK_EVERY = 1000;

/** The yes of the user. The request leaves once, however often and from wherever it is said. */
export function approveMutation(w: Workspace, id: string): void {
  w.db.transaction(() => {
    const mutation = needPending(w, id);
    // This check and the access come before the state moves. If either throws, the mutation still
    // waits and nothing is logged.
    needConfirmable(mutation);
    const access = accessTo(w, mutation);
    moveMutation(w, id, 'pending_approval', 'approved');
    noteDecision(w, mutation, 'user-approved');
    // Sending waits for the commit, so nothing leaves on a yes that was rolled back. The caller
    // does not wait for the result.
    w.db.afterCommit(() => void carryOut(w, mutation, access).catch(console.error));
  });
}

function needConfirmable({ riskTier, method, url }: Mutation): void {
  // A standard POST to an https address passes. A standard DELETE is refused as
  // mutation_not_supported, and a financial POST is refused with its own code although its method
  // and address are usual.
  const isUsual = url.startsWith('https://') && ['POST', 'PUT', 'PATCH'].includes(method);
  if (riskTier === 'standard' && isUsual) return;
  const code =
    riskTier === 'financial'
      ? 'financial_mutations_blocked_separate_uid_required'
      : 'mutation_not_supported';
  throw new Refusal(403, code, 'This kind of action cannot be confirmed here.');
}

export function denyMutation(w: Workspace, id: string): void {
  w.db.transaction(() => {
    const mutation = needPending(w, id);
    moveMutation(w, id, 'pending_approval', 'denied');
    noteDecision(w, mutation, 'user-denied');
    const outcome = 'The user said no. Do not try this again unless they ask for it.';
    tellBot(w, mutation, 'denied', outcome);
  });
}

function noteDecision(
  w: Workspace,
  { id: requestId, threadId }: Mutation,
  decision: 'user-approved' | 'user-denied',
): void {
  const request = findRequest(w, threadId, requestId);
  if (!request) return;
  const { botId } = request;
  // The request closes with the decision, before the outcome is known. tellBot later looks it up
  // again by id and relies on still finding it.
  closeRequest(w, request);
  publishBot(w, botId, threadId);
  const tool = 'service_request';
  logDecision(w, { decision, requestId, tool, source: 'user', botId, threadId });
}

/** Lets the bot go on with what came of its wish. */
function tellBot(w: Workspace, { id, threadId }: Mutation, state: MutationState, outcome: string) {
  const request = findRequest(w, threadId, id);
  if (request) settle(w, request, () => ({ mutation: { intentId: id, state, outcome } }));
}

async function carryOut(w: Workspace, mutation: Mutation, access: ServiceAccess) {
  const { id } = mutation;
  // Stored before anything leaves: whoever finds it in this state never sends it again.
  if (!moveMutation(w, id, 'approved', 'in_flight')) return;
  const { state, outcome } = await sendMutation(w, mutation, access);
  // The process is ending, so the row stays in_flight. The next start finds it there and ends it
  // as uncertain instead of sending it again.
  if (w.ending.aborted) return;
  const tell = () => {
    // The bot hears the outcome only if this call made the move. If something else ended the
    // mutation meanwhile, the result is dropped.
    if (moveMutation(w, id, 'in_flight', state)) tellBot(w, mutation, state, outcome);
  };
  await w.db.insist(() => w.db.transaction(tell));
}

interface OpenRow {
  id: string;
  accountId: string;
}

/** Ends what the last process had on its way, then lets run out what nobody confirms. */
export function watchMutations(engine: Engine): NodeJS.Timeout {
  // These rows have no carryOut running any more. Whether a request in flight arrived can't be
  // known, so they all get the uncertain outcome.
  const left = engine.db.all<OpenRow>(
    "SELECT id, accountId FROM mutations WHERE state IN ('approved', 'in_flight')",
  );
  for (const { id, accountId } of left) {
    const w = workspaceOf(engine, accountId);
    const endUncertain = () => {
      // Read inside the transaction, so the move starts from the state the row has then and not
      // from the one the query saw.
      const mutation = findMutation(w, id);
      const { state, outcome } = uncertain();
      if (moveMutation(w, id, mutation.state, state)) tellBot(w, mutation, state, outcome);
    };
    void engine.db.insist(() => engine.db.transaction(endUncertain));
  }
  return repeat(LOOK_EVERY, () => endLate(engine));
}

/** Silence means no. The bot hears of it when it speaks next: it is not woken to ask once more. */
function endLate(engine: Engine): void {
  const late = engine.db.all<OpenRow & { threadId: string }>(
    `SELECT id, accountId, threadId FROM mutations
      WHERE state = 'pending_approval' AND expiresAt <= ?`,
    engine.clock.now(),
  );
  for (const { id, accountId, threadId } of late) {
    const w = workspaceOf(engine, accountId);
    engine.db.transaction(() => {
      moveMutation(w, id, 'pending_approval', 'expired');
      const request = findRequest(w, threadId, id);
      // Without a request there is no card or run to update, but the mutation has expired all the
      // same.
      if (!request) return;
      const outcome = 'Nobody confirmed this in time, so nothing was sent.';
      const mutation = { intentId: id, state: 'expired', outcome };
      changeMessage(w, threadId, request.messageId, () => ({ mutation }));
      closeRequest(w, request);
      // Ends the run directly instead of calling settle, which would queue an entry and start the
      // bot's next turn.
      finishRun(w, threadId, { state: 'broken', text: outcome });
      publishBot(w, request.botId, threadId);
      w.db.afterCommit(() => w.turns.giveUp(threadId));
    });
  }
}
