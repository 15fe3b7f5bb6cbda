/*
 * Brings a bot from the source folder to one that exists here, and later adds the messages that
 * came since. The plan that previewMove sealed comes back as the migration id and tells which
 * folder and options apply, while the contents are read anew. moveBot saves memory, routines and
 * the move record in one transaction, then brings team links and chats. syncMoved needs that
 * record and repeats only the chats. Both go through inTurn.
 */
import type { ImportedRoutine } from '../../../src/engine/migration/document';
import type { ArchiveCounts } from '../../../src/engine/migration/ledger';
import { redactImportValue } from '../../../src/engine/migration/redaction';
import { asFields, type Fields, recordsIn, textIn } from '../../base/http/input';
import type { Workspace } from '../../context';
import { findBot, publishBot } from '../../homes/bots/bots';
import { bringRoutines } from '../bringAgent';
import { bringChats } from '../bringChats';
import { bringTeam } from '../bringTeam';
import { type AgentKey, countStored, findImported, noteImported, wakeBot } from '../importedAgents';
import { inTurn } from '../inTurn';
import { introduceChats } from '../introduceChats';
import { writeStartingMemory } from '../startingMemory';
import { describeMoved, findMoved, type MovedBot, needMoved, saveMoved } from './movedBots';
import { goneFromSource, type MovePlan } from './previewMove';
import { openNote } from './sealedNote';
import {
  countSourceChats,
  keyInSource,
  readSourceAgent,
  readSourceBot,
  readSourceChats,
  type SourceBot,
  schedulesOf,
} from './sourceBots';
import { openSource, type SourceFolder } from './sourceFolder';

const MAKER = 'kova';

function openPlan(w: Workspace, migrationId: string): MovePlan {
  // The id is mig_ followed by the sealed note. One that does not open, or was sealed as a vault
  // note, gives null and is refused like a bot that is gone.
  const plan = openNote(w, 'move', migrationId.replace(/^mig_/, ''));
  if (!plan) throw goneFromSource();
  return plan as unknown as MovePlan;
}

async function findSourceBot(source: SourceFolder, id: string): Promise<SourceBot> {
  // The id becomes part of a path only after it was found among the names in the folder, so one
  // with a slash in it gets no further.
  const isThere = (await source.list('bots')).includes(id);
  const bot = isThere && (await readSourceBot(source, id));
  if (!bot) throw goneFromSource();
  return bot;
}

/** Which agent a bot of a package is made for, so that one that comes again is not made twice. */
export function originOf(w: Workspace, value: unknown): AgentKey | null {
  const origin = asFields(value);
  const agentId = textIn(origin, 'source_agent_id');
  if (!agentId) return null;
  // The owner comes from the sealed plan and not from the value passed in. A migration id that
  // does not open throws here instead of giving null.
  const { owner } = openPlan(w, textIn(origin, 'migration_id'));
  return { platform: 'openkova_local', owner, agentId };
}

async function bringHistory(
  w: Workspace,
  source: SourceFolder,
  { bot, botId, hasDays }: { bot: SourceBot; botId: string; hasDays: boolean },
) {
  const chats = await readSourceChats(w, source, bot, hasDays);
  const owner = { botId, maker: 'Kova' };
  const { archive } = await bringChats(
    w,
    chats.map((chat) => ({ owner, agentId: bot.id, chat })),
  );
  // Counted after bringChats, so that the total is taken from what is stored by then.
  archive.total_in_archive = countStored(w, botId);
  introduceChats(w, owner);
  publishBot(w, botId);
  // Unreadable is what the file names promise less what could be read: 10 chat files and the days
  // make 11, and 9 read leave 2.
  return {
    archive,
    scanned: chats.length,
    unreadable: countSourceChats(bot, hasDays) - chats.length,
  };
}

/** Tells all bots who hands work to whom, as soon as both of them are here. */
function joinTeam(w: Workspace, source: SourceFolder): void {
  const links = recordsIn(source.head.delegations);
  const delegations = links.map((one) => ({
    from_source_agent_id: textIn(one, 'from'),
    to_source_agent_id: textIn(one, 'to'),
    label: textIn(one, 'label'),
  }));
  const ids = delegations.flatMap((one) => [one.from_source_agent_id, one.to_source_agent_id]);
  // The Set looks up each end once: links from a to b and from a to c ask for a, b and c.
  const bots = [...new Set(ids)].map((id) => ({ id: findImported(w, keyInSource(source, id)) }));
  bringTeam(w, redactImportValue({ team_graph: { delegations }, bots }).value);
}

