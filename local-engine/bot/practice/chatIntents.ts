/*
 * Recognizes English and Russian requests to rename, archive or restore a chat, or to remove an
 * automation. `findChatHandler` only compares the message with the patterns; the lookup and the
 * change happen later, when the returned handler runs with its turn. An empty query stands for the
 * chat in which the message was written. A name that fits no single chat or automation leads to an
 * explaining answer, while unrelated errors are thrown on.
 */
import { translate } from '../../base/texts/language';
import { requireBot } from '../../workspaces/bots/bots';
import { changeChat, findChat } from '../tools/chatTools';
import { NoSingleMatch } from '../tools/findByName';
import { makeRemovalCard } from '../tools/removeAutomation';
import { formatAnswer } from '../turn/formatAnswer';
import type { Answer, Turn, TurnHandler } from '../turn/turn';
import { describeNameError } from './describeNameError';
import { proposeRoutine } from './practiceCards';

/**
 * Requests to rename another chat. The first group matches its current name, the second one its
 * new name.
 */
const renameOtherPatterns = [
  /^(?:please )?rename (?:the|my) (?:chat|thread)(?: (?:about|on|called|named|with))?(?! (?:to|into)\b|:) (.+?) (?:to|into):? (.+)$/is,
  /^(?:пожалуйста, )?переименуй(?:те)? (?:чат|диалог)(?: (?:об?|про|с))?(?! в |:) (.+?) в:? (.+)$/is,
];
/**
 * The patterns above refuse a "to", "into" or colon directly after the word for chat. "Rename the
 * chat to Tea" therefore ends up here, with "Tea" as the title.
 */
const renameThisPatterns = [
  /^(?:please )?(?:call|name|rename) (?:this|the) (?:chat|thread)(?: (?:to|into))?:? (.+)$/is,
  /^(?:пожалуйста, )?(?:назови|переименуй)(?:те)? (?:этот )?(?:чат|диалог)(?: в)?:? (.+)$/is,
];
/**
 * The name is optional here. "Archive this chat" matches without one, and "archive the chat about
 * tea" gives "tea".
 */
const archivePatterns = [
  /^(?:please )?archive (?:this|the|my) (?:chat|thread)(?:(?: (?:about|on|called|named|with))? (.+))?$/is,
  /^(?:please )?put (?:this|the|my) (?:chat|thread)(?:(?: (?:about|on|called|named|with))? (.+?))? away$/is,
  /^(?:пожалуйста, )?(?:архивируй|убери в архив|отправь в архив)(?:те)? (?:этот )?(?:чат|диалог)(?:(?: (?:об?|про|с))? (.+))?$/is,
];
/**
 * The name is matched lazily, so that the ending stays out of it: "bring my chat about tea back
 * from the archive" gives "tea".
 */
const restorePatterns = [
  /^(?:please )?bring (?:the|my) (?:chat|thread)(?: (?:about|on|called|named|with))? (.+?) back(?: from the archive)?$/is,
  /^(?:please )?(?:bring back|unarchive|restore) (?:the|my) (?:chat|thread)(?: (?:about|on|called|named|with))? (.+?)(?: from the archive)?$/is,
  /^(?:пожалуйста, )?(?:верни|достань)(?:те)? (?:из архива )?(?:чат|диалог)(?: (?:об?|про|с))? (.+?)(?: из архива)?$/is,
];
const removeAutomationPatterns = [
  /^(?:please )?(?:remove|delete) (?:the|my|this) (?:routine|webhook|automation)(?: (?:about|on|called|named|with|for))? (.+)$/is,
  /^(?:пожалуйста, )?(?:удали|убери)(?:те)? (?:рутину|вебхук|webhook|автоматизацию)(?: (?:об?|про|с|для))? (.+)$/is,
];

