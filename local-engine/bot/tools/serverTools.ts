import type { JSONSchema7 } from 'ai';
import { type Fields, requireText } from '../../base/http/input';
import { translate } from '../../base/texts/language';
import { createCardText } from '../../base/texts/translatableText';
import { logComputerStep } from '../../integrations/computers/computerSteps';
import { runCommand } from '../../integrations/computers/runCommand';
import { readServerFile, writeServerFile } from '../../integrations/computers/serverFiles';
import { SHARED_FOLDER } from '../../integrations/computers/sharedFolder';
import { formatAddress, type SshServer } from '../../integrations/computers/sshServers';
import { findThreadServer } from '../../integrations/computers/workPlace';
import { mentionsOwnAddress } from '../../integrations/connectors/guardedFetch';
import { findLoan } from '../../sharing/loan';
import type { CardRecord } from '../../wire';
import { requestCallApproval } from '../approvals/requestApproval';
import type { StepResult } from '../turn/steps';
import type { Turn } from '../turn/turn';
import type { BotTool } from './builtInTools';

interface ServerTool {
  name: string;
  describe: (server: string) => string;
  /** The names of the arguments. The first one is the most important and appears in the log. */
  fields: string[];
  /** Whether it only reads, which needs no approval unless somebody else lends the bot. */
  isReading?: boolean;
  /** The question on the approval card. */
  question: string;
  /** Describes the step for the user, without the content of the file or command. */
  stepText: string;
  run: (server: SshServer, input: Record<string, string>, signal: AbortSignal) => Promise<string>;
}

const tools: ServerTool[] = [
  {
    name: 'read',
    describe: (server) => `Reads a text file on the server ${server}, or lists a folder there.`,
    fields: ['path'],
    isReading: true,
    question: 'Read this on {server}?',
    stepText: 'Read files on {server}',
    run: (server, { path = '' }, signal) => readServerFile(server, path, signal),
  },
  {
    name: 'write',
    describe: (server) =>
      `Writes a text file on the server ${server}; an existing file is replaced as a whole. In Tolva the user sees what is in ~/${SHARED_FOLDER}.`,
    fields: ['path', 'content'],
    question: 'Write this file on {server}?',
    stepText: 'Wrote a file on {server}',
    run: (server, { path = '', content = '' }, signal) =>
      writeServerFile(server, { path, content }, signal),
  },
  {
    name: 'bash',
    describe: (server) =>
      `Runs a shell command on the server ${server}, where you work, and gives its output. Each one begins in the home folder, and nobody can type into it.`,
    fields: ['command'],
    question: 'Run this command on {server}?',
    stepText: 'Ran a command on {server}',
    run: (server, { command = '' }, signal) => runCommand(server, command, signal),
  },
];

const text: JSONSchema7 = { type: 'string' };

/** Only the tool that reads can do without an argument: it then lists the home folder. */
const getArguments = ({ fields, isReading }: ServerTool, input: Fields): Record<string, string> =>
  Object.fromEntries(
    fields.map((field) => [
      field,
      isReading ? String(input[field] ?? '') : requireText(input, field),
    ]),
  );

const getMainArgument = (tool: ServerTool, input: Fields): string =>
  getArguments(tool, input)[tool.fields[0] as string] ?? '';

const formatStep = ({ w }: Turn, { stepText }: ServerTool, { label }: SshServer): string =>
  translate(w, stepText, { server: label });

async function runServerTool(
  turn: Turn,
  { tool, server, input }: { tool: ServerTool; server: SshServer; input: Fields },
): Promise<StepResult> {
  // If the server is this computer, a command could find the owner's cookie there.
  if (tool.name === 'bash' && mentionsOwnAddress(turn.w.settings, getMainArgument(tool, input))) {
    throw new Error('No command may open the address of Tolva itself.');
  }
  const summary = `${tool.name}: ${getMainArgument(tool, input)}`;
  logComputerStep(turn.w, server.id, { actor: 'bot', action: tool.name, summary });
  const text = await tool.run(server, getArguments(tool, input), turn.signal);
  return { text, attachments: [], done: formatStep(turn, tool, server) };
}

/** The server that an approval card names. With another address it counts as another one. */
interface ServerCall {
  id: string;
  address: string;
}

const isSameServer = (server: SshServer | undefined, { id, address }: ServerCall): boolean =>
  server?.id === id && formatAddress(server) === address;

/** Returns the tools for the server on which the bot works in this thread. */
export function serverTools(turn: Turn): BotTool[] {
  const server = findThreadServer(turn.w, turn.threadId);
  if (!server) return [];
  const serverCall: ServerCall = { id: server.id, address: formatAddress(server) };
  return tools.map((tool) => {
    const { name, fields, isReading = false, question } = tool;
    const allowKey = `server:${server.id}:${name}`;
    return {
      name,
      description: tool.describe(server.label),
      isReady: (w, { threadId }) => isSameServer(findThreadServer(w, threadId), serverCall),
      isReading,
      isLasting: () => !isReading,
      schema: {
        type: 'object',
        properties: Object.fromEntries(fields.map((field) => [field, text])),
        required: fields,
        additionalProperties: false,
      },
      describeStep: () => formatStep(turn, tool, server),
      askFirst: (_, input, call) => {
        if (isReading && !findLoan(turn.w, turn.botId)) return null;
        const card = {
          ...createCardText(
            turn.w,
            { text: question, values: { server: server.label } },
            ...Object.values(getArguments(tool, input)),
          ),
          tool: name,
          allowKey,
          serverCall,
        };
        return requestCallApproval(turn, card, call);
      },
      run: (_, input) => runServerTool(turn, { tool, server, input }),
    };
  });
}

/** Returns the tools of the server that the user was asked about, if the bot still works there. */
export const findApprovedServerTools = (turn: Turn, { serverCall }: CardRecord): BotTool[] =>
  isSameServer(findThreadServer(turn.w, turn.threadId), serverCall as ServerCall)
    ? serverTools(turn)
    : [];
