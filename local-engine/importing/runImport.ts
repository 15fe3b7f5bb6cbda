import {
  type ArchiveCounts,
  getRecordId,
  type ImportRecord,
} from '../../src/engine/migration/ledger';
import {
  type MigrationAgent,
  type MigrationDocument,
  PLATFORM_LABELS,
} from '../../src/engine/migration/migrationDocument';
import { mergeRedactionReports, type RedactionReport } from '../../src/engine/migration/redaction';
import { slugify } from '../../src/engine/migration/text';
import { calculateInSteps } from '../base/database/runInSteps';
import { createPacer } from '../base/letOthersPass';
import type { Workspace } from '../context';
import { findBot, isArchived, publishBot, requireBot } from '../workspaces/bots/bots';
import { requireBelowLimit } from '../workspaces/settings/limits';
import { addBotsInSteps } from './addBotsInSteps';
import { findKnownBots } from './findKnownBots';
import { applyAgent, importAgent, readBotDefaults } from './importAgent';
import { importChats, type OwnedChat } from './importChats';
import {
  agentKeyOf,
  countImportedMessages,
  findNextPart,
  hasAccount,
  listBotsOfAccount,
  renewImportedAgent,
  saveImportedAgent,
  saveNextPart,
  unarchiveBot,
} from './importedAgents';
import { importCards } from './importedCards';
import { readOriginalSchedules } from './importedSchedules';
import { withImportLock } from './importLock';
import { introduceChats } from './introduceChats';
import type { ReceivedImport } from './receiveImport';
import { settleInterruptedImports } from './reportInterruptedImports';

interface ImportAnswer {
  bots: { id: string; name: string }[];
  passport_saved: number;
  passport_skipped: number;
  archive: ArchiveCounts;
  redaction_report: RedactionReport;
}

async function importHistory(
  w: Workspace,
  { document, chats }: ReceivedImport,
  bots: Map<MigrationAgent, string>,
) {
  const maker = PLATFORM_LABELS[document.source.platform];
  const ownedChats = document.agents.flatMap((agent) =>
    (agent.archive_threads as unknown[]).flatMap((number): OwnedChat[] => {
      const chat = chats[Number(number)];
      const owner = { botId: bots.get(agent) ?? '', maker };
      return chat ? [{ owner, agentId: agent.source_agent_id, chat }] : [];
    }),
  );
  // Exports list the newest chat first.
  const { archive, report, botIds } = await importChats(w, ownedChats.reverse(), {
    homes: listBotsOfAccount(w, document),
    convertedAt: document.created_at,
  });
  const pace = createPacer();
  for (const botId of new Set([...bots.values(), ...botIds])) {
    archive.total_in_archive += countImportedMessages(w, botId);
    introduceChats(w, { botId, maker });
    publishBot(w, botId);
    await pace();
  }
  for (const [agent, botId] of bots)
    saveImportedAgent(w, agentKeyOf(document, agent, botId), botId);
  settleInterruptedImports(w, document.source.platform);
  return { archive, report };
}

interface AddedAgents {
  bots: Map<MigrationAgent, string>;
  saved: number;
  skipped: number;
  hasNew: boolean;
}

