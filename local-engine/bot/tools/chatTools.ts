import { textIn } from '../../base/http/input';
import { newId } from '../../base/ids';
import { cardWords } from '../../base/words/wording';
import { findBot } from '../../homes/bots/bots';
import { search } from '../../homes/search/search';
import { applyChange } from '../../homes/threads/changes';
import { logDecision } from '../../homes/threads/decisions';
import { addMessage } from '../../homes/threads/messages';
import {
  findThread,
  listThreads,
  type Thread,
  type ThreadQuery,
} from '../../homes/threads/threads';
import type { ThreadRequest } from '../../homes/threads/tidyThread';
import type { Turn } from '../turn/turn';
import { findElsewhere } from './elsewhere';
import { findNamed, Unclear } from './findNamed';
import type { OwnTool } from './tools';

const LONGEST_TITLE = 80;

type ThreadState = ThreadQuery['state'];

type Place = Pick<Turn, 'w' | 'botId' | 'threadId'>;

/** Whether words were said in a chat. Those of the request itself do not count. */
function saidIn(
  { w, botId, threadId }: Place,
  text: string,
  state: ThreadState,
): (chat: Thread) => boolean {
  const query = { text, scope: 'messages', botId, withoutRoutines: false } as const;
  const withArchive = state === 'archived';
  const { results } = search(w, { ...query, withArchive, limit: 50 });
  const places = new Set(results.map((hit) => 'threadId' in hit && hit.threadId));
  return ({ id }) => id !== threadId && places.has(id);
}

/** All chats of a bot beside its main one. */
function listChats({ w, botId }: Place, state: ThreadState): Thread[] {
  const main = findBot(w, botId).threadId;
  return listThreads(w, botId, { state }).filter(({ id }) => id !== main);
}

/** The chats that words can mean: by their titles, else by what was said there. */
function findChats(place: Place, words: string, state: ThreadState): Thread[] {
  const all = listChats(place, state);
  const named = findNamed(all, words, ({ title }) => ({ name: title }));
  return named.length > 0 ? named : all.filter(saidIn(place, words, state));
}

function findMeant(turn: Turn, words: string, state: ThreadState): Thread {
  const found = findChats(turn, words, state);
  const [chat, ...others] = found;
  if (chat && others.length === 0) return chat;
  const elsewhere =
    !chat &&
    findElsewhere(turn, (other) =>
      findChats({ ...other, threadId: turn.threadId }, words, state).map(({ title }) => ({
        name: title,
      })),
    );
  if (elsewhere) throw elsewhere;
  throw new Unclear((chat ? found : listChats(turn, state)).map(({ title }) => title));
}

/** The chat that the user speaks of; without words the one in which they say it. */
export function findChat(turn: Turn, words: string, state: ThreadState = 'open'): Thread {
  const { w, botId, threadId } = turn;
  const chat = words ? findMeant(turn, words, state) : findThread(w, threadId);
  if (chat.id === findBot(w, botId).threadId) {
    throw new Error('This is your main chat: it keeps its name and its place.');
  }
  return chat;
}

/** It still has to be true once it was taken back. */
const whatWasDone = ({ isArchived }: Pick<ThreadRequest, 'isArchived'>): string => {
  if (isArchived) return 'Moved the chat “{title}” to the archive';
  return isArchived === false
    ? 'Brought the chat “{title}” back from the archive'
    : 'Renamed the chat “{before}” to “{title}”';
};

/** Names a chat, puts it away or brings it back at once. The way back stands in the main chat, which always stays. */
export function tidyChat(turn: Turn, chat: Thread, change: Omit<ThreadRequest, 'threadId'>): void {
  const { w, botId } = turn;
  const { threadId } = findBot(w, botId);
  const requestId = newId();
  const values = { before: chat.title, title: change.title ?? chat.title };
  const words = cardWords(w, { text: whatWasDone(change), values });
  const card = { ...words, tool: 'tidy_chat', threadRequest: { ...change, threadId: chat.id } };
  w.db.transaction(() => {
    const done = { ...card, ...applyChange(w, botId, card), requestId, autoApplied: true };
    if (threadId === turn.threadId) turn.post({ text: '', card: done });
    else addMessage(w, threadId, { role: 'bot', text: '', card: done });
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'auto-approved', source: 'rule' });
  });
}

export const chatTools: OwnTool[] = [
  {
    name: 'tidy_chat',
    description:
      'Gives one of your chats with the user another title, puts it into the archive ("archive": true) or brings it back from there ("archive": false), when they ask for it. Without "chat" it is this one; else give its title or words that were said there.',
    fields: {
      chat: { type: 'string' },
      title: { type: 'string' },
      archive: { type: 'boolean' },
    },
    needed: [],
    detail: (input) => textIn(input, 'title') || textIn(input, 'chat'),
    work(turn, input) {
      const title = textIn(input, 'title').slice(0, LONGEST_TITLE);
      const isArchived = typeof input.archive === 'boolean' ? input.archive : undefined;
      if (!title && isArchived === undefined) {
        throw new Error('Give a title, or say whether it belongs into the archive.');
      }
      const state = isArchived === false ? 'archived' : 'open';
      const chat = findChat(turn, textIn(input, 'chat'), state);
      tidyChat(turn, chat, {
        ...(title && { title }),
        ...(isArchived !== undefined && { isArchived }),
      });
      return 'Done. The user finds Undo for it in your main chat.';
    },
  },
];
