/*
 * Finds out which assistant an archive comes from and passes its bytes to the matching converter.
 * The checks run from clear file names to weaker hints, and the first hit decides.
 */
import type { MigrationDocument } from '../../engine/migration/migrationDocument';
import { openZip, type ZipReader } from '../../engine/migration/openZip';
import { findEntryByName, findExportParts, type ZipEntry } from '../../engine/migration/zip';
import type { ConversionListener } from './Conversion';
import { convertChatGptExport } from './chatgpt';
import { convertClaudeExport } from './claude';
import { convertGrokExport } from './grok';
import { convertMuseExport } from './muse';

/**
 * The converters take the same arguments, so the detected key is enough to call one. The type
 * below follows from these keys, so a new entry extends it too.
 */
const converters = {
  chatgpt: convertChatGptExport,
  grok: convertGrokExport,
  muse: convertMuseExport,
  claude: convertClaudeExport,
};
type ExportSource = keyof typeof converters;

/**
 * Matches a folder at any depth, but not "amuse/", because a slash or the start has to come before
 * the name.
 */
const museFolderPattern = /(?:^|\/)muse(?:-export)?\//i;
const museFilePattern = /(?:^|\/)muse[-_]export\.json$/i;
const museManifestPattern = /"(?:app|source|platform)"\s*:\s*"(?:muse|spark)/i;

/** Detects which assistant created the archive, from its file names and the start of some files. */
async function detectExportSource({ entries, head }: ZipReader): Promise<ExportSource> {
  const has = (name: string) => findEntryByName(entries, name) !== undefined;
  // A failed read counts as an empty start, so the detection goes on with the next check.
  const readStart = async (entry: ZipEntry | undefined, length: number) =>
    entry ? head(entry, length).catch(() => '') : '';

  const [chats] = findExportParts(entries, 'conversations');
  if (chats) {
    const others = ['message_feedback.json', 'chat.html', 'shared_conversations.json'];
    if (others.some(has)) return 'chatgpt';
    const start = await readStart(chats, 200_000);
    // A conversations file alone proves nothing, since the Claude converter reads the same name.
    // Both a mapping and a tree key have to appear in the start.
    if (/"mapping"\s*:/.test(start) && /"(?:current_node|children)"\s*:/.test(start)) {
      return 'chatgpt';
    }
  }
  if (has('prod-grok-backend.json')) return 'grok';
  if (entries.some(({ name }) => museFolderPattern.test(name) || museFilePattern.test(name)))
    return 'muse';
  const manifest = await readStart(findEntryByName(entries, 'manifest.json'), 4000);
  // Claude is the fallback for unknown archives. Its converter throws an ImportError if it finds
  // no chats, projects or memories.
  return museManifestPattern.test(manifest) ? 'muse' : 'claude';
}

export async function convertExportZip(
  bytes: Uint8Array,
  now?: number,
  listener?: ConversionListener,
): Promise<MigrationDocument> {
  const source = await detectExportSource(openZip(bytes));
  return converters[source](bytes, now, listener);
}
