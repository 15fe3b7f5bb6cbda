/*
 * Hands files from the bot's folder to the user in two ways: through a tool that the model calls,
 * and through a handler that recognizes the request in the text of a message. Both search what
 * `listUnsentFiles` returns and answer with an attachment, but only the tool also finds stored
 * long results.
 */
import { getText } from '../../base/http/input';
import { listUnsentFiles, toAttachment } from '../../workspaces/files/files';
import { formatAnswer } from '../turn/formatAnswer';
import { findStoredResult, hasStoredResult } from '../turn/longResult';
import type { Turn, TurnHandler } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';

/** Sends a file from the bot's folder to the user, who otherwise does not get the files in it. */
export const attachFileTool: BuiltInTool = {
  name: 'attach_file',
  isUseful: (w, { botId, threadId }) =>
    listUnsentFiles(w, botId).length > 0 || hasStoredResult({ w, threadId }),
  description:
    'Gives the user a file from your folder: what you have downloaded or exported, or a long result. Without a name it lists your folder.',
  parameters: { name: { type: 'string' } },
  required: [],
  describeStep: (input) => getText(input, 'name'),
  run({ w, botId, threadId }, input) {
    const files = listUnsentFiles(w, botId);
    const names = files.map((file) => file.name).join(', ') || 'nothing';
    // Only the part after the last slash counts: "out/report.csv" finds "report.csv", and "out/"
    // leaves no name, so the folder is listed.
    const name = getText(input, 'name').split('/').at(-1);
    if (!name) return `In your folder: ${names}.`;
    const file = files.find((one) => one.name === name) ?? findStoredResult({ w, threadId }, name);
    if (!file) throw new Error(`There is no file “${name}” in your folder, only: ${names}.`);
    return { text: `The user has received the file ${name}.`, attachments: [toAttachment(file)] };
  },
};

/** Returns the handler for a message that asks for a file of the bot's folder by name, or null. */
export function findFolderFileHandler(turn: Turn, text: string): TurnHandler | null {
  if (!/\b(send|give|attach)\b|пришли|отправь|дай/i.test(text)) return null;
  // The message must contain the whole name in the same case. If it contains several, the first
  // file of the list is sent.
  const file = listUnsentFiles(turn.w, turn.botId).find(({ name }) => text.includes(name));
  if (!file) return null;
  const { name } = file;
  return async () => {
    await turn.steps.run({ name: 'attach_file', detail: name, work: () => name });
    const attachments = [toAttachment(file)];
    return { text: formatAnswer(turn, 'Here it is: **{name}**.', { name }), attachments };
  };
}
