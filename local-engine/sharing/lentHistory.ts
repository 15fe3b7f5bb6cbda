import { writtenTagPattern } from '../../src/engine/attachmentTags';
import { formatAttachmentTag } from '../../src/engine/writeAttachmentTags';
import { decodeHtmlEntities } from '../../src/i18n/decodeHtmlEntities';
import type { Mask } from '../base/createMask';
import { newId } from '../base/ids';
import type { Workspace } from '../context';
import type { MessageRecord } from '../wire';
import { type Bot, requireBot } from '../workspaces/bots/bots';
import { copyFileTo, findFileByPath } from '../workspaces/files/files';
import { withoutAttachmentTags } from '../workspaces/threads/attachments';
import { listMessagesTo, storeMessage } from '../workspaces/threads/messages';
import { markModelMessage } from '../workspaces/threads/modelMessages';
import { listStoppedAnswers } from '../workspaces/threads/stoppedAnswers';
import {
  changeThread,
  createThread,
  listThreads,
  requireThread,
  setLeaf,
  type Thread,
} from '../workspaces/threads/threads';
import { createVaultMask } from '../workspaces/vault/secrets';
import type { Invite } from './botInvites';
import { createLentMask } from './lentTexts';
import { isPrivateFile } from './searchFile';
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

/** Returns the last messages of a conversation that a guest may read. */
const toLentMessages = (
  branch: MessageRecord[],
  { limit, ...terms }: HistoryTerms & { limit: number },
): MessageRecord[] =>
  branch.flatMap((message) => toGuestMessage(message, terms) ?? []).slice(-limit);

interface Copying {
  owner: Workspace;
  guest: Workspace;
  /** Hides passwords and keys of the owner. */
  hide: Mask;
  /** The ids of the owner's files that a guest may get. */
  openFiles: Set<string>;
}

/** Copies the attached files into the guest's workspace, and refers to the copies in the text. */
function copyFilesToGuest(
  { owner, guest, hide, openFiles }: Copying,
  { attachments: originals, ...message }: MessageRecord,
): MessageRecord {
  if (!originals) return message;
  let { text } = message;
  const attachments = originals.flatMap((one) => {
    const file = findFileByPath(owner, one.path);
    const isOpen = file && openFiles.has(file.id);
    const copy = isOpen && copyFileTo({ ...file, name: hide(file.name) }, guest);
    if (!copy) return [];
    const attachment = { ...one, name: hide(one.name), path: copy.path };
    text = text
      .replace(writtenTagPattern, (tag, path: string) =>
        decodeHtmlEntities(path) === one.path ? formatAttachmentTag(attachment) : tag,
      )
      .replaceAll(file.id, copy.id);
    return [attachment];
  });
  if (attachments.length === originals.length) return { ...message, text, attachments };
  // If a file is closed or the guest's storage is full, the message keeps only the names of the files.
  const names = originals.map(({ name }) => name).join(', ');
  return { ...message, text: withoutAttachmentTags(text) || names, attachments };
}

/**
 * Whether the owner had this conversation with the bot. Conversations of automations, other bots
 * and guests are not copied.
 */
const isOwnerConversation = ({ settings }: Thread): boolean =>
  !settings.automation && !settings.handoff && !settings.forGuests;

/** The parts of a message that its model reads and that guests do not get. */
const unlentParts = [
  'call',
  'card',
  'widget',
  'secret',
  'signIn',
  'mutation',
  'ownerAsked',
] as const;

/** Whether a guest gets everything in a message that can have become part of a summary. */
function isLentWhole(message: MessageRecord, lent: MessageRecord | undefined): boolean {
  if (message.kind === 'digest') return true;
  const hasNews = Object.values(message.told ?? {}).some(({ before, after }) => before || after);
  // The model also got the text of the skill that such a message calls.
  const mayCallSkill = message.text.startsWith('/');
  return (
    lent?.text === message.text &&
    !hasNews &&
    !mayCallSkill &&
    unlentParts.every((part) => !message[part])
  );
}

interface CopyOptions extends HistoryTerms, Copying {
  limit: number;
}

