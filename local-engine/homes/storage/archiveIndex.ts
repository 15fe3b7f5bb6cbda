import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { phrase } from '../../base/words/language';
import { momentOf } from '../../base/words/timeZone';
import { type Engine, workspaceOf } from '../../context';

/** The folder with the copies that an account has made. */
export const archiveIn = ({ settings }: Pick<Engine, 'settings'>, accountId: string): string =>
  join(settings.dataFolder, 'archive', accountId);

interface Entry {
  at: number;
  /** Null for what was deleted for ever: of that only the day and the size are left. */
  id: string | null;
  name: string;
  bytes: number;
}

/** A name as a line of Markdown shows it. */
const plain = (name: string): string => name.replace(/[[\]\\`*_<>|]/g, '\\$&');

export const folderName = (name: string): string =>
  name.replace(/[\\/\p{Cc}]/gu, '_').slice(0, 120) || '_';

/** Writes down for people what lies in the archive, and what has gone from it. */
export function writeIndex(engine: Engine, accountId: string): void {
  const folder = archiveIn(engine, accountId);
  if (!existsSync(folder)) return;
  const w = workspaceOf(engine, accountId);
  const entries = w.db.all<Entry>(
    `SELECT at, id, name, bytes FROM setAside WHERE accountId = ?1 AND kind = 'copy'
      UNION ALL
      SELECT createdAt, NULL, '', record ->> 'bytes' FROM storageJobs
        WHERE accountId = ?1 AND state = 'completed' AND record ->> 'action' = 'purge'
      ORDER BY at`,
    accountId,
  );
  const lines = entries.map(({ at, id, name, bytes }) => {
    const size = `${Math.ceil(bytes / 1024)} KB`;
    const [day] = momentOf(w, at);
    const what = id
      ? `[${plain(name)}](<${id}/${encodeURI(folderName(name))}>)`
      : phrase(w, 'Deleted for ever');
    return `- ${day} · ${what} · ${size}`;
  });
  const text = `# ${phrase(w, 'Archive')}\n\n${lines.join('\n')}\n`;
  writeFileSync(join(folder, 'index.md'), text, { mode: 0o600 });
}
