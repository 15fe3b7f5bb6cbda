/*
 * Lets a bot rename, archive or restore one of its chats when the user asks for it. The tool
 * checks its input and finds the chat first, by title, then by what was said in it, and throws if
 * there is not exactly one. The change itself follows in a callback, which applies it, posts a
 * card with Undo in the main chat and logs the decision. The main chat is kept out of all this,
 * because it has to stay in place to hold those cards.
 */
import { getText } from '../../base/http/input';
import { newId } from '../../base/ids';
import { createCardText } from '../../base/texts/translatableText';
import { requireBot } from '../../workspaces/bots/bots';
import { searchMessagesAtOnce } from '../../workspaces/search/search';
import { applyCardChange } from '../../workspaces/threads/cardChanges';
import { logDecision } from '../../workspaces/threads/decisionLog';
import { addMessage } from '../../workspaces/threads/messages';
import type { ThreadRequest } from '../../workspaces/threads/threadRequest';
import {
  listThreads,
  requireThread,
  type Thread,
  type ThreadQuery,
} from '../../workspaces/threads/threads';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';
import { findByName, NoSingleMatch } from './findByName';
import { findOwnedByOtherBot } from './otherBots';

const MAX_TITLE_LENGTH = 80;

type ThreadState = ThreadQuery['state'];

/**
 * The part of a turn that a search needs. It is kept this small so that the chats of another bot
 * can be searched without a turn of that bot.
 */
type ThreadScope = Pick<Turn, 'w' | 'botId' | 'threadId'>;

/**
 * Returns a filter for the chats in which a text was said. The current chat does not count,
 * because the request itself contains the text.
 */
function matchChatsByText(
  { w, botId, threadId }: ThreadScope,
  text: string,
  state: ThreadState,
): (chat: Thread) => boolean {
  const query = { text, botId, withoutRoutines: false };
  const withArchive = state === 'archived';
  const { results } = searchMessagesAtOnce(w, { ...query, withArchive, limit: 50 });
  // Hits without a threadId put false into the set, which does no harm because no chat has that
  // id.
  const threadIds = new Set(results.map((hit) => 'threadId' in hit && hit.threadId));
  return ({ id }) => id !== threadId && threadIds.has(id);
}

/** Lists the chats of a bot without its main chat. */
function listChats({ w, botId }: ThreadScope, state: ThreadState): Thread[] {
  const main = requireBot(w, botId).threadId;
  return listThreads(w, botId, { state }).filter(({ id }) => id !== main);
}

/** Finds chats by their titles, or by what was said in them if no title matches. */
function findChats(scope: ThreadScope, query: string, state: ThreadState): Thread[] {
  const all = listChats(scope, state);
  const named = findByName(all, query, ({ title }) => ({ name: title }));
  // What was said counts only if no title matches. A chat called "Taxes" is therefore found alone,
  // even if others mention taxes.
  return named.length > 0 ? named : all.filter(matchChatsByText(scope, query, state));
}

/**
 * Insists on a single match, since a wrong guess would change the wrong chat. Several matches
 * throw an error with their titles. With none, the chats of other bots are tried, and if that
 * fails too, the error carries the titles of all chats in this state.
 */
function findSingleChat(turn: Turn, query: string, state: ThreadState): Thread {
  const found = findChats(turn, query, state);
  const [chat, ...others] = found;
  if (chat && others.length === 0) return chat;
  const ownerError =
    !chat &&
    findOwnedByOtherBot(turn, (other) =>
      findChats({ ...other, threadId: turn.threadId }, query, state).map(({ title }) => ({
        name: title,
      })),
    );
  if (ownerError) throw ownerError;
  throw new NoSingleMatch((chat ? found : listChats(turn, state)).map(({ title }) => title));
}

