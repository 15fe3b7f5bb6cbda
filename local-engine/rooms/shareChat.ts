import { isWholePage } from '../../src/engine/wholePage';
import type { Workspace } from '../context';
import { type Bot, findBot } from '../homes/bots/bots';
import { createRoom, homeOf, type RoomSettings } from '../homes/rooms';
import { hideVaultValues } from '../homes/safe/secrets';
import { withFileNames } from '../homes/threads/attachments';
import { copyTalk } from '../homes/threads/copyTalk';
import { addMessage, pathTo } from '../homes/threads/messages';
import { findThread } from '../homes/threads/threads';
import { findLoan } from '../sharing/loan';
import type { MessageRecord } from '../wire';
import { hideSecrets } from './hideSecrets';
import { createInvite } from './invites';
import type { Place } from './people';
import { markRead } from './reading';
import { bringBot, listRoomBots } from './roomBots';

export interface ChatShare {
  /** Without one the room begins empty. */
  threadId?: string | undefined;
  /** The first message that is shown; absent for the whole chat. */
  startId?: string | undefined;
  hidesSecrets: boolean;
  note?: string | undefined;
  endsAt: number | null;
  settings: RoomSettings;
}

const MOST = 5000;

/** In a room a page stands among the words, as models write it. */
function pageOf({ html: page }: MessageRecord): string {
  if (!page) return '';
  const head = isWholePage(page.html) ? '' : `<title>${page.title ?? ''}</title>\n`;
  return `\`\`\`html\n${head}${page.html}\n\`\`\``;
}

const wordsOf = (message: MessageRecord): string =>
  [withFileNames(message), pageOf(message)].filter(Boolean).join('\n\n');

/** What was said in the branch that the person reads: no steps or questions, and of files the names. */
function readChat(w: Workspace, { threadId, startId }: ChatShare): MessageRecord[] {
  const leafId = threadId && findThread(w, threadId).leafId;
  const branch = threadId && leafId ? pathTo(w, threadId, leafId) : [];
  const start = Math.max(
    0,
    branch.findIndex(({ id }) => id === startId),
  );
  const isTalk = (message: MessageRecord) => message.kind === 'text' && wordsOf(message) !== '';
  return branch.slice(start).filter(isTalk).slice(-MOST);
}

/** Brings the bot of the chat along, unless it belongs to somebody else or its name would tell what is
 * hidden. */
function bringBotOf(w: Workspace, place: Place, bot: Bot, nameThere: string): string | undefined {
  if (findLoan(w, bot.id) || nameThere !== bot.settings.name) return undefined;
  bringBot(place, bot.id, 'room');
  return listRoomBots(place.home)[0]?.bot.id;
}

/** Opens a room with a copy of a chat. What is hidden stands nowhere in its home, so that nobody there
 * can be told of it. */
export function shareChat(w: Workspace, share: ChatShare, origin: string) {
  const { threadId, hidesSecrets, note = '', endsAt, settings } = share;
  return w.db.transaction(() => {
    const messages = readChat(w, share);
    const bot = threadId ? findBot(w, findThread(w, threadId).botId) : undefined;
    const botName = bot?.settings.name ?? 'Bot';
    const said = messages.map(wordsOf);
    // The vault is opened once for all of them, and its values are hidden in any case.
    const words = hideVaultValues(w, [settings.title, botName, note, ...said].join('\0')).split(
      '\0',
    );
    const [title = '', name = '', handOff, ...texts] = hidesSecrets ? hideSecrets(words) : words;
    const room = createRoom(w, { ...settings, title }, endsAt);
    const place = { room, home: homeOf(w, room) };
    const speaker = bot && bringBotOf(w, place, bot, name);
    const talk = messages.map(({ role, at, authorId = w.person }, index) => {
      const author =
        role === 'user' ? { authorId } : { from: { name }, ...(speaker && { authorId: speaker }) };
      return { role, at, text: texts[index] ?? '', ...author };
    });
    copyTalk(place.home, room.threadId, talk);
    if (handOff) addMessage(place.home, room.threadId, { role: 'user', text: handOff });
    // Whoever shares a chat knows it.
    markRead(place);
    const ttl = settings.kind === 'client_portal' ? '30d' : '7d';
    return { roomId: room.id, inviteUrl: createInvite(place, ttl, origin).url };
  });
}
