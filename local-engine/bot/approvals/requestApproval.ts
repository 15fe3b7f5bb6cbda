import { newId } from '../../base/ids';
import { formatCard, hideInCardText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import {
  addMutation,
  type MutationRequest,
  newMutationId,
} from '../../integrations/connectors/mutations';
import { isAutonomous } from '../../people/autonomousMode';
import { getBrowserAccess } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { type BotInThread, listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import { isActionAllowed } from '../../workspaces/threads/allowedActions';
import { applyCardChange } from '../../workspaces/threads/cardChanges';
import { logDecision } from '../../workspaces/threads/decisionLog';
import { requireThread } from '../../workspaces/threads/threads';
import { createVaultMask } from '../../workspaces/vault/secrets';
import { describeRepeat, findEarlierCall } from '../turn/doneBefore';
import { formatAnswer } from '../turn/formatAnswer';
import type { Answer, Turn } from '../turn/turn';
import { addCardNote } from './askOnceMore';

type Proposal = CardRecord & { tool: string };
type ThreadScope = Pick<Turn, 'w' | 'botId' | 'threadId'>;
export type ApprovalSource = 'allowlist' | 'mode' | 'rule';

/** Hides what is in the vault before the words of a card are formatted. */
function hideInCard(w: Workspace, card: Proposal): Proposal {
  if (!card.words) return card;
  const words = hideInCardText(card.words, createVaultMask(w));
  return { ...card, ...formatCard(w, words), words };
}

/**
 * Shows an approval card. Without an `allowKey` the user is asked every time and cannot allow the
 * action permanently.
 */
export function requestApproval(
  { w, botId, threadId }: ThreadScope,
  text: string,
  card: Proposal,
): Answer {
  const { requestId = newId(), allowKey } = card;
  const allowSession = allowKey !== undefined;
  const shown = hideInCard(w, card);
  const beforeStore = () => {
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'card-shown', source: 'card' });
    const options = ['Allow', 'Deny'];
    const request = { options, requestId, requestType: 'permission' as const };
    const [, ...askers] = listResponsibleBots(w, { botId, threadId });
    const alsoFor = allowKey && askers.length > 0 && askers.map((asker) => asker.botId);
    return { card: { ...shown, ...request, allowSession, ...(alsoFor && { alsoFor }) } };
  };
  return { text, beforeStore };
}

/** Shows an approval card for a call of a built-in tool. The tool runs once the user approves. */
export const requestToolApproval = (turn: Turn, card: Proposal): Answer =>
  requestApproval(turn, '', { ...card, ownCall: true });

/**
 * Asks the user to confirm a request to an external service. The message links to a page with
 * everything that would be sent.
 */
export function requestConfirmation(
  turn: Turn,
  serviceName: string,
  request: MutationRequest,
): Answer {
  const { w, botId, threadId } = turn;
  const intentId = newMutationId();
  const beforeStore = () => {
    addMutation(w, threadId, intentId, request);
    const log = { requestId: intentId, tool: 'service_request', botId, threadId };
    logDecision(w, { ...log, decision: 'card-shown', source: 'card' });
    return { mutation: { intentId, state: 'pending_approval' } };
  };
  const text =
    'I have prepared this for **{service}**. It will only be sent if you agree:\n\n[See what will be sent](/?c9={intentId})';
  return { text: formatAnswer(turn, text, { service: serviceName, intentId }), beforeStore };
}

/** Applies a change without asking, and shows it with an Undo button. */
export function applyWithUndo(
  turn: Turn,
  text: string,
  card: Proposal,
  source: ApprovalSource,
): Answer {
  const { w, botId, threadId } = turn;
  const requestId = newId();
  const beforeStore = () => {
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'auto-approved', source });
    return { card: { ...card, ...applyCardChange(w, botId, card), requestId, autoApplied: true } };
  };
  return { text, beforeStore };
}

