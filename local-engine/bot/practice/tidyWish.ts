/*
 * Turns a typed request about a chat or an automation into a script, or into null when no pattern
 * fits. tidyScript tries the pattern lists one after another, and read hands back the captured
 * names, which the chosen script closes over. Nothing is looked up or changed until that script
 * runs with a turn. Names that cannot be resolved surface as exceptions from the lookup, and each
 * action catches them and answers with a question or hint instead of failing the turn.
 */
import { phrase } from '../../base/words/language';
import { findBot } from '../../homes/bots/bots';
import { proposeRoutine } from '../asking/cards';
import { findChat, tidyChat } from '../tools/chatTools';
import { Unclear } from '../tools/findNamed';
import { removalCard } from '../tools/removeAutomation';
import type { Answer, Script, Turn } from '../turn/turn';
import { sayUnclear } from './sayUnclear';

/** They name the chat before its new name. */
const renamesByName = [
  /^(?:please )?rename (?:the|my) (?:chat|thread)(?: (?:about|on|called|named|with))?(?! (?:to|into)\b|:) (.+?) (?:to|into):? (.+)$/is,
  /^(?:пожалуйста, )?переименуй(?:те)? (?:чат|диалог)(?: (?:об?|про|с))?(?! в |:) (.+?) в:? (.+)$/is,
];
/**
 * These patterns also fit a rename that names the chat first: "rename the chat Taxes to Budget"
 * would give the title "Taxes to Budget". They may therefore only be tried after renamesByName.
 */
const renames = [
  /^(?:please )?(?:call|name|rename) (?:this|the) (?:chat|thread)(?: (?:to|into))?:? (.+)$/is,
  /^(?:пожалуйста, )?(?:назови|переименуй)(?:те)? (?:этот )?(?:чат|диалог)(?: в)?:? (.+)$/is,
];
/**
 * The name is optional here, and its group stays unmatched in "archive this chat". The lazy group
 * in the "put … away" pattern leaves the final "away" out of the name.
 */
const archives = [
  /^(?:please )?archive (?:this|the|my) (?:chat|thread)(?:(?: (?:about|on|called|named|with))? (.+))?$/is,
  /^(?:please )?put (?:this|the|my) (?:chat|thread)(?:(?: (?:about|on|called|named|with))? (.+?))? away$/is,
  /^(?:пожалуйста, )?(?:архивируй|убери в архив|отправь в архив)(?:те)? (?:этот )?(?:чат|диалог)(?:(?: (?:об?|про|с))? (.+))?$/is,
];
const returns = [
  /^(?:please )?bring (?:the|my) (?:chat|thread)(?: (?:about|on|called|named|with))? (.+?) back(?: from the archive)?$/is,
  /^(?:please )?(?:bring back|unarchive|restore) (?:the|my) (?:chat|thread)(?: (?:about|on|called|named|with))? (.+?)(?: from the archive)?$/is,
  /^(?:пожалуйста, )?(?:верни|достань)(?:те)? (?:из архива )?(?:чат|диалог)(?: (?:об?|про|с))? (.+?)(?: из архива)?$/is,
];
const removals = [
  /^(?:please )?(?:remove|delete) (?:the|my|this) (?:routine|webhook|automation)(?: (?:about|on|called|named|with|for))? (.+)$/is,
  /^(?:пожалуйста, )?(?:удали|убери)(?:те)? (?:рутину|вебхук|webhook|автоматизацию)(?: (?:об?|про|с|для))? (.+)$/is,
];

