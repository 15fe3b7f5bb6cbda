/*
 * Picks the converter for an export archive by looking at its file names and, where these do not
 * settle it, at the start of a file. The bytes are then converted from scratch by the chosen
 * converter.
 */
import type { MigrationDocument } from '../../engine/migration/migrationDocument';
import { openZip, type ZipReader } from '../../engine/migration/openZip';
import { findEntryByName, findExportParts, type ZipEntry } from '../../engine/migration/zip';
import type { Listener } from './Conversion';
import { convertChatGptExport } from './chatgpt';
import { convertClaudeExport } from './claude';
import { convertGrokExport } from './grok';
import { convertMuseExport } from './muse';

/**
 * The keys double as the possible results of the detection, so the lookup at the end cannot miss.
 */
const converters = {
  chatgpt: convertChatGptExport,
  grok: convertGrokExport,
  muse: convertMuseExport,
  claude: convertClaudeExport,
};
type ExportMaker = keyof typeof converters;

const museFolder = /(?:^|\/)muse(?:-export)?\//i;
const museFile = /(?:^|\/)muse[-_]export\.json$/i;
/**
 * The value has no closing quote in the pattern, so longer values that begin with one of the two
 * words match as well.
 */
const museManifest = /"(?:app|source|platform)"\s*:\s*"(?:muse|spark)/i;

/** Whose export an archive is, told by its files alone. */
async function detectExportMaker({ entries, head }: ZipReader): Promise<ExportMaker> {
  const has = (name: string) => findEntryByName(entries, name) !== undefined;
  // Missing and unreadable files both give an empty text, which matches none of the patterns.
  const beginOf = async (entry: ZipEntry | undefined, length: number) =>
    entry ? head(entry, length).catch(() => '') : '';

  const [chats] = findExportParts(entries, 'conversations');
  if (chats) {
    const others = ['message_feedback.json', 'chat.html', 'shared_conversations.json'];
    // One of these files next to the conversations is enough, and the content is not read then.
    if (others.some(has)) return 'chatgpt';
    const begin = await beginOf(chats, 200_000);
    if (/"mapping"\s*:/.test(begin) && /"(?:current_node|children)"\s*:/.test(begin)) {
      return 'chatgpt';
    }
  }
  if (has('prod-grok-backend.json')) return 'grok';
  // Needs one entry in such a folder or with such a file name. The manifest is read only if there
  // is none.
  if (entries.some(({ name }) => museFolder.test(name) || museFile.test(name))) return 'muse';
  const manifest = await beginOf(findEntryByName(entries, 'manifest.json'), 4000);
  // Whatever matched nothing so far is treated as Claude, whose converter rejects archives without
  // usable content.
  return museManifest.test(manifest) ? 'muse' : 'claude';
}

export async function convertExportZip(
  bytes: Uint8Array,
  now?: number,
  listener?: Listener,
): Promise<MigrationDocument> {
  const maker = await detectExportMaker(openZip(bytes));
  return converters[maker](bytes, now, listener);
}
