import type { Context } from 'hono';
import { JsonItemParser } from '../../src/engine/migration/jsonStream';
import {
  MAX_ARCHIVE_MESSAGES,
  type MigrationDocument,
} from '../../src/engine/migration/migrationDocument';
import { readMigrationDocument } from '../../src/engine/migration/readDocument';
import { redactInSteps } from '../../src/engine/migration/redactDocument';
import { calculateInSteps } from '../base/database/runInSteps';
import { ApiError, BadInput } from '../base/http/apiError';
import { asFields, type Fields } from '../base/http/input';
import { letOthersPass } from '../base/letOthersPass';
import { checkChat } from './readChat';

const MB = 1024 * 1024;
/** The document of a 128 MB archive can grow to this size, because it contains each text twice. */
const MAX_IMPORT_SIZE = 1024 * MB;
/**
 * The size limit of everything except the chats. It is parsed at once, which blocks the engine.
 */
const MAX_OTHER_SIZE = 16 * MB;

interface ImportParts {
  fields: Fields;
  /**
   * The unparsed JSON of each chat. Parsed chats of many years would fill the memory and block
   * the engine.
   */
  chats: Uint8Array[];
}

export interface ReceivedImport extends ImportParts {
  /**
   * The document after the engine has removed secrets again, as the client did before. Its agents
   * refer to their chats by number.
   */
  document: MigrationDocument;
}

const importTooLarge = () => new ApiError(413, 'too_large', 'This import is too large.');

function rejectInvalidJson(error: unknown): never {
  throw error instanceof SyntaxError ? new BadInput('body', 'is not JSON') : error;
}

function parseJson(parse: () => unknown): unknown {
  try {
    return parse();
  } catch (error) {
    return rejectInvalidJson(error);
  }
}

/** Reads the body of an import. If `takesChats` is false, the chats are skipped. */
export async function receiveParts(c: Context, takesChats = true): Promise<ImportParts> {
  const cutter = new JsonItemParser(['archive_threads']);
  const chats: Uint8Array[] = [];
  let [size, chatSize] = [0, 0];
  for await (const piece of c.req.raw.body ?? []) {
    size += piece.length;
    if (size > MAX_IMPORT_SIZE) throw importTooLarge();
    const found = cutter.write(piece);
    for (const { length } of found) chatSize += length;
    if (!takesChats) continue;
    // A damaged chat must be rejected before the first bot is created.
    for (const chat of found) await calculateInSteps(checkChat(chat)).catch(rejectInvalidJson);
    chats.push(...found);
    if (chats.length > MAX_ARCHIVE_MESSAGES) throw importTooLarge();
  }
  if (size - chatSize > MAX_OTHER_SIZE) throw importTooLarge();
  return { fields: asFields(parseJson(() => cutter.end())), chats };
}

export async function parseImport({ fields, chats }: ImportParts): Promise<ReceivedImport> {
  await letOthersPass();
  const document = readMigrationDocument(fields.document);
  if (!document) throw new BadInput('document', 'must be an import document');
  await letOthersPass();
  return { fields, document: await calculateInSteps(redactInSteps(document)), chats };
}

export const receiveImport = async (c: Context): Promise<ReceivedImport> =>
  parseImport(await receiveParts(c));
