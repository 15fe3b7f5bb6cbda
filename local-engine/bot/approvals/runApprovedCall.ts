import { findServer, getSetupTarget } from '../../integrations/connectors/mcpServers';
import { getModelToolName } from '../../integrations/connectors/toolNames';
import { findLoan, type Loan } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { requireMessage } from '../../workspaces/threads/messages';
import { isApprovedCall } from '../../workspaces/threads/threadContext';
import type { UserRequest } from '../../workspaces/threads/userRequests';
import { builtInTools } from '../tools/builtInTools';
import { makeLentStep } from '../tools/lentTools';
import { makeServerStep } from '../tools/serverTools';
import { callServiceTool, formatServiceCall } from '../tools/serviceTool';
import type { StepOptions } from '../turn/steps';
import type { Turn } from '../turn/turn';

interface ServiceCall {
  server: string;
  tool: string;
  loan?: Loan | undefined;
  /**
   * The address or command of the service at the time of the question. Used to detect that
   * another service has taken the same name since.
   */
  place: string;
}

function makeServiceStep(
  turn: Turn,
  { server, tool, place, loan }: ServiceCall,
  call: ToolCall,
): StepOptions {
  return {
    name: getModelToolName(server, tool),
    detail: formatServiceCall(turn, server, tool),
    work() {
      if (getSetupTarget(findServer(loan?.owner ?? turn.w, server).setup) === place) {
        return callServiceTool(turn, { server, tool, loan }, call.input);
      }
      throw new Error(`Another service has taken the name ${server} since the user was asked.`);
    },
  };
}

function makeBuiltInStep(turn: Turn, card: CardRecord, call: ToolCall): StepOptions | null {
  const tool = builtInTools.find(({ name }) => name === call.name);
  if (!tool) return null;
  const work = async () => (await tool.run?.(turn, call.input, card)) ?? '';
  return { name: tool.name, detail: tool.describeStep(call.input), work };
}

function makeStep(turn: Turn, card: CardRecord, call: ToolCall): StepOptions | null {
  const loan = card.lentCall ? findLoan(turn.w, turn.botId) : undefined;
  if (card.lentCall && !loan) return null;
  if (card.serviceCall) {
    return makeServiceStep(turn, { ...(card.serviceCall as ServiceCall), loan }, call);
  }
  if (loan) return makeLentStep(turn, card, call);
  return card.serverCall ? makeServerStep(turn, card, call) : makeBuiltInStep(turn, card, call);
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
  const { card, call } = message;
  const step = card && call && isApprovedCall(message) && makeStep(turn, card, call);
  if (!step) return undefined;
  try {
    const output = await turn.steps.run({ ...step, delayMs: 0, call });
    return card.serverCall ? output : undefined;
  } catch {
    turn.signal.throwIfAborted();
    return undefined;
  }
}
