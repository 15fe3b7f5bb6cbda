import { findServer, placeOf } from '../connectors/servers';
import { toolNameOf } from '../connectors/toolNames';
import { findMessage } from '../workspace/messages';
import type { Request } from '../workspace/requests';
import { argumentsInWords } from './inWords';
import { callService } from './serviceTool';
import type { Turn } from './turn';

interface ServiceCall {
  server: string;
  tool: string;
  /** Where the service was when the user was asked. */
  place: string;
}

/** Does what the user has just allowed at a connected service. Its result, good or bad, becomes a
 * step of the conversation. */
export async function runAllowed(turn: Turn, { threadId, messageId }: Request): Promise<void> {
  const { card, call } = findMessage(turn.w, threadId, messageId);
  if (!call || !card?.serviceCall || card.answered !== 'Allow') return;
  const { server, tool, place } = card.serviceCall as ServiceCall;
  const step = {
    name: toolNameOf(server, tool),
    detail: argumentsInWords(call.input).slice(0, 200),
    takes: 0,
    call,
    work() {
      if (placeOf(findServer(turn.w, server).setup) === place) {
        return callService(turn, { server, tool }, call.input);
      }
      throw new Error(`Another service has taken the name ${server} since the user was asked.`);
    },
  };
  await turn.runTool(step).catch(() => turn.signal.throwIfAborted());
}
