/*
 * Runs the one tool call that a card asked about, after the user allowed it. runAllowed reads the
 * message, stepFor picks the kind of tool from the marks on the card, and the turn runs the
 * resulting step. Building a step does nothing yet: the work starts only inside turn.steps.run.
 */
import { isAllowedCall } from '../../homes/threads/history';
import { findMessage } from '../../homes/threads/messages';
import type { Request } from '../../homes/threads/requests';
import { findServer, placeOf } from '../../reach/connectors/servers';
import { toolNameOf } from '../../reach/connectors/toolNames';
import { findLoan, type Loan } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { lentStep } from '../tools/lentTools';
import { serverStep } from '../tools/serverTools';
import { callService, tellCall } from '../tools/serviceTool';
import { ownTools } from '../tools/tools';
import type { Tool } from '../turn/steps';
import type { Turn } from '../turn/turn';

interface ServiceCall {
  server: string;
  tool: string;
  loan?: Loan | undefined;
  /** Where the service was when the user was asked. */
  place: string;
}

function serviceStep(turn: Turn, { server, tool, place, loan }: ServiceCall, call: ToolCall): Tool {
  return {
    name: toolNameOf(server, tool),
    detail: tellCall(turn, server, tool),
    work() {
      // Compared when the step runs, not when it is built, because the name could meanwhile point
      // to another service. The yes was given for the place stored on the card.
      if (placeOf(findServer(loan?.owner ?? turn.w, server).setup) === place) {
        return callService(turn, { server, tool, loan }, call.input);
      }
      throw new Error(`Another service has taken the name ${server} since the user was asked.`);
    },
  };
}

function ownStep(turn: Turn, card: CardRecord, call: ToolCall): Tool | null {
  const tool = ownTools.find(({ name }) => name === call.name);
  if (!tool) return null;
  // A tool without work, or one that returns nothing, gives an empty text.
  const work = async () => (await tool.work?.(turn, call.input, card)) ?? '';
  return { name: tool.name, detail: tool.detail(call.input), work };
}

function stepFor(turn: Turn, card: CardRecord, call: ToolCall): Tool | null {
  const loan = card.lentCall ? findLoan(turn.w, turn.botId) : undefined;
  // The call was meant for a lent bot. Without the loan it must not fall through to the owner's or
  // the bot's own tools.
  if (card.lentCall && !loan) return null;
  if (card.serviceCall) {
    // The loan comes last, so the one found now replaces any that the card stored.
    return serviceStep(turn, { ...(card.serviceCall as ServiceCall), loan }, call);
  }
  if (loan) return lentStep(turn, card, call);
  return card.serverCall ? serverStep(turn, card, call) : ownStep(turn, card, call);
}

/**
 * Does what the user has just allowed. Its result, good or bad, becomes a step of the conversation;
 * what a server has answered is given back as well.
 */
export async function runAllowed(
  turn: Turn,
  { threadId, messageId }: Request,
): Promise<string | undefined> {
  const message = findMessage(turn.w, threadId, messageId);
  const { card, call } = message;
  const step = card && call && isAllowedCall(message) && stepFor(turn, card, call);
  if (!step) return undefined;
  try {
    const output = await turn.steps.run({ ...step, takes: 0, call });
    return card.serverCall ? output : undefined;
  } catch {
    // An aborted turn must end with its abort error. Any other failure ends here, and the caller
    // gets undefined.
    turn.signal.throwIfAborted();
    return undefined;
  }
}
