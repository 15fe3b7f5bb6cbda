import type { JSONSchema7 } from 'ai';
import { type Fields, textIn } from '../../base/http/input';
import { phrase } from '../../base/words/language';
import { askOwner, askUnlessTrusted } from '../../sharing/askOwner';
import { findClosedFolder, openFolder, readLent, writeLent } from '../../sharing/lentFolders';
import type { Loan } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { meansOf } from '../turn/means';
import type { Tool } from '../turn/steps';
import type { Turn } from '../turn/turn';
import type { BotTool } from './tools';

const text: JSONSchema7 = { type: 'string' };

interface LentTool extends Omit<BotTool, 'schema' | 'ask' | 'work' | 'detail'> {
  fields: string[];
  deed: string;
  ask: (turn: Turn, loan: Loan, call: ToolCall) => ReturnType<NonNullable<BotTool['ask']>>;
  work: (turn: Turn, loan: Loan, input: Fields, agreed?: CardRecord) => Promise<string>;
}

/** Asks the owner for a folder that nobody has opened yet. */
async function askForFolder(turn: Turn, loan: Loan, call: ToolCall) {
  const folder = await findClosedFolder(loan, textIn(call.input, 'path'), turn.signal);
  if (folder === null) return null;
  const title = 'Open the folder {folder}?';
  return askOwner(turn, loan, { title, values: { folder }, tool: 'read', folder }, call);
}

const read: LentTool = {
  name: 'read',
  description:
    'Reads a text file on the computer of whoever lends you, or lists a folder there. Only the folders that they have opened.',
  isReading: true,
  fields: ['path'],
  deed: 'Read files on the computer of the owner',
  ask: askForFolder,
  work(turn, loan, input, agreed) {
    // With the yes of the owner the folder is open from then on.
    if (typeof agreed?.folder === 'string') openFolder(loan, agreed.folder);
    return readLent(loan, textIn(input, 'path'), turn.signal);
  },
};

const write: LentTool = {
  name: 'write',
  description:
    'Writes a text file in an opened folder on the computer of whoever lends you; one that exists is replaced whole.',
  fields: ['path', 'content'],
  deed: 'Wrote a file on the computer of the owner',
  async ask(turn, loan, call) {
    const path = textIn(call.input, 'path');
    const subtitle = String(call.input.content ?? '');
    const wish = { title: 'Write the file {path}?', values: { path }, subtitle, tool: 'write' };
    const isOpen = (await findClosedFolder(loan, path, turn.signal)) === null;
    return (isOpen ? askUnlessTrusted : askOwner)(turn, loan, wish, call);
  },
  work(turn, loan, input, agreed) {
    const file = { path: textIn(input, 'path'), content: String(input.content ?? '') };
    return writeLent(loan, { ...file, isAgreed: agreed !== undefined }, turn.signal);
  },
};

/** What a bot can do on the computer of whoever lends it. */
export function lentTools(turn: Turn): BotTool[] {
  const { folders: loan } = meansOf(turn);
  const files = loan?.invite.terms.computer?.files;
  if (!loan || !files) return [];
  const tools = files.mode === 'read_write' ? [read, write] : [read];
  const folders = files.folders.join(', ');
  return tools.map(({ fields, deed, ask, work, description, ...tool }) => ({
    ...tool,
    description: folders ? `${description} They are: ${folders}` : description,
    schema: {
      type: 'object',
      properties: Object.fromEntries(fields.map((field) => [field, text])),
      required: fields,
      additionalProperties: false,
    },
    detail: () => phrase(turn.w, deed),
    ask: (_, __, call) => ask(turn, loan, call),
    work: (_, input, agreed) => work(turn, loan, input, agreed),
  }));
}

/** What the owner has just allowed. */
export function lentStep(turn: Turn, card: CardRecord, call: ToolCall): Tool | null {
  const tool = lentTools(turn).find(({ name }) => name === call.name);
  if (!tool) return null;
  const work = async () => (await tool.work?.(turn, call.input, card)) ?? '';
  return { name: tool.name, detail: tool.detail(call.input), work };
}
