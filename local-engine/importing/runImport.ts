/*
 * Brings the agents of an export into a workspace as bots, first their settings and then their
 * chats, and keeps the answer for a repeated request. `runImport` does everything inside one
 * import lock. `addAgents` runs there in steps and fills a shared map from agents to bots, which
 * `importHistory` and the final answer then read, so it has to finish first. Between the steps a
 * bot can be deleted, which is why bots are looked up again before they are used.
 */
import {
  createImportContents,
  type ImportContents,
} from '../../src/engine/migration/importContents';
import type { JsonItem } from '../../src/engine/migration/jsonStream';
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
import { notePresentTexts } from '../base/database/importedTexts';
import { runInSteps } from '../base/database/runInSteps';
import { createPacer } from '../base/letOthersPass';
import type { Workspace } from '../context';
import { findBot, isArchived, publishBot, requireBot } from '../workspaces/bots/bots';
import { getLimits, requireBelowLimit } from '../workspaces/settings/limits';
import { findKnownBots } from './findKnownBots';
import { importAgent, readBotDefaults } from './importAgent';
import { importChats, type OwnedChat } from './importChats';
import {
  agentKeyOf,
  countImportedMessages,
  forgetDeletedBot,
  isImported,
  listBotsOfAccount,
  namesAccount,
  presentAgents,
  saveImportedAgent,
  unarchiveBot,
} from './importedAgents';
import { disableRefusedCards, importCards } from './importedCards';
import { type PartReceiver, whileBotExists } from './importedParts';
import { readOriginalSchedules } from './importedSchedules';
import { importInstructions } from './importInstructions';
import { withImportLock } from './importLock';
import { importRoutines } from './importRoutines';
import { importSkills } from './importSkills';
import { introduceChats } from './introduceChats';
import type { ReceivedImport } from './receiveImport';
import { settleInterruptedImports } from './reportInterruptedImports';

interface ImportAnswer {
  bots: { id: string; name: string; source_agent_id: string }[];
  /** What each of these bots has received from this export, in the same order. */
  contents: ImportContents[];
  passport_saved: number;
  passport_skipped: number;
  archive: ArchiveCounts;
  redaction_report: RedactionReport;
}

/**
 * `contents` is one object per agent, passed on to the importers of parts and of chats. The answer
 * reads it at the end, so it must not be replaced by a copy on the way.
 */
interface ReceivingBot {
  botId: string;
  contents: ImportContents;
}

/**
 * Keyed by the agent object itself, not by its id. Lookups only work with the very objects in
 * `document.agents`.
 */
type ReceivingBots = Map<MigrationAgent, ReceivingBot>;

async function importHistory(
  w: Workspace,
  { document, chats }: ReceivedImport,
  bots: ReceivingBots,
) {
  const maker = PLATFORM_LABELS[document.source.platform];
  // `archive_threads` holds positions in `chats`, and a position without a chat is dropped. An
  // agent that got no bot still hands over its chats, with an empty `botId` and no `contents`.
  const ownedChats = document.agents.flatMap((agent) =>
    (agent.archive_threads as unknown[]).flatMap((number): OwnedChat[] => {
      const chat = chats[Number(number)];
      const { botId = '', contents } = bots.get(agent) ?? {};
      const { source_agent_id: agentId } = agent;
      return chat ? [{ owner: { botId, maker }, agentId, chat, contents }] : [];
    }),
  );
  // An export that does not name its account passes an empty `account`. The list reversed below is
  // a new array, so the document keeps its order.
  const { platform, source_account } = document.source;
  // Exports list the newest chat first.
  const { archive, report, botIds } = await importChats(w, ownedChats.reverse(), {
    account: namesAccount(document) ? `${platform} ${source_account}` : '',
    bots: listBotsOfAccount(w, document),
    convertedAt: document.created_at,
  });
  const pace = createPacer();
  // `importChats` returns the bots it dealt with. Adding those of this import also covers bots
  // without chats, and the set keeps a bot from being counted twice.
  for (const { botId } of bots.values()) botIds.add(botId);
  for (const botId of botIds) {
    // The loop waits between bots, so one may have been deleted since the set was built.
    if (!findBot(w, botId)) continue;
    archive.total_in_archive += countImportedMessages(w, botId);
    introduceChats(w, { botId, maker });
    publishBot(w, botId);
    await pace();
  }
  // `addAgents` has saved the same records with `true` as last argument. They are saved again
  // without it only after the chats are in.
  for (const [agent, { botId }] of bots)
    saveImportedAgent(w, agentKeyOf(document, agent, botId), botId);
  settleInterruptedImports(w, platform);
  return { archive, report };
}

