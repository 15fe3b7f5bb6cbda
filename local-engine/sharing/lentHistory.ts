import { newId } from '../base/ids';
import type { Workspace } from '../context';
import { type Bot, findBot } from '../homes/bots/bots';
import { findFileByPath, giveFile } from '../homes/files/files';
import { hideVaultValues } from '../homes/safe/secrets';
import { withoutTags } from '../homes/threads/attachments';
import { pathTo, storeMessage } from '../homes/threads/messages';
import { markWords } from '../homes/threads/modelWords';
import {
  changeThread,
  createThread,
  findThread,
  listThreads,
  moveLeaf,
  type Thread,
} from '../homes/threads/threads';
import type { MessageRecord } from '../wire';
import type { Terms } from './terms';

const RECENT = 50;
/** A guest who joins waits for the copies. */
const MOST = 5000;

type Told = Pick<Terms, 'hasLogs' | 'hasFiles' | 'sponsorName'>;

/** What a guest may read of a message: what was said and made, with the logs also what was done.
 * Questions to the owner and their answers stay where they are. */
function asHistory(message: MessageRecord, { hasLogs, hasFiles }: Told): MessageRecord | null {
  const { id, role, kind, at, parentId, html, tool, notice } = message;
  const attachments = hasFiles ? message.attachments : undefined;
  const text = attachments ? message.text : withoutTags(message.text);
  const said = { id, role, kind, at, parentId, text };
  if (kind === 'activity') {
    if (!hasLogs || !tool) return null;
    const { name, label, ok, output } = tool;
    return { ...said, tool: { name, label, ok, output } };
  }
  if (kind !== 'text' || (!text && !html && !attachments)) return null;
  return {
    ...said,
    ...markWords(message),
    ...(notice && { notice }),
    ...(html && { html }),
    ...(attachments && { attachments }),
  };
}

/** Gives the guest the files of a message. A text names them by their ids too. */
function giveFiles(owner: Workspace, guest: Workspace, message: MessageRecord): MessageRecord {
  const { attachments: named, ...said } = message;
  if (!named) return message;
  let { text } = message;
  const attachments = named.flatMap((one) => {
    const file = findFileByPath(owner, one.path);
    const copy = file && giveFile(file, guest);
    if (!copy) return [];
    text = text.replaceAll(file.id, copy.id);
    return { ...one, path: copy.path };
  });
  if (attachments.length === named.length) return { ...message, text, attachments };
  // Of what the guest has no room for, the name is left.
  const names = named.map(({ name }) => name).join(', ');
  return { ...said, text: withoutTags(text) || names, attachments };
}

/** Conversations that the owner has held, and nothing that bots or other guests did. */
const isTalk = ({ settings }: Thread): boolean =>
  !settings.automation && !settings.handoff && !settings.forGuests;

/** Takes what the owner's vault keeps out of all of them at once: it is opened anew for each call. */
function withoutVaultValues(owner: Workspace, messages: MessageRecord[]): MessageRecord[] {
  const words = messages.flatMap(({ text, html, tool }) => [
    text,
    html?.html ?? '',
    tool?.label ?? '',
    tool?.output ?? '',
  ]);
  const hidden = hideVaultValues(owner, words.join('\0')).split('\0');
  return messages.map((message, index) => {
    const [text = '', html = '', label = '', output = ''] = hidden.slice(index * 4, index * 4 + 4);
    return {
      ...message,
      text,
      ...(message.html && { html: { ...message.html, html } }),
      ...(message.tool && { tool: { ...message.tool, label, output } }),
    };
  });
}

interface Copying extends Told {
  owner: Workspace;
  guest: Workspace;
  most: number;
}

/** Copies the end of a conversation, and gives the number of its messages. */
function copyThread(copying: Copying, from: Thread, to: string): number {
  const { owner, guest, most, sponsorName } = copying;
  const branch = from.leafId ? pathTo(owner, from.id, from.leafId) : [];
  const told = branch.flatMap((message) => asHistory(message, copying) ?? []).slice(-most);
  const { contextFrom, contextSummary = '' } = from.settings;
  let parentId: string | null = null;
  for (const message of withoutVaultValues(owner, told)) {
    const id = newId();
    // It was somebody else who wrote this.
    const from = sponsorName && { from: { name: sponsorName } };
    const author = message.role === 'user' ? { authorId: owner.accountId, ...from } : {};
    storeMessage(guest, to, { ...giveFiles(owner, guest, message), ...author, id, parentId });
    parentId = id;
    if (message.id !== contextFrom) continue;
    const summary = hideVaultValues(owner, contextSummary);
    changeThread(guest, to, { contextFrom: id, contextSummary: summary });
  }
  if (parentId) moveLeaf(guest, to, parentId, told.at(-1)?.at);
  return told.length;
}

/** Gives a new bot the conversations that were shared with it, and tells how many messages they have. */
export function copyHistory(
  owner: Workspace,
  botId: string,
  guest: Workspace,
  bot: Bot,
  { history, hasLogs, hasFiles, sponsorName }: Told & Pick<Terms, 'history'>,
): number {
  if (history !== 'full_history' && history !== 'recent_50') return 0;
  const main = findThread(owner, findBot(owner, botId).threadId);
  const isWhole = history === 'full_history';
  const copying = { owner, guest, hasLogs, hasFiles, sponsorName, most: isWhole ? MOST : RECENT };
  let count = copyThread(copying, main, bot.threadId);
  if (!isWhole) return count;
  const others = listThreads(owner, botId, { state: 'open' }).filter(
    (thread) => thread.id !== main.id && thread.leafId !== null && isTalk(thread),
  );
  for (const thread of others) {
    if (count >= MOST) break;
    const { id } = createThread(guest, { botId: bot.id, title: thread.title });
    count += copyThread({ ...copying, most: MOST - count }, thread, id);
  }
  return count;
}
