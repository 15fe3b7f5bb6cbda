/*
 * Converts the chats of a Grok export into a document with a single agent. The file is streamed
 * twice: once to find the user id, which the Conversion needs, and once through the redaction to
 * build the threads. readChat evens out the different layouts for both passes, so the later steps
 * see one shape. Chats and replies lack some fields in certain layouts, which is why most values
 * are looked up under several names.
 */
import { newMigrationAgent, sourceAccountId } from '../../engine/migration/buildDocument';
import {
  describeCoverage,
  describeMissingFiles,
  describeNotExported,
} from '../../engine/migration/coverage';
import { firstText, firstValue, type Json, recordsOf } from '../../engine/migration/fields';
import type {
  ArchiveAttachment,
  MigrationAgent,
  MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { ImportError, openZip } from '../../engine/migration/openZip';
import { parseExportTime } from '../../engine/migration/parseExportTime';
import { findEntryByName } from '../../engine/migration/zip';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { Conversion, type ConversionListener, sortByTime } from './Conversion';
import { removeGrokMarks } from './sourceMarks';

const GROK_FILE = 'prod-grok-backend.json';

/**
 * A chat after unwrapping: its own fields, and its replies as plain records.
 */
interface GrokChat {
  conv: Json;
  responses: Json[];
}

/** Some exports wrap each chat and each response in another object. */
function readChat(item: Json): GrokChat {
  const conv = isRecord(item.conversation) ? item.conversation : item;
  // Replies beside the conversation wrapper win over those inside it. Without a wrapper, conv is
  // the item itself.
  const replies = item.responses ?? conv.responses ?? conv.messages;
  const responses = recordsOf(replies).map((one) => (isRecord(one.response) ? one.response : one));
  return { conv, responses };
}

/**
 * Returns the user id from the first chat that contains one. The rest of the file does not have
 * to be read.
 */
async function findUserId(chats: AsyncIterable<unknown>): Promise<string> {
  for await (const chat of chats) {
    // Entries that are not records are skipped, as readChat needs an object.
    const id = isRecord(chat) && firstText(readChat(chat).conv, 'user_id', 'userId');
    if (id) return id;
  }
  return '';
}

/**
 * The keys are in lower case because addChat lowers the sender before the lookup. Other senders
 * become system events.
 */
const roles = {
  human: 'user',
  user: 'user',
  assistant: 'assistant',
  grok: 'assistant',
  model: 'assistant',
} as const;

function buildAttachments(
  conversion: Conversion,
  reply: Json,
  replyId: string,
): ArchiveAttachment[] {
  // The three lists are joined before they are numbered, so ids made from the index stay unique
  // within a reply.
  const lists = [reply.file_attachments, reply.attachments, reply.generated_image_urls];
  return lists
    .flatMap((list) => (Array.isArray(list) ? list : []))
    .filter((file) => isRecord(file) || typeof file === 'string')
    .map((file, index) => {
      const fileId = isRecord(file) ? firstText(file, 'id', 'file_id') : '';
      const name = isRecord(file)
        ? firstText(file, 'name', 'file_name') || 'file'
        : String(file).split('/').pop() || 'image';
      return conversion.buildAttachment({ source_id: fileId || `${replyId}:${index}`, name });
    });
}

function addChat(conversion: Conversion, agent: MigrationAgent, { conv, responses }: GrokChat) {
  // A chat without an id is numbered after the threads that the agent has so far: with two of them
  // it becomes "grok-3".
  const thread = conversion.openThread({
    id:
      firstText(conv, 'id', 'conversation_id', '_id') || `grok-${agent.archive_threads.length + 1}`,
    title: firstText(conv, 'title'),
    createdAt: parseExportTime(firstValue(conv, 'create_time', 'created_at')),
    updatedAt: parseExportTime(firstValue(conv, 'modify_time', 'updated_at')),
  });
  const seen = new Set<string>();
  for (const reply of responses) {
    const id = firstText(reply, '_id', 'response_id', 'id');
    // The first copy of a reply wins. Replies without an id are kept, because an empty id does not
    // show that two of them are the same.
    if (id && seen.has(id)) continue;
    seen.add(id);
    const sender = firstText(reply, 'sender', 'role').toLowerCase();
    conversion.addMessage(agent, thread, {
      source_message_id: id,
      role: roles[sender as keyof typeof roles] ?? 'system_event',
      at: parseExportTime(firstValue(reply, 'create_time', 'created_at')),
      text: removeGrokMarks(firstText(reply, 'message', 'text', 'content')),
      parent: firstText(reply, 'parent_response_id'),
      attachments: buildAttachments(conversion, reply, id),
      branch: null,
    });
  }
  // Sorting has to wait until the replies are in, and comes before the thread is handed over.
  sortByTime(thread);
  conversion.addThread(agent, thread);
}

/**
 * Builds the document from the one file that holds the chats. Throws an ImportError if that file
 * is missing or has no chats.
 */
export async function convertGrokExport(
  bytes: Uint8Array,
  now = Date.now(),
  listener?: ConversionListener,
): Promise<MigrationDocument> {
  const zip = openZip(bytes);
  const file = findEntryByName(zip.entries, GROK_FILE);
  // A function, because a stream can be read just once and the chats are needed twice. Without the
  // file, the list of parts is empty and the stream yields nothing.
  const chats = () => zip.items(file ? [file] : [], 'conversations', 'chats');
  const account = sourceAccountId(await findUserId(chats()));
  const conversion = new Conversion('grok_bot', account, now, listener);

  const agent = newMigrationAgent('grok-main', 'grok', 'Grok', now, {
    description: translate('mig.grok_main_desc'),
  });
  // Set by the first chat, even one without replies, so an export of empty chats is accepted.
  let hasChats = false;
  for await (const chat of conversion.redactStream(chats(), 'history')) {
    hasChats = true;
    addChat(conversion, agent, readChat(chat));
  }
  if (!hasChats) throw new ImportError(translate('mig.err_not_grok'));
  conversion.addRemembered([agent]);

  const { files, messages } = conversion;
  // Cards can raise the memory to "partial" at best; the note about it is added in both cases.
  const cards = agent.passport.cards.length;
  const hint = 'mig.hint_grok_zip_memory';
  // Attachments are reported as 0 imported out of those seen, since buildAttachments passes on
  // just an id and a name. If no files were seen, the category counts as complete.
  return conversion.finish({
    exporter: 'xai-export',
    ids: [agent.source_agent_id],
    agents: [agent],
    categories: {
      profile: describeCoverage('partial', 1, 'mig.note_grok_zip_profile'),
      memory: describeCoverage(
        cards > 0 ? 'partial' : 'unavailable',
        cards,
        'mig.note_grok_zip_memory',
      ),
      history: describeCoverage(messages > 0 ? 'complete' : 'unavailable', messages),
      attachments: describeCoverage(
        files.seen > 0 ? 'partial' : 'complete',
        0,
        files.seen > 0 && 'mig.note_grok_zip_files',
        { of: files.seen },
      ),
      skills: describeCoverage('unavailable', 0, 'mig.note_grok_zip_skills'),
      routines: describeCoverage('unavailable', 0, 'mig.note_grok_zip_routines'),
      connections: describeCoverage('unavailable', 0, 'mig.note_no_connections'),
      teams: describeCoverage('unavailable', 0, 'mig.note_no_teams'),
    },
    reasons: [
      describeNotExported('memory', hint, 'mig.note_grok_zip_memory'),
      describeNotExported('routines', hint, 'mig.note_grok_zip_routines'),
      describeNotExported('connections'),
      describeNotExported('teams'),
      ...describeMissingFiles(files, 'mig.note_grok_zip_files'),
    ],
  });
}
