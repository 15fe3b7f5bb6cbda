import { findServer, getSetupTarget } from '../../integrations/connectors/mcpServers';
import { getModelToolName } from '../../integrations/connectors/toolNames';
import { findLastingYes } from '../../sharing/grants';
import { findLentApps, findLoan } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { requireMessage } from '../../workspaces/threads/messages';
import { isApprovedCall } from '../../workspaces/threads/threadContext';
import type { UserRequest } from '../../workspaces/threads/userRequests';
import { type BotTool, builtInTools } from '../tools/builtInTools';
import { lentTools } from '../tools/lentTools';
import { findApprovedServerTools } from '../tools/serverTools';
import { callServiceTool, formatServiceCall, type ServiceCall } from '../tools/serviceTool';
import { requireReady } from '../tools/toolbox';
import type { StepOptions } from '../turn/steps';
import type { Turn } from '../turn/turn';

interface ApprovedServiceCall extends ServiceCall {
  /**
   * The address or command of the service at the time of the question. Used to detect that
   * another service has taken the same name since.
   */
  place: string;
}

function makeServiceStep(
  turn: Turn,
  { place, ...service }: ApprovedServiceCall,
  call: ToolCall,
): StepOptions {
  const { server, tool, loan } = service;
  return {
    name: getModelToolName(server, tool),
    detail: formatServiceCall(turn, server, tool),
    work() {
      const current = findServer(loan?.owner ?? turn.w, server);
      if (loan ? findLentApps(loan)(current) : getSetupTarget(current.setup) === place) {
        return callServiceTool(turn, service, call.input);
      }
      throw new Error(`Another service has taken the name ${server} since the user was asked.`);
    },
  };
}

/** Returns the current tools of the kind that the user was asked about. */
function listTools(turn: Turn, card: CardRecord): BotTool[] {
  if (card.lentCall) return lentTools(turn);
  return card.serverCall ? findApprovedServerTools(turn, card) : builtInTools;
}

function makeStep(turn: Turn, card: CardRecord, call: ToolCall): StepOptions {
  const loan = card.lentCall ? findLoan(turn.w, turn.botId) : undefined;
  const isStillLent = !card.lentCall || loan !== undefined;
  if (card.serviceCall && isStillLent) {
    const serviceCall = card.serviceCall as ApprovedServiceCall;
    // If more than what is allowed for good is to be asked now, this yes did not cover it.
    const isAgreed = findLastingYes(card) === null;
    return makeServiceStep(turn, { ...serviceCall, loan, isAgreed }, call);
  }
  const tool = listTools(turn, card).find(({ name }) => name === call.name);
  return {
    name: call.name,
    detail: tool?.describeStep(call.input) ?? card.title,
    async work() {
      requireReady(turn, tool);
      return (await tool.run?.(turn, call.input, card)) ?? '';
    },
  };
}

/**
 * Runs the tool call that the user has just approved. Its result or error becomes a step in the
 * conversation. Returns the output of a server command, and undefined for all other calls.
 */
export async function runApprovedCall(
  turn: Turn,
  { threadId, messageId }: UserRequest,
): Promise<string | undefined> {
  const message = requireMessage(turn.w, threadId, messageId);
  const { card, heardBy } = message;
  if (!card || !message.call || !isApprovedCall(message)) return undefined;
  // If the model has read that the question was open, this is a call of its own for it, without the
  // reasoning that led to the first one.
  const call = heardBy ? message.call : { ...message.call, thought: undefined };
  const step = { ...makeStep(turn, card, call), delayMs: 0, call, isDeed: true };
  try {
    const output = await turn.steps.run(step);
    return card.serverCall ? output : undefined;
  } catch {
    turn.signal.throwIfAborted();
    return undefined;
  }
}
