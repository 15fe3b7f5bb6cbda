import { newId } from '../base/ids';
import type { Workspace } from '../context';
import type { MessageRecord } from '../wire';
import { type Bot, requireBot } from '../workspaces/bots/bots';
import { copyFileTo, findFileByPath } from '../workspaces/files/files';
import { withoutAttachmentTags } from '../workspaces/threads/attachments';
import { listMessagesTo, storeMessage } from '../workspaces/threads/messages';
import { markModelMessage } from '../workspaces/threads/modelMessages';
import {
  changeThread,
  createThread,
  listThreads,
  requireThread,
  setLeaf,
  type Thread,
} from '../workspaces/threads/threads';
import { hideVaultValues } from '../workspaces/vault/secrets';
import type { Terms } from './terms';

const RECENT_MESSAGES = 50;
/**
 * Limits how many messages are copied to a guest, because joining takes until the copy is
 * complete.
 */
const MAX_MESSAGES = 5000;

type HistoryTerms = Pick<Terms, 'hasLogs' | 'hasFiles' | 'sponsorName'>;

/**
 * Converts a message to what a guest may read: texts and pages, and tool steps if the logs are
 * shared. Questions to the owner and their answers are left out.
 */
function toGuestMessage(
  message: MessageRecord,
  { hasLogs, hasFiles }: HistoryTerms,
): MessageRecord | null {
  const { id, role, kind, at, parentId, html, tool, notice } = message;
  const attachments = hasFiles ? message.attachments : undefined;
  const text = attachments ? message.text : withoutAttachmentTags(message.text);
  const common = { id, role, kind, at, parentId, text };
  if (kind === 'activity') {
    if (!hasLogs || !tool) return null;
    const { name, label, ok, output } = tool;
    return { ...common, tool: { name, label, ok, output } };
  }
  if (kind !== 'text' || (!text && !html && !attachments)) return null;
  return {
    ...common,
    ...markModelMessage(message),
    ...(notice && { notice }),
    ...(html && { html }),
    ...(attachments && { attachments }),
  };
}

/** Copies the attached files into the guest's workspace, and replaces their ids in the text. */
function copyFilesToGuest(
  owner: Workspace,
  guest: Workspace,
  message: MessageRecord,
): MessageRecord {
  const { attachments: originals, ...withoutFiles } = message;
  if (!originals) return message;
  let { text } = message;
  const attachments = originals.flatMap((one) => {
    const file = findFileByPath(owner, one.path);
    const copy = file && copyFileTo(file, guest);
    if (!copy) return [];
    text = text.replaceAll(file.id, copy.id);
    return { ...one, path: copy.path };
  });
  if (attachments.length === originals.length) return { ...message, text, attachments };
  // If the guest's storage is full, the message keeps only the names of the files.
  const names = originals.map(({ name }) => name).join(', ');
  return { ...withoutFiles, text: withoutAttachmentTags(text) || names, attachments };
}

/**
 * Whether the owner had this conversation with the bot. Conversations of automations, other bots
 * and guests are not copied.
 */
const isOwnerConversation = ({ settings }: Thread): boolean =>
  !settings.automation && !settings.handoff && !settings.forGuests;

/** Hides vault values in all messages at once, because each call decrypts the vault again. */
function withoutVaultValues(owner: Workspace, messages: MessageRecord[]): MessageRecord[] {
  const texts = messages.flatMap(({ text, html, tool }) => [
    text,
    html?.html ?? '',
    tool?.label ?? '',
    tool?.output ?? '',
  ]);
  const hidden = hideVaultValues(owner, texts.join('\0')).split('\0');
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

interface CopyOptions extends HistoryTerms {
  owner: Workspace;
  guest: Workspace;
  limit: number;
}

function copyThread(options: CopyOptions, from: Thread, to: string): number {
  const { owner, guest, limit, sponsorName } = options;
  const branch = from.leafId ? listMessagesTo(owner, from.id, from.leafId) : [];
  const messages = branch
    .flatMap((message) => toGuestMessage(message, options) ?? [])
    .slice(-limit);
  const { contextFrom, contextSummary = '' } = from.settings;
  let parentId: string | null = null;
  for (const message of withoutVaultValues(owner, messages)) {
    const id = newId();
    // Marks the owner as the author, so that the guest does not appear to have written this.
    const from = sponsorName && { from: { name: sponsorName } };
    const author = message.role === 'user' ? { authorId: owner.accountId, ...from } : {};
    storeMessage(guest, to, {
      ...copyFilesToGuest(owner, guest, message),
      ...author,
      id,
      parentId,
    });
    parentId = id;
    if (message.id !== contextFrom) continue;
    const summary = hideVaultValues(owner, contextSummary);
    changeThread(guest, to, { contextFrom: id, contextSummary: summary });
  }
  if (parentId) setLeaf(guest, to, parentId, messages.at(-1)?.at);
  return messages.length;
}

export function copyHistory(
  owner: Workspace,
  botId: string,
  guest: Workspace,
  bot: Bot,
  { history, hasLogs, hasFiles, sponsorName }: HistoryTerms & Pick<Terms, 'history'>,
): number {
  if (history !== 'full_history' && history !== 'recent_50') return 0;
  const mainThread = requireThread(owner, requireBot(owner, botId).threadId);
  const isWhole = history === 'full_history';
  const options = {
    owner,
    guest,
    hasLogs,
    hasFiles,
    sponsorName,
    limit: isWhole ? MAX_MESSAGES : RECENT_MESSAGES,
  };
  let count = copyThread(options, mainThread, bot.threadId);
  if (!isWhole) return count;
  const others = listThreads(owner, botId, { state: 'open' }).filter(
    (thread) =>
      thread.id !== mainThread.id && thread.leafId !== null && isOwnerConversation(thread),
  );
  for (const thread of others) {
    if (count >= MAX_MESSAGES) break;
    const { id } = createThread(guest, { botId: bot.id, title: thread.title });
    count += copyThread({ ...options, limit: MAX_MESSAGES - count }, thread, id);
  }
  return count;
}
