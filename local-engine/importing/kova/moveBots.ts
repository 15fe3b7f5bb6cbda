/*
 * Copies a bot's memory cards, schedules and chats out of a source folder into an existing bot of
 * the workspace, and later fetches chats again. A first move starts from a sealed plan that names
 * the folder, writes cards and schedules in steps, then imports the chats. A sync needs no plan,
 * because it starts from the record that the move saved for the bot. Both run under the import
 * lock and share that record, so it has to be read again after steps that may have changed it.
 */
import { createImportContents } from '../../../src/engine/migration/importContents';
import type { ArchiveCounts } from '../../../src/engine/migration/ledger';
import type { MigrationAgent, PassportCard } from '../../../src/engine/migration/migrationDocument';
import { redactImportValue } from '../../../src/engine/migration/redaction';
import { runInSteps } from '../../base/database/runInSteps';
import { asFields, type Fields, getText } from '../../base/http/input';
import { hashOf } from '../../base/ids';
import type { Workspace } from '../../context';
import { publishBot, requireBot } from '../../workspaces/bots/bots';
import { importChats } from '../importChats';
import {
  type AgentKey,
  countImportedMessages,
  saveImportedAgent,
  unarchiveBot,
} from '../importedAgents';
import { importCards } from '../importedCards';
import { withImportLock } from '../importLock';
import { importRoutines } from '../importRoutines';
import { introduceChats } from '../introduceChats';
import { settleInterruptedImports } from '../reportInterruptedImports';
import { importLinks } from './importLinks';
import {
  addWaitingRoutine,
  describeMovedBot,
  findMovedBot,
  type MovedBot,
  requireMovedBot,
  saveMovedBot,
} from './movedBots';
import { createMissingBotsError, type MovePlan } from './previewMove';
import { openToken } from './sealedToken';
import {
  countSourceChats,
  readSourceAgent,
  readSourceBot,
  readSourceChats,
  type SourceBot,
  sourceAgentKey,
} from './sourceBots';
import { openSource, type SourceFolder } from './sourceFolder';

const MAKER = 'kova';

/**
 * The migration id is itself the plan: without its prefix it is a sealed token, so "mig_abc" opens
 * the token "abc". A token that cannot be opened ends in the missing-bots error. The fields of an
 * opened plan are cast, not checked.
 */
function readPlan(w: Workspace, migrationId: string): MovePlan {
  const plan = openToken(w, 'move', migrationId.replace(/^mig_/, ''));
  if (!plan) throw createMissingBotsError();
  return plan as unknown as MovePlan;
}

/**
 * Looks the id up in the listing of the bots folder first, so an id that is not listed there never
 * becomes part of a read. An unlisted bot and one that yields no data give the same error.
 */
async function findSourceBot(source: SourceFolder, id: string): Promise<SourceBot> {
  const isThere = (await source.list('bots')).includes(id);
  const bot = isThere && (await readSourceBot(source, id));
  if (!bot) throw createMissingBotsError();
  return bot;
}

/**
 * Returns from which agent of Kova a bot is created, so that a repeated import does not create it
 * twice.
 */
export function readOrigin(w: Workspace, value: unknown): AgentKey | null {
  const origin = asFields(value);
  const agentId = getText(origin, 'source_agent_id');
  // A bot that was not created from a source agent gets null here, before the plan is read, so it
  // needs no valid migration id. With an agent id, a bad migration id throws.
  if (!agentId) return null;
  const { owner } = readPlan(w, getText(origin, 'migration_id'));
  return { platform: 'openkova_local', owner, agentId };
}

/**
 * The last stage of both a move and a sync. The bot must already exist, and the chats are stored
 * before the count, the introduction and the publishing that build on them.
 */
async function importHistory(
  w: Workspace,
  source: SourceFolder,
  { bot, botId, hasDays }: { bot: SourceBot; botId: string; hasDays: boolean },
) {
  const chats = await readSourceChats(w, source, bot, hasDays);
  const owner = { botId, maker: 'Kova' };
  const { archive } = await importChats(
    w,
    chats.map((chat) => ({ owner, agentId: bot.id, chat })),
  );
  // Counted after the import, so the total covers what the bot holds now, including messages from
  // earlier runs, and not just this run.
  archive.total_in_archive = countImportedMessages(w, botId);
  introduceChats(w, owner);
  publishBot(w, botId);
  saveImportedAgent(w, sourceAgentKey(source, bot.id), botId);
  settleInterruptedImports(w, 'openkova_local');
  // Chats that are present in the source but could not be read show up as a difference: 12 counted
  // and 10 read gives 2 unreadable.
  return {
    archive,
    scanned: chats.length,
    unreadable: countSourceChats(bot, hasDays) - chats.length,
  };
}

/**
 * botId is the receiving bot in this workspace, while sourceId is the bot's id in the source
 * folder. The two are not interchangeable.
 */
interface MoveOptions {
  migrationId: string;
  botId: string;
  sourceId: string;
  /**
   * The user's choice for each memory card: the key is the id of the card, and true means that
   * the bot gets it.
   */
  toggles: Fields;
}