function copyThread(options: CopyOptions, from: Thread, to: string): number {
  const { owner, guest, hide, sponsorName } = options;
  const branch = from.leafId ? listMessagesTo(owner, from.id, from.leafId) : [];
  const messages = toLentMessages(branch, options);
  const { contextFrom, contextSummary = '' } = from.settings;
  const lent = new Map(messages.map((message) => [message.id, message]));
  const summarized = branch.slice(0, branch.findIndex(({ id }) => id === contextFrom) + 1);
  const stopped = new Set(listStoppedAnswers(owner, from.id, branch).map(({ afterId }) => afterId));
  const isSummaryLent = summarized.every(
    (message) => isLentWhole(message, lent.get(message.id)) && !stopped.has(message.id),
  );
  let parentId: string | null = null;
  for (const message of messages) {
    const id = newId();
    const copy = copyFilesToGuest(options, message);
    const { text, html, tool } = copy;
    // Marks the owner as the author, so that the guest does not appear to have written this.
    const from = sponsorName && { from: { name: sponsorName } };
    const author = message.role === 'user' ? { authorId: owner.accountId, ...from } : {};
    storeMessage(guest, to, {
      ...copy,
      ...hide({ text, html, tool }),
      ...author,
      id,
      parentId,
    });
    parentId = id;
    if (message.id !== contextFrom || !isSummaryLent) continue;
    changeThread(guest, to, { contextFrom: id, contextSummary: hide(contextSummary) });
  }
  if (parentId) setLeaf(guest, to, parentId, messages.at(-1)?.at);
  return messages.length;
}

/** Returns the conversations that a guest gets, the main one first. */
function listLentThreads(owner: Workspace, botId: string, history: Terms['history']): Thread[] {
  const mainThread = requireThread(owner, requireBot(owner, botId).threadId);
  if (history === 'recent_50') return [mainThread];
  if (history !== 'full_history') return [];
  const others = listThreads(owner, botId, { state: 'open' }).filter(
    (thread) =>
      thread.id !== mainThread.id && thread.leafId !== null && isOwnerConversation(thread),
  );
  return [mainThread, ...others];
}

const getLimit = (history: Terms['history']): number =>
  history === 'full_history' ? MAX_MESSAGES : RECENT_MESSAGES;

/** Returns the ids of the files in a lent history that contain no passwords or keys of the owner. */
export async function findOpenFiles(
  owner: Workspace,
  { botId, terms }: Invite,
): Promise<Set<string>> {
  const openFiles = new Set<string>();
  if (!terms.hasFiles) return openFiles;
  const hideValues = createVaultMask(owner);
  const limit = getLimit(terms.history);
  for (const { id, leafId } of listLentThreads(owner, botId, terms.history)) {
    const branch = leafId ? listMessagesTo(owner, id, leafId) : [];
    const messages = toLentMessages(branch, { ...terms, limit });
    for (const { path } of messages.flatMap(({ attachments = [] }) => attachments)) {
      const file = findFileByPath(owner, path);
      if (!file || openFiles.has(file.id)) continue;
      const hasNoText = /^(audio|image|video)\/(?!svg)/.test(file.mime);
      // A file that is missing on the disk cannot be copied either.
      const isPrivate = () =>
        isPrivateFile(owner.files.pathOf(file.id), hideValues).catch(() => true);
      if (hasNoText || !(await isPrivate())) openFiles.add(file.id);
    }
  }
  return openFiles;
}

export function copyHistory(
  { owner, guest, openFiles }: Omit<Copying, 'hide'>,
  botId: string,
  bot: Bot,
  { history, hasLogs, hasFiles, sponsorName }: HistoryTerms & Pick<Terms, 'history'>,
): number {
  const [mainThread, ...others] = listLentThreads(owner, botId, history);
  if (!mainThread) return 0;
  const hide = createLentMask(owner, 'bot');
  const options = {
    owner,
    guest,
    hide,
    openFiles,
    hasLogs,
    hasFiles,
    sponsorName,
    limit: getLimit(history),
  };
  let count = copyThread(options, mainThread, bot.threadId);
  for (const thread of others) {
    if (count >= MAX_MESSAGES) break;
    const { id } = createThread(guest, { botId: bot.id, title: hide(thread.title) });
    count += copyThread({ ...options, limit: MAX_MESSAGES - count }, thread, id);
  }
  return count;
}