interface Move {
  migrationId: string;
  botId: string;
  sourceId: string;
  /** Whether the bot keeps each memory card, by the card's id. */
  toggles: Fields;
}

/** Gives a bot what its predecessor knew, its chats, and its schedules, which wait. Doing it again
 * adds what is new. */
export const moveBot = (w: Workspace, { migrationId, botId, sourceId, toggles }: Move) =>
  inTurn(w, async () => {
    const plan = openPlan(w, migrationId);
    findBot(w, botId);
    const source = await openSource(w, plan.folder);
    const bot = await findSourceBot(source, sourceId);
    // Everything needed from the source is read before the transaction, whose callback is
    // synchronous and cannot wait for files.
    const { value: agent } = redactImportValue(await readSourceAgent(source, bot, plan), 'memory');
    // Only a toggle that is exactly true keeps a card; a missing one drops it.
    const cards = agent.passport.cards.filter(({ id }) => toggles[id] === true);
    w.db.transaction(() => {
      const before = findMoved(w, botId);
      const known = before?.routines ?? [];
      const isFresh = ({ key }: ImportedRoutine) => !known.includes(key);
      // With r1 and r2 known and r1, r2 and r3 in the source, only r3 is brought.
      const fresh = schedulesOf(agent).filter(isFresh);
      // They stay as one note, which is left alone as long as it is complete.
      const events = agent.routines.filter((one) => one.trigger_kind !== 'schedule');
      // One new event routine passes all of them on again, since a note with the new one alone
      // would lack the rest.
      const noted = events.some(isFresh) ? events : [];
      wakeBot(w, botId);
      writeStartingMemory(w, botId, cards, MAKER);
      const brought = bringRoutines(w, botId, [...fresh, ...noted], MAKER);
      noteImported(w, keyInSource(source, sourceId), botId);
      // New routines put an active bot back to imported_paused, because they wait for the user's
      // yes. If none came, it stays active.
      const isNew = !before || (before.stage === 'active_in_tolva' && brought.length > 0);
      // The spread stands first so that the fields below it win. A new start drops mode, syncedAt
      // and activatedAt. The waiting list grows, so a with b brought gives a and b, and hasDays
      // stays true once it was.
      saveMoved(w, botId, {
        ...(isNew ? { stage: 'imported_paused' as const } : before),
        folder: source.root,
        folderId: source.id,
        sourceId,
        hasDays: plan.hasDays || before?.hasDays === true,
        routines: agent.routines.map(({ key }) => key),
        waiting: [...(before?.waiting ?? []), ...brought.map(({ id }) => id)],
      });
    });
    joinTeam(w, source);
    // If this fails, the move record is already saved, so syncMoved can still fetch the chats.
    const history = await bringHistory(w, source, { bot, botId, hasDays: plan.hasDays });
    return {
      bot_id: botId,
      archive: history.archive,
      unreadable_chats: history.unreadable,
      passport_saved: cards.length,
      shadow_cutover: describeMoved(w, needMoved(w, botId)),
    };
  });

interface SyncAnswer {
  bot_id: string;
  source_bot_id: string;
  threads_scanned: number;
  archive: ArchiveCounts;
  shadow_cutover: object;
}

/** Adds the messages that have come since. */
export const syncMoved = (w: Workspace, botId: string, folder: string) =>
  inTurn(w, async (): Promise<SyncAnswer> => {
    const { folder: known, sourceId, hasDays } = needMoved(w, botId);
    // An empty folder falls back to the one noted at the move.
    const source = await openSource(w, folder || known);
    const bot = await findSourceBot(source, sourceId);
    const { archive, scanned } = await bringHistory(w, source, { bot, botId, hasDays });
    noteImported(w, keyInSource(source, sourceId), botId);
    // Read again after the waits above, so that an activation saved meanwhile is not overwritten
    // by the older record.
    const moved: MovedBot = { ...needMoved(w, botId), syncedAt: w.clock.now() };
    // Only the first stage advances; a bot that is active stays so after a sync.
    if (moved.stage === 'imported_paused') moved.stage = 'synced_delta';
    saveMoved(w, botId, moved);
    return {
      bot_id: botId,
      source_bot_id: sourceId,
      threads_scanned: scanned,
      archive,
      shadow_cutover: describeMoved(w, moved),
    };
  });