/** Moves the memory and the schedules of a bot. */
function* moveParts(
  w: Workspace,
  source: SourceFolder,
  agent: MigrationAgent,
  { migrationId, botId, sourceId, toggles }: MoveOptions,
): Generator<undefined> {
  const plan = readPlan(w, migrationId);
  const before = findMovedBot(w, botId);
  // The hash tells whether this is the same migration run again. If so, its card count continues:
  // 3 saved before and 2 now makes 5. Another migration starts from 0.
  const lastMove = { id: hashOf(migrationId), savedCards: 0 };
  if (before?.lastMove?.id === lastMove.id) lastMove.savedCards = before.lastMove.savedCards;
  if (plan.returnsArchived) unarchiveBot(w, botId);
  saveImportedAgent(w, sourceAgentKey(source, sourceId), botId, true);
  // The spread comes first, so a bot moved before keeps its stage and waiting schedules while the
  // folder details are replaced. Once hasDays has been true, a later plan without days does not
  // reset it.
  saveMovedBot(w, botId, {
    ...(before ?? { stage: 'imported_paused', waiting: [], lastMove }),
    folder: source.root,
    folderId: source.id,
    sourceId,
    hasDays: plan.hasDays || before?.hasDays === true,
  });
  // Ends the first step. The record exists from here on, which the requireMovedBot call at the end
  // depends on.
  yield;
  // The user has switched each card on or off, also those that the bot has received before.
  const cards = agent.passport.cards.map(
    (card): PassportCard => ({
      ...card,
      enabled: toggles[card.id] === true,
      diff_state: 'unchanged',
    }),
  );
  // The importers receive this one object, and its contents collect what they store. The number of
  // stored memories is therefore read only after importCards has finished.
  const receiver = { botId, maker: MAKER, contents: createImportContents() };
  yield* importCards(w, receiver, cards);
  yield* importRoutines(w, receiver, agent.routines, (id) => addWaitingRoutine(w, botId, id));
  lastMove.savedCards += receiver.contents.memories.stored;
  const links = importLinks(w, source, { id: sourceId, botId, before });
  // Reads the record again instead of reusing the earlier copy, because importing the schedules
  // may have added waiting ones that the old copy would overwrite.
  saveMovedBot(w, botId, { ...requireMovedBot(w, botId), lastMove, links });
}

/**
 * Gives a bot the memory, chats and schedules that it had in Kova, Tolva's predecessor. The
 * schedules are paused. Moving the bot again adds what is new.
 */
export const moveBot = (w: Workspace, options: MoveOptions) =>
  withImportLock(w, async () => {
    // The plan, the receiving bot, the folder and the source bot are all checked before the first
    // write, so a wrong id leaves the bot untouched.
    const { migrationId, botId, sourceId } = options;
    const plan = readPlan(w, migrationId);
    requireBot(w, botId);
    const source = await openSource(w, plan.folder);
    const bot = await findSourceBot(source, sourceId);
    // Redaction comes before moveParts, so the cards and schedules that get stored are taken from
    // the redacted value.
    const { value: agent } = redactImportValue(await readSourceAgent(source, bot, true), 'memory');
    await runInSteps(w.db, moveParts(w, source, agent, options));
    const history = await importHistory(w, source, { bot, botId, hasDays: plan.hasDays });
    const moved = requireMovedBot(w, botId);
    return {
      bot_id: botId,
      archive: history.archive,
      unreadable_chats: history.unreadable,
      passport_saved: moved.lastMove?.savedCards ?? 0,
      shadow_cutover: describeMovedBot(w, moved),
    };
  });

interface SyncAnswer {
  bot_id: string;
  source_bot_id: string;
  threads_scanned: number;
  archive: ArchiveCounts;
  shadow_cutover: object;
}

/** Adds the messages that are new in Kova, Tolva's predecessor, since the bot was moved. */
export const syncMovedBot = (w: Workspace, botId: string, folder: string) =>
  withImportLock(w, async (): Promise<SyncAnswer> => {
    // An empty folder falls back to the one in the record. A folder given here serves this run
    // alone, as it is not written back.
    const { folder: known, sourceId, hasDays } = requireMovedBot(w, botId);
    const source = await openSource(w, folder || known);
    const bot = await findSourceBot(source, sourceId);
    saveImportedAgent(w, sourceAgentKey(source, sourceId), botId, true);
    const { archive, scanned } = await importHistory(w, source, { bot, botId, hasDays });
    // Built from a fresh read after the history import, so changes made to the record meanwhile
    // survive this save.
    const moved: MovedBot = { ...requireMovedBot(w, botId), syncedAt: w.clock.now() };
    // Only a bot still in the first stage moves on. One that is already in another stage keeps it,
    // however often it is synced.
    if (moved.stage === 'imported_paused') moved.stage = 'synced_delta';
    saveMovedBot(w, botId, moved);
    return {
      bot_id: botId,
      source_bot_id: sourceId,
      threads_scanned: scanned,
      archive,
      shadow_cutover: describeMovedBot(w, moved),
    };
  });
