import {
  createImportContents,
  type ImportContents,
} from '../../src/engine/migration/importContents';
import {
  type ArchiveCounts,
  getRecordId,
  type ImportRecord,
} from '../../src/engine/migration/ledger';
import { type MigrationAgent, PLATFORM_LABELS } from '../../src/engine/migration/migrationDocument';
import {
  createRedactionCounter,
  mergeRedactionReports,
  type RedactionCounter,
  type RedactionReport,
} from '../../src/engine/migration/redaction';
import { slugify } from '../../src/engine/migration/text';
import { calculateInSteps } from '../base/database/runInSteps';
import { createPacer } from '../base/letOthersPass';
import type { Workspace } from '../context';
import { findBot, isArchived, publishBot, requireBot } from '../workspaces/bots/bots';
import { requireBelowLimit } from '../workspaces/settings/limits';
import { addBotsInSteps } from './addBotsInSteps';
import { findKnownBots } from './findKnownBots';
import { importAgent, readBotDefaults } from './importAgent';
import { importChats, type OwnedChat } from './importChats';
import {
  agentKeyOf,
  countImportedMessages,
  hasAccount,
  listBotsOfAccount,
  renewImportedAgent,
  saveImportedAgent,
  unarchiveBot,
} from './importedAgents';
import { importCards } from './importedCards';
import { readOriginalSchedules } from './importedSchedules';
import { importInstructions } from './importInstructions';
import { withImportLock } from './importLock';
import { importRoutines } from './importRoutines';
import { importSkills } from './importSkills';
import { introduceChats } from './introduceChats';
import { openMainBot } from './openMainBot';
import type { ReceivedImport } from './receiveImport';
import { settleInterruptedImports } from './reportInterruptedImports';

interface ImportAnswer {
  bots: { id: string; name: string }[];
  /** What each of these bots has received from this export, in the same order. */
  contents: ImportContents[];
  passport_saved: number;
  passport_skipped: number;
  archive: ArchiveCounts;
  redaction_report: RedactionReport;
}

async function importHistory(
  w: Workspace,
  { document, chats }: ReceivedImport,
  bots: Map<MigrationAgent, string>,
  contents?: ReadonlyMap<MigrationAgent, ImportContents>,
) {
  const maker = PLATFORM_LABELS[document.source.platform];
  const ownedChats = document.agents.flatMap((agent) =>
    (agent.archive_threads as unknown[]).flatMap((number): OwnedChat[] => {
      const chat = chats[Number(number)];
      const owner = { botId: bots.get(agent) ?? '', maker };
      const { source_agent_id: agentId } = agent;
      return chat ? [{ owner, agentId, chat, contents: contents?.get(agent) }] : [];
    }),
  );
  // Exports list the newest chat first.
  const { archive, report, botIds } = await importChats(w, ownedChats.reverse(), {
    homes: listBotsOfAccount(w, document),
    convertedAt: document.created_at,
    openMainBot: () => openMainBot(w, document, bots),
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
  contents: Map<MigrationAgent, ImportContents>;
  secrets: RedactionCounter;
}

function* addAgents(
  w: Workspace,
  { document, skills }: ReceivedImport,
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
  for (const [index, agent] of document.agents.entries()) {
    const contents = createImportContents();
    for (const { kind, name } of agent.shortened ?? [])
      contents[kind].shortened = [...(contents[kind].shortened ?? []), name];
    const botId = knownBots.get(agent) ?? importAgent(w, { ...agent, soul: '' }, defaults).id;
    if (!knownBots.has(agent)) createdIds.push(botId);
    const key = agentKeyOf(document, agent, botId);
    renewImportedAgent(w, key, botId);
    saveImportedAgent(w, key, botId, true);
    const receiver = { botId, maker, contents };
    yield* importInstructions(w, receiver, agent, document.source.channel);
    const { cards } = agent.passport;
    yield* importCards(w, receiver, cards);
    yield* importSkills(w, receiver, skills[index] ?? [], added.secrets);
    yield* importRoutines(w, receiver, addSchedules(agent).routines);
    added.saved += contents.memories.stored;
    added.skipped += cards.filter(({ enabled }) => !enabled).length;
    added.bots.set(agent, botId);
    added.contents.set(agent, contents);
    yield;
  }
  // An import that shows no bot would seem to have failed.
  const botIds = [...added.bots.values()];
  if (botIds.every((id) => isArchived(w, id))) for (const id of botIds) unarchiveBot(w, id);
}

/**
 * Creates the missing bots and adds what is new in this export to all of them. A request that is
 * sent again after a broken connection has the same `requestId`, and gets the same answer.
 */
export const runImport = (w: Workspace, received: ReceivedImport, requestId = '') =>
  withImportLock(w, async (): Promise<ImportAnswer> => {
    const earlier = w.db.first<{ answer: string }>(
      'SELECT answer FROM imports WHERE accountId = ? AND id = ?',
      ...[w.accountId, requestId],
    );
    if (earlier && requestId) return JSON.parse(earlier.answer);
    const { document } = received;
    const secrets = createRedactionCounter();
    const added: AddedAgents = {
      bots: new Map(),
      contents: new Map(),
      saved: 0,
      skipped: 0,
      secrets,
    };
    await addBotsInSteps(w, (createdIds) => addAgents(w, received, added, createdIds));
    const { bots, contents, saved, skipped } = added;
    const pace = createPacer();
    for (const botId of bots.values()) {
      publishBot(w, botId);
      await pace();
    }
    const { archive, report } = await importHistory(w, received, bots, contents);
    const answer: ImportAnswer = {
      bots: [...bots.values()].map((id) => ({ id, name: requireBot(w, id).settings.name })),
      contents: [...contents.values()],
      passport_saved: saved,
      passport_skipped: skipped,
      archive,
      redaction_report: mergeRedactionReports(document.redaction_report, secrets.report(), report),
    };
    w.db.transaction(() => {
      // Only the last import can still be waiting for its answer.
      w.db.run('DELETE FROM imports WHERE accountId = ?', w.accountId);
      w.db.run(
        'INSERT INTO imports (accountId, id, answer) VALUES (?, ?, ?)',
        ...[w.accountId, requestId, JSON.stringify(answer)],
      );
    });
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
