import { isHtmlPage } from '../../src/engine/htmlPage';
import { calculateInSteps, runInSteps } from '../base/database/runInSteps';
import { letOthersPass } from '../base/letOthersPass';
import type { Workspace } from '../context';
import { findLoan } from '../sharing/loan';
import type { MessageRecord } from '../wire';
import { type Bot, requireBot } from '../workspaces/bots/bots';
import { createRoom, getRoomWorkspace, type RoomSettings } from '../workspaces/rooms';
import { withFileNames } from '../workspaces/threads/attachments';
import { copyMessages } from '../workspaces/threads/copyMessages';
import { addMessage, listIdsTo, requireMessage } from '../workspaces/threads/messages';
import { requireThread } from '../workspaces/threads/threads';
import { createVaultMask } from '../workspaces/vault/secrets';
import { hideSecrets } from './hideSecrets';
import { markRead } from './readState';
import { addBotToRoom, listRoomBots } from './roomBots';
import { createInvite } from './roomInvites';
import type { RoomContext } from './roomMembers';

export interface ChatShare {
  /** Without a thread the room starts empty. */
  threadId?: string | undefined;
  /** The first message to share. Without it the whole chat is shared. */
  startId?: string | undefined;
  hidesSecrets: boolean;
  note?: string | undefined;
  endsAt: number | null;
  settings: RoomSettings;
}

const MAX_MESSAGES = 5000;
const MESSAGES_PER_STEP = 100;

/** Rooms show an HTML page as a code block in the text, as models write it. */
function formatHtmlPage({ html: page }: MessageRecord): string {
  if (!page) return '';
  const head = isHtmlPage(page.html) ? '' : `<title>${page.title ?? ''}</title>\n`;
  return `\`\`\`html\n${head}${page.html}\n\`\`\``;
}

const formatMessageText = (message: MessageRecord): string =>
  [withFileNames(message), formatHtmlPage(message)].filter(Boolean).join('\n\n');

/**
 * Returns the text messages of the branch that the person sees. Tool steps and questions are left
 * out, and files appear by name only.
 */
async function readChat(w: Workspace, { threadId, startId }: ChatShare): Promise<MessageRecord[]> {
  const leafId = threadId && requireThread(w, threadId).leafId;
  if (!threadId || !leafId) return [];
  const ids = listIdsTo(w, threadId, leafId);
  await letOthersPass();
  const shared = ids.slice(Math.max(0, ids.indexOf(startId ?? '')));
  const newestFirst: MessageRecord[] = [];
  const readAll = function* () {
    while (shared.length > 0 && newestFirst.length < MAX_MESSAGES) {
      const message = requireMessage(w, threadId, shared.pop() ?? '');
      if (message.kind === 'text' && formatMessageText(message) !== '') newestFirst.push(message);
      yield;
    }
  };
  await calculateInSteps(readAll());
  return newestFirst.reverse();
}

/**
 * Adds the bot of the chat to the room, unless the bot is lent or its name contains hidden text.
 */
function addBotOfChat(
  w: Workspace,
  context: RoomContext,
  bot: Bot,
  visibleName: string,
): string | undefined {
  if (findLoan(w, bot.id) || visibleName !== bot.settings.name) return undefined;
  addBotToRoom(context, bot.id, 'room');
  return listRoomBots(context.workspace)[0]?.bot.id;
}

/**
 * Creates a room with a copy of a chat. Hidden values are never stored in the room's workspace,
 * so no bot there can reveal them.
 */
export async function shareChat(w: Workspace, share: ChatShare, origin: string) {
  const { threadId, hidesSecrets, note = '', endsAt, settings } = share;
  const messages = await readChat(w, share);
  const bot = threadId ? requireBot(w, requireThread(w, threadId).botId) : undefined;
  const botName = bot?.settings.name ?? 'Bot';
  // The values of the vault are hidden even if `hidesSecrets` is off.
  const hide = createVaultMask(w);
  const messageTexts = messages.map(({ text, html, attachments, ...message }) =>
    formatMessageText({ ...message, ...hide({ text, html, attachments }) }),
  );
  const visibleTexts = [...hide([settings.title, botName, note]), ...messageTexts];
  const [title = '', name = '', visibleNote, ...texts] = hidesSecrets
    ? await hideSecrets(visibleTexts)
    : visibleTexts;
  const { room, context, roomBotId } = w.db.transaction(() => {
    const created = createRoom(w, { ...settings, title }, endsAt);
    const place = { room: created, workspace: getRoomWorkspace(w, created) };
    return { room: created, context: place, roomBotId: bot && addBotOfChat(w, place, bot, name) };
  });
  const copies = messages.map(({ role, at, authorId = w.person }, index) => {
    const author =
      role === 'user'
        ? { authorId }
        : { from: { name }, ...(roomBotId && { authorId: roomBotId }) };
    return { role, at, text: texts[index] ?? '', ...author };
  });
  const copyAll = function* () {
    for (let at = 0; at < copies.length; at += MESSAGES_PER_STEP) {
      copyMessages(context.workspace, room.threadId, copies.slice(at, at + MESSAGES_PER_STEP));
      yield;
    }
  };
  try {
    await runInSteps(w.db, copyAll());
    return w.db.transaction(() => {
      if (visibleNote)
        addMessage(context.workspace, room.threadId, { role: 'user', text: visibleNote });
      // The person who shares the chat has read it.
      markRead(context);
      const ttl = settings.kind === 'client_portal' ? '30d' : '7d';
      return { roomId: room.id, inviteUrl: createInvite(context, ttl, origin).url };
    });
  } catch (error) {
    // A room with a part of the chat is of no use.
    w.db.run('DELETE FROM accounts WHERE id = ?', room.id);
    throw error;
  }
}
