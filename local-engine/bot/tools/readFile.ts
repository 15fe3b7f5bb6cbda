import { type Fields, textIn } from '../../base/http/input';
import { attachmentOf, findFileOfBot } from '../../homes/files/files';
import { readFileText } from '../../homes/files/fileText';
import { MAX_RESULT, readResult } from '../turn/longResult';
import { meansOf } from '../turn/means';
import type { StepResult } from '../turn/steps';
import { findGivenFile, isGiven } from './givenFile';
import type { OwnTool } from './tools';

function readOn(name: string, text: string, input: Fields): StepResult {
  const from = Math.min(Math.max(0, Math.floor(Number(input.from)) || 0), text.length);
  const part = { name, from, length: text.length };
  return { text: text.slice(from, from + MAX_RESULT) || 'There is nothing more.', part };
}

export const readFileTool: OwnTool = {
  name: 'read_file',
  description:
    'Reads a file of this conversation or of your folder once more, by its name: texts, tables, PDFs, files of Word and Excel, pictures, long results. With "from" it reads on at that character.',
  fields: { name: { type: 'string' }, from: { type: 'integer' } },
  needed: ['name'],
  detail: (input) => textIn(input, 'name'),
  async work(turn, input): Promise<StepResult> {
    const wanted = textIn(input, 'name');
    const result = await readResult(turn, wanted);
    if (result !== null) return readOn(wanted, result, input);
    const { files: lender } = meansOf(turn);
    const lent = lender && findFileOfBot(lender.w, lender.botId, wanted);
    const file = lent && !isGiven(turn, wanted) ? lent : findGivenFile(turn, wanted);
    const { name } = file;
    if (file !== lent && file.mime.startsWith('image/') && file.mime !== 'image/svg+xml') {
      return { text: `The picture ${name} follows.`, pictures: [attachmentOf(file)] };
    }
    const text = await readFileText(turn.w, file);
    if (text === null)
      throw new Error(`${name} holds no text that you can read. Tell the user so.`);
    return readOn(name, text, input);
  },
};
