import { type JsonItem, JsonItemParser, parseItem } from '../../src/engine/migration/jsonStream';
import {
  type ArchiveThread,
  MAX_ARCHIVE_MESSAGES,
} from '../../src/engine/migration/migrationDocument';
import { readMessages, readThread } from '../../src/engine/migration/readDocument';
import { type RedactionCounter, redactImportSecrets } from '../../src/engine/migration/redaction';
import { ApiError } from '../base/http/apiError';
import { asFields, type Fields } from '../base/http/input';

const MB = 1024 * 1024;
const MAX_CHAT_SIZE = 50 * MB;
/**
 * The size limit of a message, and of everything else in a chat. The engine handles no other
 * request while it reads such a part.
 */
const MAX_PART_SIZE = 8 * MB;

const chatTooLarge = () =>
  new ApiError(413, 'too_large', 'A chat of this import is too large.', 'chat');

interface SplitChat {
  /** The chat without its messages. */
  fields: Fields;
  messages: JsonItem[];
}

/** Finds the messages of a chat, with a pause at least after each megabyte. */
export function* splitChat(chat: JsonItem): Generator<undefined, SplitChat> {
  if (chat.length > MAX_CHAT_SIZE) throw chatTooLarge();
  const parser = new JsonItemParser(['messages']);
  const items: JsonItem[] = [];
  let otherSize = chat.length;
  for (const piece of chat.pieces) {
    for (let at = 0; at < piece.length; at += MB) {
      for (const item of parser.write(piece.subarray(at, at + MB))) {
        if (item.length > MAX_PART_SIZE) throw chatTooLarge();
        otherSize -= item.length;
        items.push(item);
      }
      if (items.length > MAX_ARCHIVE_MESSAGES) throw chatTooLarge();
      yield;
    }
  }
  if (otherSize > MAX_PART_SIZE) throw chatTooLarge();
  const fields = asFields(parser.end());
  const numbers = Array.isArray(fields.messages) ? fields.messages : [];
  return { fields, messages: numbers.flatMap((number) => items[Number(number)] ?? []) };
}

/** Throws if a chat is damaged or too large. Pauses after each message. */
export function* checkChat(chat: JsonItem): Generator<void> {
  for (const message of (yield* splitChat(chat)).messages) {
    parseItem(message);
    yield;
  }
}

/** Reads a chat and removes its secrets. Pauses often, because a message can have megabytes. */
export function* readChat(
  chat: JsonItem,
  agentId: string,
  secrets: RedactionCounter,
): Generator<void, ArchiveThread | null> {
  const { fields, messages } = yield* splitChat(chat);
  const thread = readThread(redactImportSecrets(fields, 'history', secrets), agentId);
  if (!thread) return null;
  for (const message of messages) {
    const parsed = parseItem(message);
    yield;
    const value = redactImportSecrets(parsed, 'history', secrets);
    yield;
    thread.messages.push(...readMessages([value], thread.source_thread_id, agentId));
    yield;
  }
  return thread;
}
