import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { escapeMarkdown } from '../../../src/engine/escapeMarkdown';
import { toFileName } from '../../base/fileNames';
import { translate } from '../../base/texts/language';
import { localDateTimeOf } from '../../base/texts/timeZone';
import { type Engine, workspaceOf } from '../../context';

export const getArchiveFolder = (
  { settings }: Pick<Engine, 'settings'>,
  accountId: string,
): string => join(settings.dataFolder, 'archive', accountId);

interface IndexEntry {
  at: number;
  /** Null for an item that was deleted permanently. Only its date and size are known then. */
  id: string | null;
  name: string;
  bytes: number;
}

/** The index computes the names of earlier copies anew, so this must not change. */
export const getCopyName = (label: string): string => toFileName(label.slice(0, 120));

/** Writes a readable list of what the archive contains and what was deleted permanently. */
export function writeArchiveIndex(engine: Engine, accountId: string): void {
  const folder = getArchiveFolder(engine, accountId);
  if (!existsSync(folder)) return;
  const w = workspaceOf(engine, accountId);
  const entries = w.db.all<IndexEntry>(
    `SELECT at, id, name, bytes FROM setAside WHERE accountId = ?1 AND kind = 'copy'
      UNION ALL
      SELECT createdAt, NULL, '', record ->> 'bytes' FROM storageJobs
        WHERE accountId = ?1 AND state = 'completed' AND record ->> 'action' = 'purge'
      ORDER BY at`,
    accountId,
  );
  const lines = entries.map(({ at, id, name, bytes }) => {
    const size = `${Math.ceil(bytes / 1024)} KB`;
    const [day] = localDateTimeOf(w, at);
    const what = id
      ? `[${escapeMarkdown(name).replaceAll(']', '\\]')}](<${id}/${encodeURI(getCopyName(name))}>)`
      : translate(w, 'Deleted permanently');
    return `- ${day} · ${what} · ${size}`;
  });
  const text = `# ${translate(w, 'Archive')}\n\n${lines.join('\n')}\n`;
  writeFileSync(join(folder, 'index.md'), text, { mode: 0o600 });
}
