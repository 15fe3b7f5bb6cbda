import { JsonItemParser, parseItem } from '../../src/engine/migration/jsonStream';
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
  /** The unparsed JSON of each message. */
  messages: Uint8Array[];
}

/** Finds the messages of a chat, with a pause after each megabyte. */
export function* splitChat(chat: Uint8Array): Generator<undefined, SplitChat> {
  if (chat.length > MAX_CHAT_SIZE) throw chatTooLarge();
  const parser = new JsonItemParser(['messages']);
  let items: Uint8Array[] = [];
  let otherSize = chat.length;
  for (let at = 0; at < chat.length; at += MB) {
    const found = parser.write(chat.subarray(at, at + MB));
    items = items.concat(found);
    if (items.length > MAX_ARCHIVE_MESSAGES) throw chatTooLarge();
    for (const { length } of found) {
      if (length > MAX_PART_SIZE) throw chatTooLarge();
      otherSize -= length;
    }
    yield;
  }
  if (otherSize > MAX_PART_SIZE) throw chatTooLarge();
  const fields = asFields(parser.end());
  const numbers = Array.isArray(fields.messages) ? fields.messages : [];
  return { fields, messages: numbers.flatMap((number) => items[Number(number)] ?? []) };
}

/** Throws if a chat is damaged or too large. Pauses after each message. */
export function* checkChat(chat: Uint8Array): Generator<void> {
  for (const message of (yield* splitChat(chat)).messages) {
    parseItem(message);
    yield;
  }
}

/** Reads a chat and removes its secrets. Pauses often, because a message can have megabytes. */
export function* readChat(
  chat: Uint8Array,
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
