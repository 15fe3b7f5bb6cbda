import { quoteAsCode } from '../../../src/engine/quoteAsCode';
import { newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { withoutTags } from '../../homes/threads/attachments';
import { findServerOf, listTrustedServers } from '../../reach/computers/workPlace';
import { serverTools } from '../tools/serverTools';
import type { Script, Turn } from '../turn/turn';

interface ServerWish {
  tool: 'read' | 'bash';
  input: Record<string, string>;
}

const asServer = String.raw`(?:on|at|from|на|с)\s+(?:(?:my|the|your|our)\s+|(?:мо|сво|ваш|наш|эт)\p{L}*\s+)?(?:server|сервер)\p{L}*`;
const command = new RegExp(
  String.raw`(?<!\p{L})(?:run|execute|выполни|запусти)(?:те)?\s+(?:(?:the\s+)?command\s+|команду\s+)?(.+?)\s+${asServer}[.!?\s]*$`,
  'isu',
);
const commandBehind = new RegExp(
  String.raw`${asServer}[\s,:]*(?:run|execute|выполни|запусти)(?:те)?\s+(?:(?:the\s+)?command\s+|команду\s+)?(.+)$`,
  'isu',
);
const looks =
  /(?<!\p{L})(?:list|show|see|look|read|open|what|which|покажи|прочитай|прочти|открой|перечисли|посмотри|какие|что)(?!\p{L})/iu;
const files = /(?<!\p{L})(?:files?|folders?|director(?:y|ies)|файл\p{L}*|папк\p{L}*)(?!\p{L})/iu;
const path =
  /(?<![\p{L}\d:/])(?:(?:~|\.{1,2})?\/[^\s`"”»]*|[\w-][\w.-]*\.[a-z\d]{1,5})(?![\p{L}\d])/iu;

const unquote = (text: string): string => text.trim().replace(/^([`"'“«])(.*)[`"'”»]$/s, '$2');

/** What a message wants done on a server: a look at files, or a command. Whoever works there knows
 * where a file is meant to be. */
export function readServerWish(text: string, worksThere = false): ServerWish | null {
  const [, typed] = command.exec(text) ?? commandBehind.exec(text) ?? [];
  if (typed) return { tool: 'bash', input: { command: unquote(typed) } };
  const namesServer = new RegExp(`(?<!\\p{L})${asServer}`, 'iu').test(text);
  const [place] = path.exec(text) ?? [];
  const isAbout = namesServer ? place || files.test(text) : worksThere && place && files.test(text);
  if (!isAbout || !looks.test(text)) return null;
  return { tool: 'read', input: { path: place?.replace(/[.,;:!?]+$/, '') || '~' } };
}

/** Nothing runs on a server that was not chosen for this very bot. */
function explainMissing(w: Workspace): string {
  const [server] = listTrustedServers(w);
  if (!server) {
    return phrase(
      w,
      'No server is connected yet. You add yours under **Settings**, **Computers and browser**; then choose it for me under **Where the bot works**, above this chat.',
    );
  }
  return phrase(
    w,
    'You have connected **{server}**, but it is not chosen for me, so I do nothing there. Choose it under **Where the bot works**, above this chat, and ask me again.',
    { server: server.label },
  );
}

const LONGEST_QUOTE = 4000;

/** The end of an output, as it came. */
export function quoteOutput(w: Workspace, output: string): string {
  const isLong = output.length > LONGEST_QUOTE;
  const shown = isLong ? `…${output.slice(-LONGEST_QUOTE)}` : output;
  return `${phrase(w, 'The server answers:')}\n\n${quoteAsCode(shown)}`;
}

async function workOnServer(turn: Turn, { tool: name, input }: ServerWish) {
  const { w } = turn;
  const tool = serverTools(turn).find((one) => one.name === name);
  if (!tool) return { text: explainMissing(w) };
  const call = { id: newId(), name, input };
  const question = await tool.ask?.(turn, input, call);
  if (question) {
    return { ...question, text: phrase(w, 'A command can change things, so I ask first:') };
  }
  try {
    const work = async () => (await tool.work?.(turn, input)) ?? '';
    const output = await turn.steps.run({ name, detail: tool.detail(input), takes: 0, call, work });
    return { text: quoteOutput(w, output) };
  } catch (error) {
    turn.signal.throwIfAborted();
    const reason = error instanceof Error ? error.message : String(error);
    return { text: phrase(w, 'That did not work: {reason}', { reason }) };
  }
}

export function serverScript({ w, threadId }: Turn, message: string): Script | null {
  const worksThere = findServerOf(w, threadId) !== undefined;
  const wish = readServerWish(withoutTags(message), worksThere);
  return wish && ((turn) => workOnServer(turn, wish));
}
