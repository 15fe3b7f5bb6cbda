/*
 * Carries out the tool call stored with a message after the user has allowed it. The message is
 * looked up and checked again, then turned into a single step, for a connected service or for one
 * of the engine's own tools, which the turn runs.
 */
import { findServer, placeOf } from '../connectors/servers';
import { toolNameOf } from '../connectors/toolNames';
import type { CardRecord, ToolCall } from '../wire';
import { findMessage } from '../workspace/messages';
import type { Request } from '../workspace/requests';
import { isAllowedCall } from './history';
import { argumentsInWords } from './inWords';
import { callService } from './serviceTool';
import { ownTools } from './tools';
import type { Tool, Turn } from './turn';

interface ServiceCall {
  server: string;
  tool: string;
  /** Where the service was when the user was asked. */
  place: string;
}

function serviceStep(turn: Turn, { server, tool, place }: ServiceCall, call: ToolCall): Tool {
  return {
    name: toolNameOf(server, tool),
    detail: argumentsInWords(call.input).slice(0, 200),
    work() {
      // Compared when the step runs, not when it is built, so a yes given for one service does not
      // reach another that has since taken its name.
      if (placeOf(findServer(turn.w, server).setup) === place) {
        return callService(turn, { server, tool }, call.input);
      }
      throw new Error(`Another service has taken the name ${server} since the user was asked.`);
    },
  };
}

function ownStep(turn: Turn, card: CardRecord, call: ToolCall): Tool | null {
  const tool = ownTools.find(({ name }) => name === call.name);
  if (!tool) return null;
  // A tool without work, or one that returns nothing, yields an empty text.
  const work = async () => (await tool.work?.(turn, call.input, card)) ?? '';
  return { name: tool.name, detail: tool.detail(call.input), work };
}

/** Does what the user has just allowed. Its result, good or bad, becomes a step of the conversation. */
export async function runAllowed(turn: Turn, { threadId, messageId }: Request): Promise<void> {
  const message = findMessage(turn.w, threadId, messageId);
  const { card, call } = message;
  if (!card || !call || !isAllowedCall(message)) return;
  const service = card.serviceCall as ServiceCall | undefined;
  const step = service ? serviceStep(turn, service, call) : ownStep(turn, card, call);
  // An unknown tool runs nothing. A rejected run is swallowed here, unless the turn was aborted:
  // then the abort reason is thrown on.
  if (step)
    await turn.runTool({ ...step, takes: 0, call }).catch(() => turn.signal.throwIfAborted());
}