/** What a message names, in its order; none where it asks for something else. */
const read = (patterns: RegExp[], text: string): string[] => {
  // The first pattern that fits wins. A group that took no part comes out as '', while no match at
  // all gives an empty list, so a caller can tell "archive this chat" (['']) from an unrelated
  // message ([]).
  const found = patterns.map((pattern) => pattern.exec(text)).find((match) => match !== null);
  return (found ?? []).slice(1).map((name = '') => name.replace(/^["'“„«]+|["'”“»]+$/g, '').trim());
};

const whatCameOfIt = {
  title: 'This chat is now called **{title}**. **Undo** stands in my main chat.',
  titleByName: '**{before}** is now called **{title}**. **Undo** stands in my main chat.',
  archive: '**{title}** is in the archive. **Undo** stands in my main chat.',
  main: 'This is my main chat: it keeps its name and its place. I can do that with every other one.',
};

const sameName = {
  open: 'Several chats are called **{name}**. Open the one you mean and tell me there.',
  archived:
    'Several chats are called **{name}**. The search finds the one you mean by what was said there, and brings it back.',
};

/** No name could tell apart what is called the same. */
function sayUnclearChat(turn: Turn, failure: unknown, state: keyof typeof sameName): Answer {
  // A failure of another kind yields no names, so others is empty and the general answer is used.
  // The special text needs at least two names, all equal: ["Tax", "Tax"] gets it, ["Tax", "Taxes"]
  // does not.
  const [name = '', ...others] = failure instanceof Unclear ? failure.names : [];
  const isSame = others.length > 0 && others.every((other) => other === name);
  return isSame ? { text: phrase(turn.w, sameName[state], { name }) } : sayUnclear(turn, failure);
}

/**
 * The lookup is limited to archived chats, and a clash of names there gets the hint about the
 * search, since such chats cannot simply be opened from the list.
 */
function bringBack(turn: Turn, words: string): Answer {
  try {
    const chat = findChat(turn, words, 'archived');
    tidyChat(turn, chat, { isArchived: false });
    return { text: phrase(turn.w, '**{title}** is back in the list.', { title: chat.title }) };
  } catch (failure) {
    return sayUnclearChat(turn, failure, 'archived');
  }
}

function tidy(turn: Turn, words: string, title?: string): Answer {
  // Empty words mean the chat in which the message was written. If that is the bot's main chat,
  // the request ends here, before anything is changed.
  const isHere = !words && turn.threadId === findBot(turn.w, turn.botId).threadId;
  if (isHere) return { text: phrase(turn.w, whatCameOfIt.main) };
  try {
    const chat = findChat(turn, words);
    tidyChat(turn, chat, title ? { title } : { isArchived: true });
    // A title decides between renaming and archiving; words only decide whether the answer also
    // mentions the former name, which is needless in the chat itself.
    const done = title ? (words ? 'titleByName' : 'title') : 'archive';
    const values = { before: chat.title, title: title ?? chat.title };
    return { text: phrase(turn.w, whatCameOfIt[done], values) };
  } catch (failure) {
    return sayUnclearChat(turn, failure, 'open');
  }
}

function remove(turn: Turn, name: string): Answer {
  try {
    // This only builds a proposal. The callback words it for both cases: allowedBy is set when the
    // removal needs no further question, otherwise the person is asked first.
    return proposeRoutine(turn, removalCard(turn, name), (allowedBy) =>
      phrase(turn.w, allowedBy ? 'It is gone. **Undo** brings it back.' : 'Shall it go?'),
    );
  } catch (failure) {
    return sayUnclear(turn, failure);
  }
}

/** The script for a message that names a chat, puts one away or ends an automation, or none. */
export function tidyScript(message: string): Script | null {
  // A closing "please" and one full stop or exclamation mark are cut first. Otherwise "archive
  // this chat please" would look for a chat called "please".
  const text = message.trim().replace(/(?:,? please)?[.!]?$/i, '');
  const [known, newTitle] = read(renamesByName, text);
  if (known && newTitle) return async (turn) => tidy(turn, known, newTitle);
  const [title] = read(renames, text);
  if (title) return async (turn) => tidy(turn, '', title);
  // The comparison with undefined matters: '' is a valid result here and stands for the current
  // chat. A plain truth test would drop "archive this chat".
  const [chat] = read(archives, text);
  if (chat !== undefined) return async (turn) => tidy(turn, chat);
  const [back] = read(returns, text);
  if (back) return async (turn) => bringBack(turn, back);
  const [name] = read(removals, text);
  return name ? async (turn) => remove(turn, name) : null;
}
