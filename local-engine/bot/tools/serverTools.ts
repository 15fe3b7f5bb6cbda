import type { JSONSchema7 } from 'ai';
import { phrase } from '../../base/words/language';
import { cardWords } from '../../base/words/wording';
import { runCommand } from '../../reach/computers/runCommand';
import { readAtServer, writeAtServer } from '../../reach/computers/serverFiles';
import { SHARED_FOLDER } from '../../reach/computers/sharedFolder';
import {
  addressOf,
  findSshServer,
  listSshServers,
  type SshServer,
} from '../../reach/computers/sshServers';
import { noteStep } from '../../reach/computers/steps';
import { findServerOf } from '../../reach/computers/workPlace';
import { namesOwnAddress } from '../../reach/connectors/outside';
import type { CardRecord, ToolCall } from '../../wire';
import { askForCall } from '../asking/permission';
import type { StepResult, Tool } from '../turn/steps';
import type { Turn } from '../turn/turn';
import type { BotTool } from './tools';

type Fields = Record<string, unknown>;

interface ServerTool {
  name: string;
  describe: (server: string) => string;
  /** The arguments; the first one is shown to the user. */
  fields: string[];
  /** The question to the user. What has none only reads. */
  question?: string;
  /** What was done, for the user: never what was written or run. */
  deed: string;
  work: (server: SshServer, input: Record<string, string>, signal: AbortSignal) => Promise<string>;
}

const tools: ServerTool[] = [
  {
    name: 'read',
    describe: (server) => `Reads a text file on the server ${server}, or lists a folder there.`,
    fields: ['path'],
    deed: 'Read files on {server}',
    work: (server, { path = '' }, signal) => readAtServer(server, path, signal),
  },
  {
    name: 'write',
    describe: (server) =>
      `Writes a text file on the server ${server}; one that exists is replaced whole. The user sees in Tolva what lies in ~/${SHARED_FOLDER}.`,
    fields: ['path', 'content'],
    question: 'Write this file on {server}?',
    deed: 'Wrote a file on {server}',
    work: (server, { path = '', content = '' }, signal) =>
      writeAtServer(server, { path, content }, signal),
  },
  {
    name: 'bash',
    describe: (server) =>
      `Runs a shell command on the server ${server}, where you work, and gives its output. Each one begins in the home folder, and nobody can type into it.`,
    fields: ['command'],
    question: 'Run this command on {server}?',
    deed: 'Ran a command on {server}',
    work: (server, { command = '' }, signal) => runCommand(server, command, signal),
  },
];

const text: JSONSchema7 = { type: 'string' };

const textsIn = ({ fields }: ServerTool, input: Fields): Record<string, string> =>
  Object.fromEntries(fields.map((field) => [field, String(input[field] ?? '')]));

const detailOf = (tool: ServerTool, input: Fields): string =>
  textsIn(tool, input)[tool.fields[0] as string] ?? '';

/** Everything that the user says yes to. */
const wholeOf = (tool: ServerTool, input: Fields): string =>
  Object.values(textsIn(tool, input)).join('\n\n');

const tellDeed = ({ w }: Turn, { deed }: ServerTool, { label }: SshServer): string =>
  phrase(w, deed, { server: label });

async function workThere(
  turn: Turn,
  { tool, server, input }: { tool: ServerTool; server: SshServer; input: Fields },
): Promise<StepResult> {
  // On this very computer a command would come to the engine as its owner.
  if (tool.name === 'bash' && namesOwnAddress(turn.w.settings, detailOf(tool, input))) {
    throw new Error('No command may open the address of Tolva itself.');
  }
  const summary = `${tool.name}: ${detailOf(tool, input)}`;
  noteStep(turn.w, server.id, { actor: 'bot', action: tool.name, summary });
  const text = await tool.work(server, textsIn(tool, input), turn.signal);
  return { text, attachments: [], done: tellDeed(turn, tool, server) };
}

/** What a bot can do that works on a server of the user's. */
export function serverTools(turn: Turn): BotTool[] {
  const server = findServerOf(turn.w, turn.threadId);
  if (!server) return [];
  return tools.map((tool) => {
    const { name, fields, question } = tool;
    const allowKey = `server:${server.id}:${name}`;
    return {
      name,
      description: tool.describe(server.label),
      isReading: !question,
      schema: {
        type: 'object',
        properties: Object.fromEntries(fields.map((field) => [field, text])),
        required: fields,
        additionalProperties: false,
      },
      detail: () => tellDeed(turn, tool, server),
      ask: (_, input, call) => {
        if (!question) return null;
        const card = {
          ...cardWords(
            turn.w,
            { text: question, values: { server: server.label } },
            wholeOf(tool, input),
          ),
          tool: name,
          allowKey,
          serverCall: { id: server.id, address: addressOf(server) },
        };
        return askForCall(turn, card, call);
      },
      work: (_, input) => workThere(turn, { tool, server, input }),
    };
  });
}

/** What the user has just allowed on a server; done only if that is still the one they were asked about. */
export function serverStep(turn: Turn, card: CardRecord, call: ToolCall): Tool | null {
  const tool = tools.find(({ name }) => name === call.name);
  if (!tool) return null;
  const { id, address } = card.serverCall as { id: string; address: string };
  // The server itself may be gone since the user was asked.
  const { label = address } = listSshServers(turn.w).find((one) => one.id === id) ?? {};
  return {
    name: tool.name,
    detail: phrase(turn.w, tool.deed, { server: label }),
    async work() {
      const server = findSshServer(turn.w, id);
      if (addressOf(server) === address)
        return workThere(turn, { tool, server, input: call.input });
      throw new Error('The server has another address since the user was asked.');
    },
  };
}
