/*
 * Gives the model the text of a stored long result or a file by name, in pieces of limited length.
 * The name is looked up among the results first, then among the files of the conversation, with a
 * lender's file as a fallback. Pictures are returned as attachments instead of text.
 */
import { type Fields, getText } from '../../base/http/input';
import { createLentMask } from '../../sharing/lentTexts';
import { findBotFile, toAttachment } from '../../workspaces/files/files';
import { readFileText } from '../../workspaces/files/fileText';
import { MAX_RESULT_LENGTH, readResult } from '../turn/longResult';
import type { StepResult } from '../turn/steps';
import { getTurnResources } from '../turn/turnResources';
import type { BuiltInTool } from './builtInTools';
import { hasNamedFile, requireNamedFile } from './namedFile';

function readFrom(name: string, text: string, input: Fields): StepResult {
  // A missing or unreadable "from" becomes NaN and then 0, -5 becomes 0, and 12.7 becomes 12. A
  // value past the end is set to the length, so the slice is empty and the model is told that
  // nothing is left.
  const from = Math.min(Math.max(0, Math.floor(Number(input.from)) || 0), text.length);
  const part = { name, from, length: text.length };
  return { text: text.slice(from, from + MAX_RESULT_LENGTH) || 'There is nothing more.', part };
}

export const readFileTool: BuiltInTool = {
  name: 'read_file',
  description:
    'Reads a file of this conversation or of your folder once more, by its name: texts, tables, PDFs, files of Word and Excel, pictures, long results. With "from" it reads on at that character.',
  parameters: { name: { type: 'string' }, from: { type: 'integer' } },
  required: ['name'],
  describeStep: (input) => getText(input, 'name'),
  async run(turn, input): Promise<StepResult> {
    const requestedName = getText(input, 'name');
    const result = await readResult(turn, requestedName);
    if (result !== null) return readFrom(requestedName, result, input);
    const { files: lender } = getTurnResources(turn);
    const lent = lender && findBotFile(lender.w, lender.botId, requestedName);
    const file =
      lent && !hasNamedFile(turn, requestedName) ? lent : requireNamedFile(turn, requestedName);
    const { name } = file;
    // SVG is read as text, and a lent picture does not take this path either.
    if (file !== lent && file.mime.startsWith('image/') && file.mime !== 'image/svg+xml') {
      return { text: `The picture ${name} follows.`, pictures: [toAttachment(file)] };
    }
    const text = await readFileText(turn.w, file);
    if (text === null)
      throw new Error(`${name} contains no text that you can read. Tell the user so.`);
    // Masks the whole text before it is cut, so "from" and the length refer to the masked text in
    // all calls.
    const shown = lender && file === lent ? createLentMask(lender.w, 'bot')(text) : text;
    return readFrom(name, shown, input);
  },
};