function* addAgents(
  w: Workspace,
  document: MigrationDocument,
  added: AddedAgents,
  createdIds: string[],
): Generator<undefined> {
  const maker = slugify(PLATFORM_LABELS[document.source.platform]);
  const defaults = readBotDefaults(w);
  const addSchedules = readOriginalSchedules(document);
  const knownBots = yield* findKnownBots(w, document);
  const newAgents = document.agents.filter((agent) => !knownBots.has(agent));
  if (newAgents.length > 0)
    requireBelowLimit(w, 'maxBots', defaults.botCount + newAgents.length - 1);
  yield;
  for (const agent of document.agents) {
    const botId = knownBots.get(agent) ?? importAgent(w, agent, defaults).id;
    if (!knownBots.has(agent)) createdIds.push(botId);
    const key = agentKeyOf(document, agent, botId);
    const known = renewImportedAgent(w, key, botId);
    if (!known) saveImportedAgent(w, key, botId, true);
    const firstPart = known ? findNextPart(w, key) : 0;
    if (firstPart !== null) {
      saveNextPart(w, key, firstPart);
      for (const next of applyAgent(w, botId, addSchedules(agent), maker, firstPart)) {
        saveNextPart(w, key, next);
        yield;
      }
    }
    const { cards } = agent.passport;
    const enabledCount = cards.filter(({ enabled }) => enabled).length;
    added.saved += enabledCount;
    added.skipped += cards.length - enabledCount;
    const hasNewMemory = (yield* importCards(w, botId, cards, maker)) > 0;
    added.hasNew ||= firstPart !== null || hasNewMemory;
    saveImportedAgent(w, key, botId, true);
    added.bots.set(agent, botId);
    yield;
  }
  // An import that shows no bot would seem to have failed.
  const botIds = [...added.bots.values()];
  if (botIds.every((id) => isArchived(w, id))) for (const id of botIds) unarchiveBot(w, id);
}

/** Creates the missing bots and adds what is new in this export to all of them. */
export const runImport = (w: Workspace, received: ReceivedImport) =>
  withImportLock(w, async (): Promise<ImportAnswer> => {
    const { document } = received;
    const added: AddedAgents = { bots: new Map(), saved: 0, skipped: 0, hasNew: false };
    await addBotsInSteps(w, (createdIds) => addAgents(w, document, added, createdIds));
    const { bots, saved, skipped, hasNew } = added;
    const pace = createPacer();
    for (const botId of bots.values()) {
      publishBot(w, botId);
      await pace();
    }
    const { archive, report } = await importHistory(w, received, bots);
    const earlier = w.db.first<{ answer: string }>(
      'SELECT answer FROM imports WHERE accountId = ? AND id = ?',
      ...[w.accountId, document.migration_id],
    );
    // A repeated import may select other memory cards, and another file may have the same id.
    const chosen = {
      bots: [...bots.values()].map((id) => ({ id, name: requireBot(w, id).settings.name })),
      passport_saved: saved,
      passport_skipped: skipped,
    };
    if (earlier && !hasNew && archive.added + archive.updated === 0) {
      return { ...JSON.parse(earlier.answer), ...chosen };
    }
    const answer: ImportAnswer = {
      ...chosen,
      archive,
      redaction_report: mergeRedactionReports(document.redaction_report, report),
    };
    w.db.run(
      'INSERT OR REPLACE INTO imports (accountId, id, answer) VALUES (?, ?, ?)',
      ...[w.accountId, document.migration_id, JSON.stringify(answer)],
    );
    return answer;
  });

/** Adds the new messages of a later export to the bots of an earlier import. */
export const syncImport = (
  w: Workspace,
  received: ReceivedImport,
  { botId, recordId }: { botId: string; recordId: string },
) =>
  withImportLock(w, async (): Promise<ArchiveCounts> => {
    const { document } = received;
    const bots = await calculateInSteps(findKnownBots(w, document));
    const requested = document.agents.find(
      (agent) => getRecordId(document.source.platform, agent) === recordId,
    );
    // Engines that could not store chats have created bots without a record.
    if (requested && !bots.has(requested) && findBot(w, botId) && !hasAccount(w, botId))
      bots.set(requested, botId);
    for (const [agent, id] of bots) saveImportedAgent(w, agentKeyOf(document, agent, id), id, true);
    return (await importHistory(w, received, bots)).archive;
  });

export const listImportedAgents = (w: Workspace): ImportRecord[] =>
  w.db
    .all<{ platform: ImportRecord['platform']; agentId: string; botId: string; syncedAt: number }>(
      'SELECT * FROM importedAgents WHERE accountId = ? ORDER BY syncedAt DESC',
      w.accountId,
    )
    .map(({ platform, agentId, botId, syncedAt }) => ({
      record_id: `${platform}:${agentId}`,
      bot_id: botId,
      bot_name: requireBot(w, botId).settings.name,
      platform,
      source_agent_id: agentId,
      last_synced_at: syncedAt,
      messages_in_archive: countImportedMessages(w, botId),
    }));
