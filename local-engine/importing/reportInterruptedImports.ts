import { type ImportPlatform, PLATFORM_LABELS } from '../../src/engine/migration/migrationDocument';
import type { Engine, Workspace } from '../context';
import { guardRow } from '../workspaces/threads/guardRow';
import { reportIncident, settleIncidents } from '../workspaces/threads/incidents';
import { presentAgents } from './importedAgents';

interface InterruptedImport {
  accountId: string;
  platform: ImportPlatform;
  startedAt: number;
}

const fileText =
  'The import from {maker} was interrupted, so some of your chats are missing. Please choose the same file again in the settings, under “Import and export”. Only what is missing is added.';
/** Kova's chats are on this computer, so no file is needed. */
const kovaText =
  'The move from Kova was interrupted, so some chats are missing. To complete it, open “Import bots” in the settings, then “Switch centre”, and press “Bring new messages for all”.';
const completedText = 'The import from {maker} was interrupted, but is complete now.';

/**
 * Asks for the files of imports that ended before all chats were stored. The engine does not keep
 * these files, and the chats that are there look complete.
 */
export function reportInterruptedImports(engine: Engine): void {
  const imports = engine.db.all<InterruptedImport>(
    `SELECT importedAgents.accountId, platform, MAX(syncedAt) AS startedAt
      FROM ${presentAgents} WHERE isIncomplete = 1
      GROUP BY importedAgents.accountId, platform, IIF(owner = botId, '', owner)`,
  );
  for (const one of imports) {
    guardRow(engine, one, (w) =>
      reportIncident(w, {
        cause: `import:${one.platform}:${one.startedAt}`,
        text: one.platform === 'openkova_local' ? kovaText : fileText,
        values: { maker: PLATFORM_LABELS[one.platform] ?? PLATFORM_LABELS.custom_other },
        isOnce: true,
      }),
    );
  }
}

/** Call this after an import. Its earlier reports go as soon as no chats are missing any more. */
export function settleInterruptedImports(w: Workspace, platform: ImportPlatform): void {
  const isMissingChats = w.db.first(
    `SELECT 1 FROM ${presentAgents}
      WHERE importedAgents.accountId = ? AND platform = ? AND isIncomplete = 1`,
    w.accountId,
    platform,
  );
  if (!isMissingChats) settleIncidents(w, `import:${platform}:`, completedText);
}
