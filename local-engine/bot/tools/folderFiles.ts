import { textIn } from '../../base/http/input';
import { phrase } from '../../base/words/language';
import { attachmentOf, listUnsentFiles } from '../../homes/files/files';
import { findKept, hasKept } from '../turn/longResult';
import type { Script, Turn } from '../turn/turn';
import type { OwnTool } from './tools';

/** People see what lies in the folder of a bot. They have it when the bot has sent it. */
export const attachFileTool: OwnTool = {
  name: 'attach_file',
  isReady: (w, { botId, threadId }) =>
    listUnsentFiles(w, botId).length > 0 || hasKept({ w, threadId }),
  description:
    'Gives the user a file from your folder: what you have downloaded or exported, or a long result. Without a name it lists your folder.',
  fields: { name: { type: 'string' } },
  needed: [],
  detail: (input) => textIn(input, 'name'),
  work({ w, botId, threadId }, input) {
    const files = listUnsentFiles(w, botId);
    const names = files.map((file) => file.name).join(', ') || 'nothing';
    const name = textIn(input, 'name').split('/').at(-1);
    if (!name) return `In your folder: ${names}.`;
    const file = files.find((one) => one.name === name) ?? findKept({ w, threadId }, name);
    if (!file) throw new Error(`There is no file “${name}” in your folder, only: ${names}.`);
    return { text: `The user has the file ${name}.`, attachments: [attachmentOf(file)] };
  },
};

/** For a message that asks for a file of the folder by its name. */
export function folderScript({ w, botId }: Turn, text: string): Script | null {
  if (!/\b(send|give|attach)\b|пришли|отправь|дай/i.test(text)) return null;
  const file = listUnsentFiles(w, botId).find(({ name }) => text.includes(name));
  if (!file) return null;
  const { name } = file;
  return async (turn) => {
    await turn.steps.run({ name: 'attach_file', detail: name, work: () => name });
    const attachments = [attachmentOf(file)];
    return { text: phrase(w, 'Here it is: **{name}**.', { name }), attachments };
  };
}