function* addParts(
  w: Workspace,
  receiver: PartReceiver,
  agent: MigrationAgent,
  skills: JsonItem[],
  secrets: RedactionCounter,
): Generator<undefined> {
  importInstructions(w, receiver, agent);
  yield;
  yield* importCards(w, receiver, agent.passport.cards);
  yield* importSkills(w, receiver, skills, secrets);
  yield* importRoutines(w, receiver, agent.routines);
}

export interface ImportOptions {
  /**
   * Set if the user has only asked for news of earlier imports. Deleted and archived bots stay away
   * then.
   */
  isSync?: boolean;
  /** A bot that has been created from an agent without noting it. */
  createdBefore?: { botId: string; recordId: string };
}

/**
 * Creates the missing bots as long as there is room for them, and adds what is new to all of them.
 */
function* addAgents(
  w: Workspace,
  received: ReceivedImport,
  { isSync = false, createdBefore }: ImportOptions,
  bots: ReceivingBots,
  secrets: RedactionCounter,
): Generator<void> {
  const { document, skills } = received;
  const { platform } = document.source;
  const maker = slugify(PLATFORM_LABELS[platform]);
  const defaults = readBotDefaults(w);
  const addSchedules = readOriginalSchedules(document);
  const knownBots = yield* findKnownBots(w, received);
  const { botId: createdId = '', recordId } = createdBefore ?? {};
  // Only the first agent with this record id is taken. The bot made earlier is linked to it if no
  // other bot is known for the agent, the bot still exists and it is not yet noted as imported.
  const created = document.agents.find((agent) => getRecordId(platform, agent) === recordId);
  if (created && !knownBots.has(created) && findBot(w, createdId) && !isImported(w, createdId)) {
    notePresentTexts(w.db, { accountId: w.accountId, botId: createdId });
    knownBots.set(created, createdId);
  }
  let isFull = false;
  /** Agents with the same id at one account are the same. */
  const createdIds = new Map<string, string>();
  for (const [index, agent] of document.agents.entries()) {
    // A bot created in this run wins over an earlier one. If two agents share an id and the export
    // names its account, the first creates the bot and the second adds its parts to it.
    const knownId = createdIds.get(agent.source_agent_id) ?? knownBots.get(agent);
    let botId = knownId && findBot(w, knownId) ? knownId : undefined;
    if (!botId) {
      // During a sync, only agents whose known bot is gone are passed over. An agent without a
      // known bot still gets a new one.
      if (knownId && isSync) continue;
      // Once set, this stays set for the rest of the loop. Later agents with an existing bot still
      // receive their parts, since only the creation of bots is barred.
      isFull ||= defaults.botCount >= getLimits(w).maxBots;
      if (isFull) continue;
      // The bot is created with an empty `soul`. Its instructions follow in `addParts`.
      botId = importAgent(w, { ...agent, soul: '' }, defaults).id;
      if (knownId) forgetDeletedBot(w, knownId);
      if (namesAccount(document)) createdIds.set(agent.source_agent_id, botId);
    }
    saveImportedAgent(w, agentKeyOf(document, agent, botId), botId, true);
    const contents = createImportContents();
    // Groups the names by kind: entries A and B of the same kind become the list A, B in that
    // kind's `shortened`. The list is missing, not empty, if nothing was shortened.
    for (const { kind, name } of agent.shortened ?? []) {
      contents[kind].shortened ??= [];
      contents[kind].shortened.push(name);
    }
    // Registered before the parts are added, so the agent is in the map even if its bot disappears
    // halfway.
    bots.set(agent, { botId, contents });
    const scheduled = addSchedules(agent);
    if (isSync) yield* disableRefusedCards(w, botId, scheduled.passport.cards);
    const receiver = { botId, maker, contents };
    // `skills` runs parallel to `document.agents`, so the index has to be the agent's place in the
    // document, also after skipped agents.
    const parts = addParts(w, receiver, scheduled, skills[index] ?? [], secrets);
    yield* whileBotExists(w, botId, parts);
    yield;
  }
  if (isSync) return;
  // An import that shows no bot would seem to have failed.
  const botIds = [...bots.values()].map(({ botId }) => botId);
  if (botIds.length === 0 && isFull) requireBelowLimit(w, 'maxBots', defaults.botCount);
  // One bot that is not archived is enough to leave the others archived. With no bots the
  // condition is true as well, but the loop then has nothing to do.
  if (botIds.every((id) => isArchived(w, id))) for (const id of botIds) unarchiveBot(w, id);
}

