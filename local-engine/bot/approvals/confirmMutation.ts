import { ApiError } from '../../base/http/apiError';
import { repeat } from '../../base/repeat';
import type { Engine, Workspace } from '../../context';
import {
  changeMutationState,
  findMutation,
  type Mutation,
  type MutationState,
  renewMutation,
  requirePendingMutation,
} from '../../integrations/connectors/mutations';
import { sendMutation, uncertainOutcome } from '../../integrations/connectors/sendMutation';
import { findServiceAccess, type ServiceAccess } from '../../integrations/connectors/serviceAccess';
import { publishBot } from '../../workspaces/bots/bots';
import { logDecision } from '../../workspaces/threads/decisionLog';
import { addAnswerDeed, addDeed, findSameDeed } from '../../workspaces/threads/deeds';
import { guardRow } from '../../workspaces/threads/guardRow';
import { changeMessage, findMessage } from '../../workspaces/threads/messages';
import { changeRequestId, closeRequest, findRequest } from '../../workspaces/threads/userRequests';
import { finishRun } from '../routineRuns/routineScheduler';
import { describeRepeat } from '../turn/doneBefore';
import { settleRequest } from './decide';

const CHECK_INTERVAL = 1000;

/**
 * Sends a request to an external service after the user has confirmed it. The state change makes
 * sure that it is sent only once, even if several devices confirm it. If the same has been sent
 * since the bot asked, nothing is sent: the request then asks again, and its new id is returned.
 */
export function approveMutation(w: Workspace, id: string): string | undefined {
  return w.db.transaction(() => {
    const mutation = requirePendingMutation(w, id);
    requireConfirmable(mutation);
    const access = findServiceAccess(w, mutation);
    const newId = askToSendAgain(w, mutation);
    if (newId) return newId;
    changeMutationState(w, id, 'pending_approval', 'approved');
    recordDecision(w, mutation, 'user-approved');
    w.db.afterCommit(() => void sendApproved(w, mutation, access).catch(console.error));
  });
}

function askToSendAgain(w: Workspace, { id, threadId }: Mutation): string | undefined {
  const { messageId = '' } = findRequest(w, threadId, id) ?? {};
  const question = findMessage(w, threadId, messageId);
  const deed = question && findSameDeed(w, threadId, question, question.knownDeed);
  if (!deed) return undefined;
  const newId = renewMutation(w, id, describeRepeat(w, deed, threadId));
  // The text contains the link to the request.
  changeMessage(w, threadId, messageId, ({ text }) => ({
    knownDeed: deed.id,
    text: text.replaceAll(id, newId),
    mutation: { intentId: newId, state: 'pending_approval' },
  }));
  changeRequestId(w, messageId, newId);
  return newId;
}

function requireConfirmable({ riskTier, method, url }: Mutation): void {
  const isUsual = url.startsWith('https://') && ['POST', 'PUT', 'PATCH'].includes(method);
  if (riskTier === 'standard' && isUsual) return;
  const code =
    riskTier === 'financial'
      ? 'financial_mutations_blocked_separate_uid_required'
      : 'mutation_not_supported';
  throw new ApiError(403, code, 'This kind of action cannot be confirmed here.');
}

export function denyMutation(w: Workspace, id: string): void {
  w.db.transaction(() => {
    const mutation = requirePendingMutation(w, id);
    changeMutationState(w, id, 'pending_approval', 'denied');
    recordDecision(w, mutation, 'user-denied');
    const outcome = 'The user said no. Do not try this again unless they ask for it.';
    resumeBot(w, mutation, 'denied', outcome);
  });
}

function recordDecision(
  w: Workspace,
  { id: requestId, threadId }: Mutation,
  decision: 'user-approved' | 'user-denied',
): void {
  const request = findRequest(w, threadId, requestId);
  if (!request) return;
  const { botId, messageId } = request;
  if (decision === 'user-approved') addDeed(w, threadId, messageId, 'begun');
  closeRequest(w, request);
  publishBot(w, botId, threadId);
  const tool = 'service_request';
  logDecision(w, { decision, requestId, tool, source: 'user', botId, threadId });
}

