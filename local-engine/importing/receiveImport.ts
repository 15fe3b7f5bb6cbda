import type { Context } from 'hono';
import { clearAround, clearDocument } from '../../src/engine/migration/clearDocument';
import type { MigrationDocument } from '../../src/engine/migration/document';
import { ItemCutter, parseItem } from '../../src/engine/migration/jsonItems';
import { readMigrationDocument, readThread } from '../../src/engine/migration/readDocument';
import { asFields, type Fields } from '../base/http/input';
import { BadInput, Refusal } from '../base/http/refusal';

const MB = 1024 * 1024;
/** What an archive of 128 MB can grow to: each text stands in its document twice. */
const LARGEST = 1024 * MB;
/** Nobody else is answered while one is read. */
const LARGEST_CHAT = 50 * MB;

interface Parts {
  fields: Fields;
  /** Each still as it was sent: the chats of years would fill the memory and hold up the bots. */
  chats: Uint8Array[];
}

export interface Received extends Parts {
  /** Cleared of secrets once more. In place of its chats it has their numbers. */
  document: MigrationDocument;
}

function parseJson(parse: () => unknown): unknown {
  try {
    return parse();
  } catch {
    throw new BadInput('body', 'is not JSON');
  }
}

/** Takes in what somebody wants to bring over, if need be without its chats. */
export async function receiveParts(c: Context, takesChats = true): Promise<Parts> {
  const cutter = new ItemCutter(['archive_threads']);
  const chats: Uint8Array[] = [];
  let size = 0;
  for await (const piece of c.req.raw.body ?? []) {
    size += piece.length;
    if (size > LARGEST) throw new Refusal(413, 'too_large', 'This import is too large.');
    const found = cutter.write(piece);
    if (!takesChats) continue;
    // A damaged chat must show before the first bot is made.
    for (const chat of found) {
      if (chat.length > LARGEST_CHAT) {
        throw new Refusal(413, 'too_large', 'A chat of this import is too large.');
      }
      parseJson(() => parseItem(chat));
    }
    chats.push(...found);
  }
  return { fields: asFields(parseJson(() => cutter.end())), chats };
}

export function readReceived({ fields, chats }: Parts): Received {
  const document = readMigrationDocument(fields.document);
  if (!document) throw new BadInput('document', 'must be a document of an import');
  return { fields, document: clearAround(document), chats };
}

export const receiveImport = async (c: Context): Promise<Received> =>
  readReceived(await receiveParts(c));

/** The whole document again, for those who asked with few chats. */
export function withChats({ document, chats }: Received): MigrationDocument {
  const agents = document.agents.map((agent) => ({
    ...agent,
    archive_threads: (agent.archive_threads as unknown[]).flatMap((number) => {
      const chat = chats[Number(number)];
      return (chat && readThread(parseItem(chat), agent.source_agent_id)) ?? [];
    }),
  }));
  return clearDocument({ ...document, agents });
}
