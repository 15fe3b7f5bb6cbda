import { formatCodeBlock } from '../../../src/engine/formatCodeBlock';
import { newId } from '../../base/ids';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { findThreadServer, listTrustedServers } from '../../integrations/computers/workPlace';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { serverTools } from '../tools/serverTools';
import type { Turn, TurnHandler } from '../turn/turn';

interface ServerIntent {
  tool: 'read' | 'bash';
  input: Record<string, string>;
}

const serverWords = String.raw`(?:on|at|from|на|с)\s+(?:(?:my|the|your|our)\s+|(?:мо|сво|ваш|наш|эт)\p{L}*\s+)?(?:server|сервер)\p{L}*`;
const commandPattern = new RegExp(
  String.raw`(?<!\p{L})(?:run|execute|выполни|запусти)(?:те)?\s+(?:(?:the\s+)?command\s+|команду\s+)?(\S.*?)(?<!\s)\s+${serverWords}[.!?\s]*$`,
  'isu',
);
const trailingCommandPattern = new RegExp(
  String.raw`${serverWords}[\s,:]*(?:run|execute|выполни|запусти)(?:те)?\s+(?:(?:the\s+)?command\s+|команду\s+)?(.+)$`,
  'isu',
);
const readPattern =
  /(?<!\p{L})(?:list|show|see|look|read|open|what|which|покажи|прочитай|прочти|открой|перечисли|посмотри|какие|что)(?!\p{L})/iu;
const filePattern =
  /(?<!\p{L})(?:files?|folders?|director(?:y|ies)|файл\p{L}*|папк\p{L}*)(?!\p{L})/iu;
const pathPattern =
  /(?<![\p{L}\d:/])(?:(?:~|\.{1,2})?\/[^\s`"”»]*|[\w-][\w.-]*\.[a-z\d]{1,5})(?![\p{L}\d])/iu;

const unquote = (text: string): string => text.trim().replace(/^([`"'“«])(.*)[`"'”»]$/s, '$2');

/**
 * Parses a request to read files or run a command on a server. If the chat already works on a
 * server, the message does not need to mention it.
 */
export function parseServerIntent(text: string, isServerSelected = false): ServerIntent | null {
  const [, typed] = commandPattern.exec(text) ?? trailingCommandPattern.exec(text) ?? [];
  if (typed) return { tool: 'bash', input: { command: unquote(typed) } };
  const namesServer = new RegExp(`(?<!\\p{L})${serverWords}`, 'iu').test(text);
  const [filePath] = pathPattern.exec(text) ?? [];
  const isAbout = namesServer
    ? filePath || filePattern.test(text)
    : isServerSelected && filePath && filePattern.test(text);
  if (!isAbout || !readPattern.test(text)) return null;
  return { tool: 'read', input: { path: filePath?.replace(/[.,;:!?]+$/, '') || '~' } };
}

/**
 * Explains how to select a server for the bot. Without that, the bot uses none, even if one is
 * connected.
 */
function describeMissingServer(w: Workspace): string {
  const [server] = listTrustedServers(w);
  if (!server) {
    return translate(
      w,
      'No server is connected yet. Add yours under **Settings → All settings → Computers and browser**, then choose it for me under **Where the bot works**, above this chat.',
    );
  }
  return translate(
    w,
    "You have connected **{server}**, but I'm not set up to work there yet. Choose it under **Where the bot works**, above this chat, and ask me again.",
    { server: server.label },
  );
}

const MAX_OUTPUT_LENGTH = 4000;

/** Long output is cut at the beginning, because its end matters most. */
export function formatServerOutput(w: Workspace, output: string): string {
  const isLong = output.length > MAX_OUTPUT_LENGTH;
  const shown = isLong ? `…${output.slice(-MAX_OUTPUT_LENGTH)}` : output;
  return `${translate(w, 'The server answers:')}\n\n${formatCodeBlock(shown)}`;
}

async function runServerIntent(turn: Turn, { tool: name, input }: ServerIntent) {
  const { w } = turn;
  const tool = serverTools(turn).find((one) => one.name === name);
  if (!tool) return { text: describeMissingServer(w) };
  const call = { id: newId(), name, input };
  const question = await tool.askFirst?.(turn, input, call);
  if (question) {
    return { ...question, text: translate(w, 'A command can change things, so I ask first:') };
  }
  try {
    const work = async () => (await tool.run?.(turn, input)) ?? '';
    const output = await turn.steps.run({
      name,
      detail: tool.describeStep(input),
      delayMs: 0,
      call,
      work,
    });
    return { text: formatServerOutput(w, output) };
  } catch (error) {
    turn.signal.throwIfAborted();
    const reason = error instanceof Error ? error.message : String(error);
    return { text: translate(w, 'That did not work: {reason}', { reason }) };
  }
}

export function findServerHandler({ w, threadId }: Turn, message: string): TurnHandler | null {
  const isServerSelected = findThreadServer(w, threadId) !== undefined;
  const intent = parseServerIntent(withoutAttachmentTags(message), isServerSelected);
  return intent && ((turn) => runServerIntent(turn, intent));
}
