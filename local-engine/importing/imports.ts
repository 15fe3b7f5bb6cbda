import {
  type MigrationAgent,
  type MigrationDocument,
  PLATFORM_LABELS,
} from '../../src/migration/formats/document';
import {
  type ArchiveCounts,
  type ImportRecord,
  recordIdOf,
} from '../../src/migration/formats/ledger';
import { mergeRedactionReports, type RedactionReport } from '../../src/migration/formats/redaction';
import { slugify } from '../../src/migration/formats/text';
import type { Workspace } from '../context';
import { changeBot, findBot, isArchived, listBots, publishBot } from '../homes/bots/bots';
import { replanRoutines } from '../homes/routines/routines';
import { bringAgent } from './bringAgent';
import { bringChats, type OwnedChat } from './bringChats';
import type { Received } from './receiveImport';
import { writeStartingMemory } from './startingMemory';

interface ImportAnswer {
  bots: { id: string; name: string }[];
  passport_saved: number;
  passport_skipped: number;
  archive: ArchiveCounts;
  redaction_report: RedactionReport;
}

/** Whose agents they were. An export that an assistant has written itself names no account, so two of
 * them have nothing in common. */
const ownerOf = ({ source, migration_id }: MigrationDocument): string =>
  source.channel === 'prompt_export' ? migration_id : source.source_account;

function findImported(
  w: Workspace,
  document: MigrationDocument,
  { source_agent_id }: MigrationAgent,
): string | undefined {
  const sql = `SELECT botId FROM importedAgents
    WHERE accountId = ? AND platform = ? AND owner = ? AND agentId = ?`;
  const key = [document.source.platform, ownerOf(document), source_agent_id];
  return w.db.first<{ botId: string }>(sql, w.accountId, ...key)?.botId;
}

function noteImported(w: Workspace, document: MigrationDocument, agentId: string, botId: string) {
  const key = [document.source.platform, ownerOf(document), agentId];
  w.db.run(
    `INSERT OR REPLACE INTO importedAgents (accountId, platform, owner, agentId, botId, syncedAt)
      VALUES (?, ?, ?, ?, ?, ?)`,
    ...[w.accountId, ...key, botId, w.clock.now()],
  );
}

const countStored = (w: Workspace, botId: string): number =>
  w.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM threads CROSS JOIN messages ON threadId = threads.id
      WHERE botId = ? AND threads.record ->> '$.importedFrom' IS NOT NULL`,
    botId,
  )?.count ?? 0;

async function bringHistory(
  w: Workspace,
  { document, chats }: Received,
  bots: Map<MigrationAgent, string>,
) {
  const maker = PLATFORM_LABELS[document.source.platform];
  const owned = [...bots].flatMap(([{ source_agent_id: agentId, archive_threads }, botId]) =>
    (archive_threads as unknown[]).flatMap((number): OwnedChat[] => {
      const chat = chats[Number(number)];
      return chat ? [{ owner: { botId, maker }, agentId, chat }] : [];
    }),
  );
  // Exports begin with the newest chat.
  const { archive, report } = await bringChats(w, owned.reverse());
  for (const botId of new Set(bots.values())) {
    archive.total_in_archive += countStored(w, botId);
    publishBot(w, botId);
  }
  return { archive, report };
}

/** One import after another in each home: a request that comes again waits for the first. */
const running = new Map<string, Promise<unknown>>();

async function inTurn<Result>({ accountId }: Workspace, work: () => Promise<Result>) {
  const before = running.get(accountId);
  const mine = (async () => {
    await before?.catch(() => {});
    return work();
  })();
  running.set(accountId, mine);
  try {
    return await mine;
  } finally {
    if (running.get(accountId) === mine) running.delete(accountId);
  }
}

/** Whoever brings over an agent again wants to have it, also when its bot was put away. */
function wakeBot(w: Workspace, botId: string): void {
  if (!isArchived(w, botId)) return;
  changeBot(w, botId, { hidden: false });
  replanRoutines(w, botId);
}

/** Makes the bots that are not here yet, and gives all of them what is new in this export. */
export const bringOver = (w: Workspace, received: Received, disabledCards: ReadonlySet<string>) =>
  inTurn(w, async (): Promise<ImportAnswer> => {
    const { document } = received;
    const maker = slugify(PLATFORM_LABELS[document.source.platform]);
    let [saved, skipped, hasNew] = [0, 0, false];
    const bots = w.db.transaction(
      () =>
        new Map(
          document.agents.map((agent) => {
            const known = findImported(w, document, agent);
            const botId = known ?? bringAgent(w, agent, maker).id;
            if (known) wakeBot(w, known);
            const { cards } = agent.passport;
            const wanted = cards.filter(({ id, enabled }) => enabled && !disabledCards.has(id));
            saved += wanted.length;
            skipped += cards.length - wanted.length;
            const isTold = writeStartingMemory(w, botId, wanted, maker) > 0;
            hasNew ||= !known || isTold;
            noteImported(w, document, agent.source_agent_id, botId);
            return [agent, botId];
          }),
        ),
    );
    for (const botId of bots.values()) publishBot(w, botId);
    const { archive, report } = await bringHistory(w, received, bots);
    const earlier = w.db.first<{ answer: string }>(
      'SELECT answer FROM imports WHERE accountId = ? AND id = ?',
      ...[w.accountId, document.migration_id],
    );
    if (earlier && !hasNew && archive.added + archive.updated === 0) {
      return JSON.parse(earlier.answer);
    }
    const answer: ImportAnswer = {
      bots: [...bots.values()].map((id) => ({ id, name: findBot(w, id).settings.name })),
      passport_saved: saved,
      passport_skipped: skipped,
      archive,
      redaction_report: mergeRedactionReports(document.redaction_report, report),
    };
    w.db.run(
      'INSERT OR REPLACE INTO imports (accountId, id, answer) VALUES (?, ?, ?)',
      ...[w.accountId, document.migration_id, JSON.stringify(answer)],
    );
    return answer;
  });

/** Gives the bots of an earlier import the messages that a newer export adds. */
export const addNewer = (
  w: Workspace,
  received: Received,
  { botId, recordId }: { botId: string; recordId: string },
) =>
  inTurn(w, async (): Promise<ArchiveCounts> => {
    const { document } = received;
    const bots = document.agents.flatMap((agent): [MigrationAgent, string][] => {
      const isMeant = recordIdOf(document.source.platform, agent) === recordId;
      // The bot of an old record may be gone since.
      const meant = isMeant && listBots(w).find(({ id }) => id === botId)?.id;
      const known = meant || findImported(w, document, agent);
      return known ? [[agent, known]] : [];
    });
    for (const [agent, known] of bots) noteImported(w, document, agent.source_agent_id, known);
    return (await bringHistory(w, received, new Map(bots))).archive;
  });

export const listImported = (w: Workspace): ImportRecord[] =>
  w.db
    .all<{ platform: ImportRecord['platform']; agentId: string; botId: string; syncedAt: number }>(
      'SELECT * FROM importedAgents WHERE accountId = ? ORDER BY syncedAt DESC',
      w.accountId,
    )
    .map(({ platform, agentId, botId, syncedAt }) => ({
      record_id: `${platform}:${agentId}`,
      bot_id: botId,
      bot_name: findBot(w, botId).settings.name,
      platform,
      source_agent_id: agentId,
      last_synced_at: syncedAt,
      messages_in_archive: countStored(w, botId),
    }));