/** Returns the names that a message contains, in order. Empty if no pattern matches. */
const matchNames = (patterns: RegExp[], text: string): string[] => {
  const found = patterns.map((pattern) => pattern.exec(text)).find((match) => match !== null);
  // A group that took no part in the match becomes an empty string, whereas without any match the
  // list is empty and its entries are undefined. `findChatHandler` needs this difference for
  // archiving. Quotes around a name are removed, so “Tea” gives Tea.
  return (found ?? []).slice(1).map((name = '') => name.replace(/^["'“„«]+|["'”“»]+$/g, '').trim());
};

const resultTexts = {
  title: "This chat is now called **{title}**. You'll find **Undo** in my main chat.",
  titleByName: "**{before}** is now called **{title}**. You'll find **Undo** in my main chat.",
  archive: "**{title}** is in the archive. You'll find **Undo** in my main chat.",
  main: 'This is my main chat: it keeps its name and its place. I can do that with any other chat.',
};

const sameNameTexts = {
  open: 'Several chats are called **{name}**. Open the one you mean and tell me there.',
  archived:
    'Several chats are called **{name}**. Search for something that was said in the one you mean, and bring it back from there.',
};

/**
 * Explains why a name does not select a single chat. If all matching chats have the same name,
 * asking for the name again would not help.
 */
function describeChatError(turn: Turn, error: unknown, state: keyof typeof sameNameTexts): Answer {
  // Other errors leave the list of names empty and go on to `describeNameError`, which throws them
  // again. The length is checked because `every` is true for an empty list: a single name must not
  // count as several chats with the same name.
  const [name = '', ...others] = error instanceof NoSingleMatch ? error.names : [];
  const isSame = others.length > 0 && others.every((other) => other === name);
  return isSame
    ? { text: formatAnswer(turn, sameNameTexts[state], { name }) }
    : describeNameError(turn, error);
}

function restoreChat(turn: Turn, query: string): Answer {
  try {
    const chat = findChat(turn, query, 'archived');
    changeChat(turn, chat, { isArchived: false });
    return { text: formatAnswer(turn, '**{title}** is back in the list.', { title: chat.title }) };
  } catch (error) {
    return describeChatError(turn, error, 'archived');
  }
}

function renameOrArchive(turn: Turn, query: string, title?: string): Answer {
  // The main chat can be neither renamed nor archived from within, so this returns before anything
  // is looked up or changed.
  const isHere = !query && turn.threadId === requireBot(turn.w, turn.botId).threadId;
  if (isHere) return { text: translate(turn.w, resultTexts.main) };
  try {
    const chat = findChat(turn, query);
    // A title means renaming; without one the chat is archived.
    changeChat(turn, chat, title ? { title } : { isArchived: true });
    const done = title ? (query ? 'titleByName' : 'title') : 'archive';
    // `before` is read after the change, so it relies on `chat` still holding the title that it
    // had when it was found.
    const values = { before: chat.title, title: title ?? chat.title };
    return { text: formatAnswer(turn, resultTexts[done], values) };
  } catch (failure) {
    return describeChatError(turn, failure, 'open');
  }
}

function removeAutomation(turn: Turn, name: string): Answer {
  try {
    // The callback words the answer for both outcomes: with `allowedBy` set the removal is
    // reported as done, otherwise the user is asked.
    return proposeRoutine(turn, makeRemovalCard(turn, name), (allowedBy) =>
      translate(
        turn.w,
        allowedBy ? "I've removed it. **Undo** brings it back." : 'Should I remove it?',
      ),
    );
  } catch (error) {
    return describeNameError(turn, error);
  }
}

/**
 * Returns the handler for a message that renames, archives or restores a chat or removes an
 * automation, or null.
 */
export function findChatHandler(message: string): TurnHandler | null {
  // The patterns reach to the end of the text, so a closing "please", full stop or exclamation
  // mark would become part of a name. "Archive this chat, please." becomes "Archive this chat".
  const text = message.trim().replace(/(?:,? please)?[.!]?$/i, '');
  const [currentName, newTitle] = matchNames(renameOtherPatterns, text);
  // Must come before the patterns for this chat: they would also match "rename the chat tea to
  // Coffee" and use "tea to Coffee" as the new title.
  if (currentName && newTitle) return async (turn) => renameOrArchive(turn, currentName, newTitle);
  const [title] = matchNames(renameThisPatterns, text);
  if (title) return async (turn) => renameOrArchive(turn, '', title);
  const [chat] = matchNames(archivePatterns, text);
  // Compared with undefined, because an empty name is a valid match here and means the current
  // chat.
  if (chat !== undefined) return async (turn) => renameOrArchive(turn, chat);
  const [archivedName] = matchNames(restorePatterns, text);
  if (archivedName) return async (turn) => restoreChat(turn, archivedName);
  const [name] = matchNames(removeAutomationPatterns, text);
  return name ? async (turn) => removeAutomation(turn, name) : null;
}