/** Stores the outcome on the card and lets the bot continue with it. */
function resumeBot(
  w: Workspace,
  { id, threadId }: Mutation,
  state: MutationState,
  outcome: string,
) {
  const request = findRequest(w, threadId, id);
  if (request) settleRequest(w, request, () => ({ mutation: { intentId: id, state, outcome } }));
}

async function sendApproved(w: Workspace, mutation: Mutation, access: ServiceAccess) {
  const { id } = mutation;
  // This state is stored before the request is sent. After a crash, a request in this state is
  // never sent again.
  if (!changeMutationState(w, id, 'approved', 'in_flight')) return;
  const { state, outcome } = await sendMutation(w, mutation, access);
  if (w.shutdownSignal.aborted) return;
  const finish = () => {
    if (changeMutationState(w, id, 'in_flight', state)) resumeBot(w, mutation, state, outcome);
  };
  await w.db.retryUntilStored(() => w.db.transaction(finish));
}

interface OpenRow {
  id: string;
  accountId: string;
  threadId: string;
}

/** Closes a request whose record or card cannot be read. */
function closeDamaged(w: Workspace, { id, threadId }: OpenRow, state: MutationState): void {
  w.db.run('UPDATE mutations SET state = ? WHERE id = ?', state, id);
  const request = findRequest(w, threadId, id);
  if (request) closeRequest(w, request);
}

/**
 * Closes the requests that the previous process left unfinished, then expires unconfirmed ones in
 * time.
 */
export function watchMutations(engine: Engine): NodeJS.Timeout {
  const unfinished = engine.db.all<OpenRow>(
    "SELECT id, accountId, threadId FROM mutations WHERE state IN ('approved', 'in_flight')",
  );
  for (const row of unfinished) {
    const { id } = row;
    const { state, outcome } = uncertainOutcome();
    const endUncertain = (w: Workspace) => {
      const mutation = findMutation(w, id);
      if (changeMutationState(w, id, mutation.state, state)) resumeBot(w, mutation, state, outcome);
    };
    void engine.db.retryUntilStored(() =>
      guardRow(
        engine,
        row,
        (w) => w.db.transaction(() => endUncertain(w)),
        (w) => closeDamaged(w, row, state),
      ),
    );
  }
  return repeat(CHECK_INTERVAL, () => expirePending(engine));
}

/**
 * Expires requests that were not confirmed in time. The bot is not started for this: it reads the
 * outcome in its next turn.
 */
function expirePending(engine: Engine): void {
  const expired = engine.db.all<OpenRow>(
    `SELECT id, accountId, threadId FROM mutations
      WHERE state = 'pending_approval' AND expiresAt <= ?`,
    engine.clock.now(),
  );
  for (const row of expired) {
    const { id, threadId } = row;
    const expire = (w: Workspace) => {
      changeMutationState(w, id, 'pending_approval', 'expired');
      const request = findRequest(w, threadId, id);
      if (!request) return;
      const { botId, messageId } = request;
      const outcome = 'Nobody confirmed this in time, so nothing was sent.';
      const mutation = { intentId: id, state: 'expired', outcome };
      if (findMessage(w, threadId, messageId)) {
        addAnswerDeed(
          w,
          threadId,
          changeMessage(w, threadId, messageId, () => ({ mutation })),
        );
      }
      closeRequest(w, request);
      finishRun(w, threadId, { state: 'broken', text: outcome });
      publishBot(w, botId, threadId);
      w.db.afterCommit(() => w.turns.cancelWait(threadId));
    };
    guardRow(
      engine,
      row,
      (w) => w.db.transaction(() => expire(w)),
      (w) => closeDamaged(w, row, 'expired'),
    );
  }
}
