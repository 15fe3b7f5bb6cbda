import type { Context } from 'hono';
import { type JsonItem, JsonItemParser, parseItem } from '../../src/engine/migration/jsonStream';
import {
  MAX_ARCHIVE_MESSAGES,
  type MigrationDocument,
} from '../../src/engine/migration/migrationDocument';
import { readMigrationDocument } from '../../src/engine/migration/readDocument';
import { redactInSteps } from '../../src/engine/migration/redactDocument';
import { calculateInSteps } from '../base/database/runInSteps';
import { ApiError, BadInput } from '../base/http/apiError';
import { asFields, asRecords, type Fields } from '../base/http/input';
import { letOthersPass } from '../base/letOthersPass';
import { checkChat } from './readChat';

const MB = 1024 * 1024;
/** The document of a 128 MB archive can grow to this size, because it contains each text twice. */
const MAX_IMPORT_SIZE = 1024 * MB;
/**
 * The size limit of everything except the chats and skills. It is parsed at once, which blocks the
 * engine.
 */
const MAX_OTHER_SIZE = 16 * MB;
/** The engine handles no other request while it reads a skill. */
const MAX_SKILL_SIZE = 8 * MB;
/** Far more than people have. A bot with more of them would open slowly. */
const MAX_SKILLS = 25_000;
const MAX_ROUTINES = 5000;
/** Far more than people have, and than fit into a workspace. */
const MAX_AGENTS = 1000;

type ItemList = 'archive_threads' | 'skills';

interface ImportParts {
  fields: Fields;
  /**
   * Parsed chats of many years would fill the memory and block the engine. The number by which an
   * agent refers to a chat is its place here.
   */
  chats: JsonItem[];
  /** They are numbered together with the chats. */
  skills: JsonItem[];
}

export interface ReceivedImport {
  fields: Fields;
  chats: JsonItem[];
  /** The skills of each agent, in the order of the agents. */
  skills: JsonItem[][];
  /**
   * The document after the engine has removed secrets again, as the client did before. Its agents
   * refer to their chats by number, and have no skills.
   */
  document: MigrationDocument;
}

/** `part` tells the user what is too large. */
const importTooLarge = (
  part: 'import' | 'skills' | 'memory' | 'skill_count' | 'routine_count' | 'bot_count',
) => new ApiError(413, 'too_large', 'This import is too large.', part);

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

/** A damaged chat or skill must be rejected before the first bot is created. */
async function checkItem(item: JsonItem, list: ItemList): Promise<void> {
  if (list === 'archive_threads') {
    await calculateInSteps(checkChat(item)).catch(rejectInvalidJson);
    return;
  }
  if (item.length > MAX_SKILL_SIZE) throw importTooLarge('skills');
  parseJson(() => parseItem(item));
}

/** Reads the body of an import. The chats or skills in the `skipped` lists are left out. */
export async function receiveParts(c: Context, skipped: ItemList[] = []): Promise<ImportParts> {
  const cutter = new JsonItemParser(['archive_threads', 'skills']);
  const items: Record<ItemList, JsonItem[]> = { archive_threads: [], skills: [] };
  let [size, itemSize, count] = [0, 0, 0];
  for await (const piece of c.req.raw.body ?? []) {
    size += piece.length;
    if (size > MAX_IMPORT_SIZE) throw importTooLarge('import');
    for (const item of cutter.write(piece)) {
      const list = cutter.listNames[count] as ItemList;
      itemSize += item.length;
      if (!skipped.includes(list)) {
        await checkItem(item, list);
        items[list][count] = item;
      }
      count += 1;
      if (count > MAX_ARCHIVE_MESSAGES) throw importTooLarge('import');
    }
  }
  if (size - itemSize > MAX_OTHER_SIZE) throw importTooLarge('memory');
  const fields = asFields(parseJson(() => cutter.end()));
  return { fields, chats: items.archive_threads, skills: items.skills };
}

export async function parseImport(parts: ImportParts): Promise<ReceivedImport> {
  const { fields, chats } = parts;
  await letOthersPass();
  const agents = asRecords(asFields(fields.document).agents);
  if (agents.length > MAX_AGENTS) throw importTooLarge('bot_count');
  // Each chat and skill belongs to the first bot that names it.
  const named = new Set();
  const takeNumbers = (numbers: unknown): unknown[] =>
    (Array.isArray(numbers) ? numbers : []).filter(
      (number) => !named.has(number) && named.add(number),
    );
  const skillNumbers = agents.map((agent) => {
    agent.archive_threads = takeNumbers(agent.archive_threads);
    return takeNumbers(agent.skills);
  });
  if (skillNumbers.flat().length > MAX_SKILLS) throw importTooLarge('skill_count');
  const document = readMigrationDocument(fields.document);
  if (!document) throw new BadInput('document', 'must be an import document');
  if (document.agents.flatMap(({ routines }) => routines).length > MAX_ROUTINES)
    throw importTooLarge('routine_count');
  const skills = skillNumbers.map((own) =>
    own.flatMap((number) => parts.skills[Number(number)] ?? []),
  );
  await letOthersPass();
  return { fields, document: await calculateInSteps(redactInSteps(document)), chats, skills };
}

export const receiveImport = async (c: Context): Promise<ReceivedImport> =>
  parseImport(await receiveParts(c));
