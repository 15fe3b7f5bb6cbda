import type { Message } from '../../../engine/records/types';

/**
 * Returns true for messages that are stored in the engine, false for those that exist only on
 * this device.
 */
export function isRealMessage({ id }: Message): boolean {
  return !/^(optimistic-|local-|queued-|stopped-seq65-)/.test(id);
}

export function isRealUserText(message: Message): boolean {
  const { role, kind, text } = message;
  return role === 'user' && kind === 'text' && text.trim() !== '' && isRealMessage(message);
}

const isBotText = (message: Message) =>
  message.role === 'bot' && message.kind === 'text' && isRealMessage(message);

/**
 * Returns true for a reply that the bot wrote to the user. Reports, cards and automatic messages
 * do not count.
 */
export function isAnswerMessage(message: Message): boolean {
  const { automation, digest, handoff, card, comm, roomRequest, helperIntro, text } = message;
  const isAutomatic = automation || digest || handoff || card || comm || roomRequest || helperIntro;
  return (
    isBotText(message) && !isAutomatic && !/^\s*\[(?:digest|report|cron|routine)\]/i.test(text)
  );
}

/** Returns the question that can be asked again for this answer. Only the newest answer has one. */
export function questionForLastAnswer(messages: Message[], message: Message): Message | undefined {
  if (!isAnswerMessage(message)) return undefined;
  const newest = messages.findLastIndex(isBotText);
  if (messages[newest]?.id !== message.id) return undefined;
  const question = messages.findLast(({ role }, at) => at < newest && role === 'user');
  return question && isRealUserText(question) ? question : undefined;
}

export interface Retry {
  question: Message;
  /** True if no messages follow the failed answer. The new answer can then replace it. */
  isLast: boolean;
}

/** Returns the question of a failed answer, unless the user has already asked it again. */
export function findRetry(messages: Message[], failed: Message): Retry | undefined {
  const at = messages.indexOf(failed);
  const question = messages.findLast(({ role }, other) => other < at && role === 'user');
  if (!question || !isRealUserText(question)) return undefined;
  const later = messages.slice(at + 1).filter(({ kind }) => kind === 'text');
  if (later.some(({ role, text }) => role === 'user' && text === question.text)) return undefined;
  return { question, isLast: later.length === 0 };
}

type Versions = Map<string | null, Message[]>;
const versionsCache = new WeakMap<Message[], Versions>();

/**
 * Groups the user's messages by the message that they follow. Messages in one group are versions
 * of the same question. The result is cached, because each row of the feed needs it.
 */
function groupVersions(messages: Message[]): Versions {
  const cached = versionsCache.get(messages);
  if (cached) return cached;
  const versions: Versions = new Map();
  for (const message of messages) {
    const { role, kind, parentId } = message;
    if (role !== 'user' || kind !== 'text' || parentId === undefined) continue;
    versions.set(parentId, [...(versions.get(parentId) ?? []), message]);
  }
  for (const group of versions.values()) group.sort((first, second) => first.at - second.at);
  versionsCache.set(messages, versions);
  return versions;
}

/** Returns the versions of a user message, the oldest first. Undefined if there is only one. */
export function messageSiblings(messages: Message[], message: Message): Message[] | undefined {
  const { role, kind, parentId } = message;
  if (role !== 'user' || kind !== 'text' || parentId === undefined) return undefined;
  const group = groupVersions(messages).get(parentId);
  return group && group.length > 1 ? group : undefined;
}