/** Asks for approval of a change, or applies it at once if it is already allowed. */
export function proposeChange(
  turn: Turn,
  card: Proposal & { allowKey: string },
  formatText: (allowedBy: ReturnType<typeof findApprovalSource>) => string = () => '',
): Answer {
  const allowedBy = findApprovalSource(turn, card.allowKey);
  const text = formatText(allowedBy);
  return allowedBy ? applyWithUndo(turn, text, card, allowedBy) : requestApproval(turn, text, card);
}

/**
 * Like `proposeChange`, but for a tool call of a model. If the change is already allowed, the
 * turn continues after it.
 */
export function proposeToolChange(
  turn: Turn,
  card: Proposal & { allowKey: string },
  call: ToolCall,
): Answer {
  const allowedBy = findCallApproval(turn, card.allowKey, call);
  if (!allowedBy) return { ...requestToolApproval(turn, explainRepeat(turn, card, call)), call };
  return { ...applyWithUndo(turn, '', card, allowedBy), call, isDone: true };
}

/** Says on the card if the same was done since the user has first asked for this answer. */
function explainRepeat(turn: Turn, card: Proposal, call: ToolCall): Proposal {
  const earlier = findEarlierCall(turn, call);
  return earlier ? addCardNote(turn.w, card, describeRepeat(turn.w, earlier, turn.threadId)) : card;
}

/**
 * Asks for approval of a tool call that runs afterwards. Returns null, and logs the decision, if
 * the call is already allowed.
 */
export function requestCallApproval(turn: Turn, card: Proposal, call: ToolCall): Answer | null {
  const { w, botId, threadId } = turn;
  const { tool, allowKey = '' } = card;
  const source = findCallApproval(turn, allowKey, call);
  const isExternal = Boolean(card.serviceCall || card.serverCall);
  if (!source) {
    const shown = explainRepeat(turn, card, call);
    return {
      ...(isExternal ? requestApproval(turn, '', shown) : requestToolApproval(turn, shown)),
      call,
    };
  }
  logDecision(w, { decision: 'auto-approved', requestId: newId(), tool, source, botId, threadId });
  return null;
}

/**
 * Returns what already allows an action: the allowlist or the approval mode of the chat. Returns
 * null if the user must be asked. What another bot has asked for must be allowed to that one too.
 */
export function findApprovalSource(
  turn: Turn,
  allowKey: string,
): Exclude<ApprovalSource, 'rule'> | null {
  const { w, botId } = turn;
  if (allowKey.startsWith('browser:') && getBrowserAccess(w, botId) !== 'act') return null;
  const bots = listResponsibleBots(w, turn);
  const isListed = (one: BotInThread) => isActionAllowed(w, one.botId, allowKey, one.threadId);
  if (bots.some(isListed) && bots.every((one) => isListed(one) || isAutonomousIn(w, one)))
    return 'allowlist';
  return actsWithoutAsking(turn) ? 'mode' : null;
}

const isAutonomousIn = (w: Workspace, { botId, threadId }: BotInThread): boolean =>
  isAutonomous(
    requireThread(w, threadId).settings.approvalMode ?? requireBot(w, botId).settings.approvalMode,
  );

/**
 * Whether the user lets a bot act alone in its thread: by a choice for this thread, or because
 * neither the bot nor those that have given it the task have to ask.
 */
export const actsWithoutAsking = ({ w, botId, threadId }: ThreadScope): boolean =>
  isAutonomous(requireThread(w, threadId).settings.approvalMode) ||
  listResponsibleBots(w, { botId, threadId }).every((one) => isAutonomousIn(w, one));

/**
 * Like `findApprovalSource`, for a tool call. If the user has the answer written anew and the same
 * was done before, they are asked even where the action is always allowed.
 */
export function findCallApproval(
  turn: Turn,
  allowKey: string,
  call: ToolCall,
): ReturnType<typeof findApprovalSource> {
  const source = findApprovalSource(turn, allowKey);
  if (!source || actsWithoutAsking(turn)) return source;
  return findEarlierCall(turn, call) ? null : source;
}
