import type { ArchiveCounts } from '../../../src/engine/migration/ledger';
import type { ImportedRoutine } from '../../../src/engine/migration/migrationDocument';
import { redactImportValue } from '../../../src/engine/migration/redaction';
import { asFields, asRecords, type Fields, getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { publishBot, requireBot } from '../../workspaces/bots/bots';
import { importRoutines } from '../importAgent';
import { importChats } from '../importChats';
import {
  type AgentKey,
  countImportedMessages,
  findImportedBot,
  saveImportedAgent,
  unarchiveBot,
} from '../importedAgents';
import { withImportLock } from '../importLock';
import { importTeamLinks } from '../importTeamLinks';
import { introduceChats } from '../introduceChats';
import { settleInterruptedImports } from '../reportInterruptedImports';
import { addMissingHeadings, writeStartingMemory } from '../startingMemory';
import {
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

function readPlan(w: Workspace, migrationId: string): MovePlan {
  const plan = openToken(w, 'move', migrationId.replace(/^mig_/, ''));
  if (!plan) throw createMissingBotsError();
  return plan as unknown as MovePlan;
}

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
  if (!agentId) return null;
  const { owner } = readPlan(w, getText(origin, 'migration_id'));
  return { platform: 'openkova_local', owner, agentId };
}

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
  archive.total_in_archive = countImportedMessages(w, botId);
  introduceChats(w, owner);
  publishBot(w, botId);
  saveImportedAgent(w, sourceAgentKey(source, bot.id), botId);
  settleInterruptedImports(w, 'openkova_local');
  return {
    archive,
    scanned: chats.length,
    unreadable: countSourceChats(bot, hasDays) - chats.length,
  };
}

/** Adds to the team memory which bots delegate work to which, as soon as both have moved. */
function importDelegations(w: Workspace, source: SourceFolder): void {
  const links = asRecords(source.manifest.delegations);
  const delegations = links.map((one) => ({
    from_source_agent_id: getText(one, 'from'),
    to_source_agent_id: getText(one, 'to'),
    label: getText(one, 'label'),
  }));
  const ids = delegations.flatMap((one) => [one.from_source_agent_id, one.to_source_agent_id]);
  const bots = [...new Set(ids)].map((id) => ({
    id: findImportedBot(w, sourceAgentKey(source, id)),
  }));
  importTeamLinks(w, redactImportValue({ team_graph: { delegations }, bots }).value);
}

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

/**
 * Gives a bot the memory, chats and schedules that it had in Kova, Tolva's predecessor. The
 * schedules are paused. Moving the bot again adds what is new.
 */
export const moveBot = (w: Workspace, { migrationId, botId, sourceId, toggles }: MoveOptions) =>
  withImportLock(w, async () => {
    const plan = readPlan(w, migrationId);
    requireBot(w, botId);
    const source = await openSource(w, plan.folder);
    const bot = await findSourceBot(source, sourceId);
    const { value: agent } = redactImportValue(await readSourceAgent(source, bot, plan), 'memory');
    const cards = agent.passport.cards.filter(({ id }) => toggles[id] === true);
    w.db.transaction(() => {
      const before = findMovedBot(w, botId);
      const known = before?.routines ?? [];
      const isFresh = ({ key }: ImportedRoutine) => !known.includes(key);
      unarchiveBot(w, botId);
      addMissingHeadings(w, botId, agent.passport.cards);
      writeStartingMemory(w, botId, cards, MAKER);
      const brought = importRoutines(w, botId, agent.routines.filter(isFresh), MAKER);
      saveImportedAgent(w, sourceAgentKey(source, sourceId), botId, true);
      const isNew = !before || (before.stage === 'active_in_tolva' && brought.length > 0);
      saveMovedBot(w, botId, {
        ...(isNew ? { stage: 'imported_paused' as const } : before),
        folder: source.root,
        folderId: source.id,
        sourceId,
        hasDays: plan.hasDays || before?.hasDays === true,
        routines: agent.routines.map(({ key }) => key),
        waiting: [...(before?.waiting ?? []), ...brought.map(({ id }) => id)],
      });
    });
    importDelegations(w, source);
    const history = await importHistory(w, source, { bot, botId, hasDays: plan.hasDays });
    return {
      bot_id: botId,
      archive: history.archive,
      unreadable_chats: history.unreadable,
      passport_saved: cards.length,
      shadow_cutover: describeMovedBot(w, requireMovedBot(w, botId)),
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
    const { folder: known, sourceId, hasDays } = requireMovedBot(w, botId);
    const source = await openSource(w, folder || known);
    const bot = await findSourceBot(source, sourceId);
    saveImportedAgent(w, sourceAgentKey(source, sourceId), botId, true);
    const { archive, scanned } = await importHistory(w, source, { bot, botId, hasDays });
    const moved: MovedBot = { ...requireMovedBot(w, botId), syncedAt: w.clock.now() };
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