/** Returns the chat that the user means. Without a name this is the current one. */
export function findChat(turn: Turn, query: string, state: ThreadState = 'open'): Thread {
  const { w, botId, threadId } = turn;
  // Without a name the state plays no part: the current chat is returned whether it is archived or
  // not.
  const chat = query ? findSingleChat(turn, query, state) : requireThread(w, threadId);
  // A search by name cannot return the main chat, as listChats leaves it out. This stops a request
  // made there without a name.
  if (chat.id === requireBot(w, botId).threadId) {
    throw new Error('This is your main chat: it keeps its name and its place.');
  }
  return chat;
}

/**
 * Returns the text for the card with the Undo button. It must also be correct after the change
 * was undone.
 */
const getChangeText = ({ isArchived }: Pick<ThreadRequest, 'isArchived'>): string => {
  if (isArchived) return 'Moved the chat “{title}” to the archive';
  // The comparison with false matters, because undefined means that the change is only a new
  // title.
  return isArchived === false
    ? 'Brought the chat “{title}” back from the archive'
    : 'Renamed the chat “{before}” to “{title}”';
};

/**
 * Renames, archives or restores a chat at once. The Undo button is shown in the main chat, which
 * is never archived.
 */
export function changeChat(
  turn: Turn,
  chat: Thread,
  change: Omit<ThreadRequest, 'threadId'>,
  stepId?: string,
): void {
  const { w, botId } = turn;
  const { threadId } = requireBot(w, botId);
  const requestId = newId();
  // The old title is noted before the change is applied. If the title stays, both values are the
  // same.
  const values = { before: chat.title, title: change.title ?? chat.title };
  const cardText = createCardText(w, { text: getChangeText(change), values });
  const threadRequest = { ...change, threadId: chat.id };
  const card = { ...cardText, tool: 'tidy_chat', threadRequest, ...(stepId && { stepId }) };
  // The change, its card and the log entry belong together: a chat must not be moved without a
  // card that can undo it.
  w.db.transaction(() => {
    // The requestId and the mark come last, so nothing returned by applyCardChange can replace
    // them.
    const done = { ...card, ...applyCardChange(w, botId, card), requestId, autoApplied: true };
    // The running turn posts the card itself if it is in the main chat; from any other chat the
    // card is added there directly.
    if (threadId === turn.threadId) turn.post({ text: '', card: done });
    else addMessage(w, threadId, { role: 'bot', text: '', card: done });
    const log = { requestId, tool: card.tool, botId, threadId };
    logDecision(w, { ...log, decision: 'auto-approved', source: 'rule' });
  });
}

export const chatTools: BuiltInTool[] = [
  {
    name: 'tidy_chat',
    isLasting: () => true,
    description:
      'Gives one of your chats with the user another title, puts it into the archive ("archive": true) or brings it back from there ("archive": false), when they ask for it. Without "chat" it is this one; else give its title or words that were said there.',
    parameters: {
      chat: { type: 'string' },
      title: { type: 'string' },
      archive: { type: 'boolean' },
    },
    required: [],
    describeStep: (input) => getText(input, 'title') || getText(input, 'chat'),
    run(turn, input) {
      const title = getText(input, 'title').slice(0, MAX_TITLE_LENGTH);
      // Undefined means that the archive was not mentioned, which differs from false, the order to
      // restore.
      const isArchived = typeof input.archive === 'boolean' ? input.archive : undefined;
      if (!title && isArchived === undefined) {
        throw new Error('Give a title, or say whether it belongs in the archive.');
      }
      // Only an order to restore looks in the archive; a new title alone is meant for an open
      // chat.
      const state = isArchived === false ? 'archived' : 'open';
      // Finding the chat here, before the result is returned, lets a wrong name fail as an error
      // of the tool with nothing changed.
      const chat = findChat(turn, getText(input, 'chat'), state);
      const change = { ...(title && { title }), ...(isArchived !== undefined && { isArchived }) };
      return {
        text: 'Done. The user can undo it in your main chat.',
        storeBelow: (stepId) => changeChat(turn, chat, change, stepId),
      };
    },
  },
];
