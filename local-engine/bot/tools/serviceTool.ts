import { phrase } from '../../base/words/language';
import { cardWords } from '../../base/words/wording';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { addFile, attachmentOf } from '../../homes/files/files';
import { callTool } from '../../reach/connectors/ask';
import { namesOwnAddress } from '../../reach/connectors/outside';
import { readsOnly } from '../../reach/connectors/readsOnly';
import { reportLock } from '../../reach/connectors/reportLock';
import {
  allowKeyOf,
  findServer,
  mayUseKeys,
  placeOf,
  type Server,
  type ServerTool,
} from '../../reach/connectors/servers';
import { toolNameOf, wordsOf } from '../../reach/connectors/toolNames';
import { isMintRunner } from '../../reach/mint/manifests';
import { askUnlessTrusted } from '../../sharing/askOwner';
import { type Loan, lenderOf } from '../../sharing/loan';
import type { ToolCall } from '../../wire';
import { askForCall } from '../asking/permission';
import { ranBefore } from '../asking/ranBefore';
import type { Giver } from '../turn/means';
import type { StepResult } from '../turn/steps';
import type { Turn } from '../turn/turn';
import { ownTextIn } from './addressWish';
import { fitDescription, fitSchema } from './fitSchema';
import { argumentsInWords } from './inWords';
import type { BotTool, ToolWords } from './tools';

/** A tool of a connected service, under the names that the service knows. */
export interface ServiceTool {
  server: string;
  tool: ServerTool;
  /** The service is that of somebody else, who lends it. */
  loan?: Loan | undefined;
}

const MB = 1024 * 1024;

/** Why a bot may not use a service at this moment, or null. */
export function whyClosed({ w, botId }: Giver, server: Server): 'off' | 'key' | null {
  const isOpen = findBot(w, botId).settings.mcpServers?.includes(server.name) ?? true;
  if (!server.enabled || !isOpen) return 'off';
  return mayUseKeys(w, server, botId) ? null : 'key';
}

export const KEY_IS_CLOSED = 'the user has not allowed you its key in the vault';

/** Asks the service, and gives its result: material for the bot, files for the user. */
export async function callService(
  turn: Turn,
  { server, tool, loan }: { server: string; tool: string; loan?: Loan | undefined },
  input: Record<string, unknown>,
): Promise<StepResult> {
  const giver = loan ? lenderOf(loan) : turn;
  const reason = whyClosed(giver, findServer(giver.w, server));
  if (reason === 'off') throw new Error(`The user has switched ${server} off.`);
  if (reason === 'key') throw new Error(`${server}: ${KEY_IS_CLOSED}.`);
  const call = { tool, input, signal: turn.signal };
  const { text, files } = await callTool(giver.w, server, call).catch((error: unknown) => {
    reportLock(giver.w, server, error);
    throw error;
  });
  const { w, botId } = turn;
  const attachments = [];
  for (const file of files) {
    attachments.push(attachmentOf(await addFile(w, { ...file, botId, maxBytes: 100 * MB })));
  }
  return { text, attachments, done: tellCall(turn, server, tool) };
}

/** What a call does, for the user: it names the tool, never what it is called with. */
export const tellCall = ({ w }: Turn, service: string, tool: string): string =>
  phrase(w, 'Used “{tool}” in {service}', { tool: wordsOf(tool), service });

export const describeService = ({ server, tool }: ServiceTool): ToolWords => ({
  name: toolNameOf(server, tool.name),
  description: fitDescription(tool.description),
  schema: fitSchema(tool.inputSchema),
});

/** Whether a call needs no yes. The word of the service alone is not enough for that. */
function isFree(turn: Turn, { server, tool, loan }: ServiceTool, call: ToolCall): boolean {
  const { w } = loan ? lenderOf(loan) : turn;
  if (isMintRunner(w, findServer(w, server).setup)) return true;
  if (!tool.isReading) return false;
  // A tool that reads any address would take along what the bot has put into it.
  const addresses = JSON.stringify(call.input).match(/https?:\/\/[^\s"\\<>]+/g) ?? [];
  const tellsMuch = addresses.some((one) => URL.canParse(one) && ownTextIn(turn, one) !== '');
  if (readsOnly(tool) && !tellsMuch) return true;
  // What the home of a guest remembers is no word of whoever lends the service.
  return !loan && ranBefore(turn, ({ name }) => name === call.name);
}

/** What only reads runs at once, all else with a yes. */
export const asBotTool = (turn: Turn, { server, tool, loan }: ServiceTool): BotTool => ({
  ...describeService({ server, tool }),
  isReading: readsOnly(tool),
  detail: () => tellCall(turn, server, tool.name),
  ask(_, input, call) {
    // In a room everybody reads what comes back.
    if (loan?.invite.terms.within !== 'room' && isFree(turn, { server, tool, loan }, call)) {
      return null;
    }
    const card = cardFor(loan?.owner ?? turn.w, { server, tool }, input);
    if (!loan) return askForCall(turn, card, call);
    return askUnlessTrusted(turn, loan, card, call);
  },
  work: (_, input) => {
    // A tool that opens pages would come to the engine as its owner.
    if (namesOwnAddress(turn.w.settings, JSON.stringify(input))) {
      throw new Error('No tool may open the address of Tolva itself.');
    }
    return callService(turn, { server, tool: tool.name, loan }, input);
  },
});

const cardFor = (w: Workspace, { server, tool }: ServiceTool, input: Record<string, unknown>) => ({
  ...cardWords(
    w,
    {
      text: 'Allow “{tool}” in {service}?',
      values: { tool: wordsOf(tool.name), service: server },
    },
    argumentsInWords(input),
  ),
  tool: toolNameOf(server, tool.name),
  allowKey: allowKeyOf(server, tool.name),
  serviceCall: { server, tool: tool.name, place: placeOf(findServer(w, server).setup) },
});
