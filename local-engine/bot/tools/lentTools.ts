/*
 * Gives a bot that works for someone else the tools to read and write files on its owner's
 * computer, as far as the terms of the loan allow. `lentTools` binds each tool to the loan that
 * the turn has when the list is built. A call first goes through `askFirst`, which may put a
 * question to the owner, and the card they agreed to then reaches `run`, which checks it against
 * the loan before it touches a file.
 */
import type { JSONSchema7 } from 'ai';
import { type Fields, getText, requireText } from '../../base/http/input';
import { findLastingYes } from '../../sharing/grants';
import {
  findClosedPath,
  findServerId,
  findWriteQuestion,
  readLentPath,
  requireServer,
  writeLentFile,
} from '../../sharing/lentFolders';
import { isSameLoan, type Loan } from '../../sharing/loan';
import { askOwner, askOwnerIfNeeded } from '../../sharing/ownerRequest';
import type { CardRecord, ToolCall } from '../../wire';
import type { Turn } from '../turn/turn';
import { getTurnResources } from '../turn/turnResources';
import type { BotTool } from './builtInTools';

const text: JSONSchema7 = { type: 'string' };

interface LentTool
  extends Omit<BotTool, 'schema' | 'isReady' | 'askFirst' | 'run' | 'describeStep'> {
  /**
   * Each field becomes a required text in the schema of the tool.
   */
  fields: string[];
  askFirst: (
    turn: Turn,
    loan: Loan,
    call: ToolCall,
  ) => ReturnType<NonNullable<BotTool['askFirst']>>;
  run: (turn: Turn, loan: Loan, input: Fields, agreed?: CardRecord) => Promise<string>;
}

/** Asks the owner to let the bot read something on their computer that is not shared yet. */
async function requestReading(turn: Turn, loan: Loan, call: ToolCall) {
  const serverId = findServerId(loan);
  const closed = await findClosedPath(loan, getText(call.input, 'path'), turn.signal);
  // Nothing closed is in the way, so the bot may read without a question.
  if (closed === null) return null;
  const { path, isFolder } = closed;
  const title = isFolder
    ? 'Open the folder {path} with everything in it, for good?'
    : 'Open the file {path} for good?';
  // The server is kept on the card, so that `run` can later tell whether the yes was given for the
  // same computer.
  const opened = { folder: path, serverId, allowedFor: 'always' } as const;
  return askOwner(turn, loan, { title, values: { path }, tool: 'read', ...opened }, call);
}

const readTool: LentTool = {
  name: 'read',
  description:
    "Reads a text file on your owner's computer, or lists a folder there. Only the folders that they have opened.",
  isReading: true,
  fields: ['path'],
  askFirst: requestReading,
  run: (turn, loan, input) => readLentPath(loan, getText(input, 'path'), turn.signal),
};

const writeTool: LentTool = {
  name: 'write',
  isLasting: () => true,
  description:
    "Writes a text file in an opened folder on your owner's computer; an existing file is replaced as a whole.",
  fields: ['path', 'content'],
  async askFirst(turn, loan, call) {
    const path = getText(call.input, 'path');
    const subtitle = requireText(call.input, 'content');
    // Must come before the card is built: the old content decides between “Write” and “Replace”,
    // and goes along with the question.
    const serverId = findServerId(loan);
    const { question, replaced } = await findWriteQuestion(loan, path, turn.signal);
    const title = replaced === null ? 'Write the file {path}?' : 'Replace the file {path}?';
    // The guest also gets this card, and could guess a short text by its hash.
    const replaces = replaced && loan.owner.vault.encrypt(replaced);
    const action = {
      title,
      values: { path },
      subtitle,
      tool: 'write',
      serverId,
      replaces,
    };
    return askOwnerIfNeeded(turn, loan, action, call, question);
  },
  run(turn, loan, input, agreed) {
    const file = { path: getText(input, 'path'), content: requireText(input, 'content') };
    // A yes for a folder covers this file only if it is still there.
    const isAgreed = agreed !== undefined && findLastingYes(agreed) === null;
    // Null means that there was no file when the owner was asked, and an empty text that the file
    // was empty. Both pass through unchanged, and only real content is decrypted. Without a card
    // the value stays undefined.
    const replaces = agreed?.replaces as string | null | undefined;
    const replaced = replaces && loan.owner.vault.decrypt(replaces);
    return writeLentFile(loan, { ...file, isAgreed, replaced }, turn.signal);
  },
};

/** Returns the tools for the files on the lender's computer. */
export function lentTools(turn: Turn): BotTool[] {
  const { folders: loan } = getTurnResources(turn);
  const files = loan?.invite.terms.computer?.files;
  // Without a loan, or if its terms include no files, the bot gets none of these tools.
  if (!loan || !files) return [];
  const tools = files.mode === 'read_write' ? [readTool, writeTool] : [readTool];
  const folders = files.folders.join('\n');
  return tools.map(({ fields, askFirst, run, description, ...tool }) => ({
    ...tool,
    description: folders ? `${description} They are:\n${folders}` : description,
    schema: {
      type: 'object',
      properties: Object.fromEntries(fields.map((field) => [field, text])),
      required: fields,
      additionalProperties: false,
    },
    // The loan of a turn can change after the list was built; the tools of the earlier one are
    // then no longer ready.
    isReady: () => isSameLoan(getTurnResources(turn).folders, loan),
    describeStep: (input) => getText(input, 'path'),
    askFirst: (_, __, call) => askFirst(turn, loan, call),
    // The server on a card may be null, which is checked as well; only a card without the field
    // skips the check.
    run: async (_, input, agreed) => {
      // A yes is for the computer on which the bot worked when it asked.
      if (agreed?.serverId !== undefined) requireServer(loan, agreed.serverId as string | null);
      return run(turn, loan, input, agreed);
    },
  }));
}
