import type { Message } from '../../../engine/records/types';

/** Known to the engine, not made on this device. */
export function isRealMessage({ id }: Message): boolean {
  return !/^(optimistic-|local-|queued-|stopped-seq65-)/.test(id);
}

export function isRealUserText(message: Message): boolean {
  const { role, kind, text } = message;
  return role === 'user' && kind === 'text' && text.trim() !== '' && isRealMessage(message);
}

const isBotText = (message: Message) =>
  message.role === 'bot' && message.kind === 'text' && isRealMessage(message);

/** Written by the bot as its reply: no report, no card, nothing that came by itself. */
export function isAnswerMessage(message: Message): boolean {
  const { automation, digest, handoff, card, comm, roomRequest, helperIntro, text } = message;
  const cameByItself =
    automation || digest || handoff || card || comm || roomRequest || helperIntro;
  return (
    isBotText(message) && !cameByItself && !/^\s*\[(?:digest|report|cron|routine)\]/i.test(text)
  );
}

/** The question to ask again for this answer; only the newest answer has one. */
export function questionForLastAnswer(messages: Message[], message: Message): Message | undefined {
  if (!isAnswerMessage(message)) return undefined;
  const newest = messages.findLastIndex(isBotText);
  if (messages[newest]?.id !== message.id) return undefined;
  const question = messages.findLast(({ role }, at) => at < newest && role === 'user');
  return question && isRealUserText(question) ? question : undefined;
}

export interface Retry {
  question: Message;
  /** Nothing was said since, so that the new answer can stand in the place of the old one. */
  isLast: boolean;
}

/** The question of an answer that failed, until the user has asked the same again. */
export function findRetry(messages: Message[], failed: Message): Retry | undefined {
  const at = messages.indexOf(failed);
  const question = messages.findLast(({ role }, other) => other < at && role === 'user');
  if (!question || !isRealUserText(question)) return undefined;
  const later = messages.slice(at + 1).filter(({ kind }) => kind === 'text');
  if (later.some(({ role, text }) => role === 'user' && text === question.text)) return undefined;
  return { question, isLast: later.length === 0 };
}

type Versions = Map<string | null, Message[]>;
const versionsOf = new WeakMap<Message[], Versions>();

/** Every row asks for its versions, so each list of messages is sorted out only once. */
function groupVersions(messages: Message[]): Versions {
  const known = versionsOf.get(messages);
  if (known) return known;
  const versions: Versions = new Map();
  for (const message of messages) {
    const { role, kind, parentId } = message;
    if (role !== 'user' || kind !== 'text' || parentId === undefined) continue;
    versions.set(parentId, [...(versions.get(parentId) ?? []), message]);
  }
  for (const group of versions.values()) group.sort((first, second) => first.at - second.at);
  versionsOf.set(messages, versions);
  return versions;
}

/** The versions of a user message, oldest first, when there is more than one. */
export function messageSiblings(messages: Message[], message: Message): Message[] | undefined {
  const { role, kind, parentId } = message;
  if (role !== 'user' || kind !== 'text' || parentId === undefined) return undefined;
  const group = groupVersions(messages).get(parentId);
  return group && group.length > 1 ? group : undefined;
}