/**
 * Adds what is new in an export. A request that is sent again after a broken connection has the same
 * `requestId`, and gets the same answer.
 */
export const runImport = (
  w: Workspace,
  received: ReceivedImport,
  requestId = '',
  options: ImportOptions = {},
) =>
  withImportLock(w, async (): Promise<ImportAnswer> => {
    const earlier = w.db.first<{ answer: string }>(
      'SELECT answer FROM imports WHERE accountId = ? AND id = ?',
      ...[w.accountId, requestId],
    );
    // Requests without an id are stored under an empty one, so this check keeps them from getting
    // each other's answers.
    if (earlier && requestId) return JSON.parse(earlier.answer);
    const { document } = received;
    const secrets = createRedactionCounter();
    const bots: ReceivingBots = new Map();
    await runInSteps(w.db, addAgents(w, received, options, bots, secrets));
    const pace = createPacer();
    for (const { botId } of bots.values()) {
      if (findBot(w, botId)) publishBot(w, botId);
      await pace();
    }
    const { archive, report } = await importHistory(w, received, bots);
    // Bots deleted in the meantime drop out here, once for all lists, which keeps `bots` and
    // `contents` in the same order. A bot shared by two agents appears twice, each time with that
    // agent's contents.
    const present = [...bots].flatMap(([agent, { botId, contents }]) => {
      const bot = findBot(w, botId);
      return bot ? [{ agent, id: botId, name: bot.settings.name, contents }] : [];
    });
    // Cards are counted from the document: if `enabled` is true, false and false on three cards,
    // `passport_skipped` is 2.
    const cards = present.flatMap(({ agent }) => agent.passport.cards);
    const answer: ImportAnswer = {
      bots: present.map(({ agent: { source_agent_id }, id, name }) => ({
        id,
        name,
        source_agent_id,
      })),
      contents: present.map(({ contents }) => contents),
      passport_saved: present.reduce((sum, { contents }) => sum + contents.memories.stored, 0),
      passport_skipped: cards.filter(({ enabled }) => !enabled).length,
      archive,
      redaction_report: mergeRedactionReports(document.redaction_report, secrets.report(), report),
    };
    // Deleting and inserting belong together: if the insert fails, the previous answer stays.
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

/**
 * Lists the agents with the latest sync first. Agents that share a bot each show the message count
 * of the whole bot.
 */
export const listImportedAgents = (w: Workspace): ImportRecord[] =>
  w.db
    .all<{ platform: ImportRecord['platform']; agentId: string; botId: string; syncedAt: number }>(
      `SELECT platform, agentId, botId, syncedAt FROM ${presentAgents}
        WHERE importedAgents.accountId = ? ORDER BY syncedAt DESC`,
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
