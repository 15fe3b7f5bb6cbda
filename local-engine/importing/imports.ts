/*
 * Turns a received export into bots with memory and chats, and remembers the answer. One
 * transaction finds or makes a bot for each agent and writes its memory cards; the chats follow
 * outside it, since bringing them is asynchronous. The answer is then stored under the id of the
 * document, so that bringing the same export again can repeat it. A newer export can also add only
 * its chats to bots that exist, and the links between agents and bots serve as the list of earlier
 * imports.
 */
import {
  type MigrationAgent,
  type MigrationDocument,
  PLATFORM_LABELS,
} from '../../src/engine/migration/document';
import {
  type ArchiveCounts,
  type ImportRecord,
  recordIdOf,
} from '../../src/engine/migration/ledger';
import { mergeRedactionReports, type RedactionReport } from '../../src/engine/migration/redaction';
import { slugify } from '../../src/engine/migration/text';
import type { Workspace } from '../context';
import { findBot, listBots, publishBot } from '../homes/bots/bots';
import { bringAgent, teachBot } from './bringAgent';
import { bringChats, type OwnedChat } from './bringChats';
import {
  type AgentKey,
  countStored,
  findImported,
  findOtherHalf,
  noteImported,
  wakeBot,
} from './importedAgents';
import { inTurn } from './inTurn';
import { introduceChats } from './introduceChats';
import type { Received } from './receiveImport';
import { writeStartingMemory } from './startingMemory';

/**
 * Also stored as JSON in the imports table and returned from there later, so rows already saved
 * keep the shape they were written with.
 */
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

/**
 * Two exports mean the same agent only if platform, owner and id all agree. The bot is found by
 * this key, so a change to any of its parts would make known agents look new.
 */
const keyOf = (document: MigrationDocument, { source_agent_id }: MigrationAgent): AgentKey => ({
  platform: document.source.platform,
  owner: ownerOf(document),
  agentId: source_agent_id,
});

async function bringHistory(
  w: Workspace,
  { document, chats }: Received,
  bots: Map<MigrationAgent, string>,
) {
  const maker = PLATFORM_LABELS[document.source.platform];
  // The threads of an agent are numbers that point into the list of received chats. A number
  // without a chat is dropped: with three chats, [0, 7] brings only the first.
  const owned = [...bots].flatMap(([{ source_agent_id: agentId, archive_threads }, botId]) =>
    (archive_threads as unknown[]).flatMap((number): OwnedChat[] => {
      const chat = chats[Number(number)];
      return chat ? [{ owner: { botId, maker }, agentId, chat }] : [];
    }),
  );
  // Exports begin with the newest chat.
  const { archive, report } = await bringChats(w, owned.reverse());
  // Several agents can lead to one bot. The set makes sure that its messages enter the total once,
  // and they are counted after the chats are stored, so the total includes the new ones.
  for (const botId of new Set(bots.values())) {
    archive.total_in_archive += countStored(w, botId);
    introduceChats(w, { botId, maker });
    publishBot(w, botId);
  }
  return { archive, report };
}

/** Makes the bots that are not here yet, and gives all of them what is new in this export. */
export const bringOver = (w: Workspace, received: Received, disabledCards: ReadonlySet<string>) =>
  inTurn(w, async (): Promise<ImportAnswer> => {
    const { document } = received;
    const maker = slugify(PLATFORM_LABELS[document.source.platform]);
    let [saved, skipped, hasNew] = [0, 0, false];
    // The callback must stay synchronous and cover all agents: if the third fails, the first two
    // leave no half-finished bots behind.
    const bots = w.db.transaction(
      () =>
        new Map(
          document.agents.map((agent) => {
            const key = keyOf(document, agent);
            const known = findImported(w, key);
            // Looked for only when the key is unknown. A bot found this way is taught what the
            // agent brings, one found by its key is not, and a new one is made only if both
            // searches fail.
            const half = known ? undefined : findOtherHalf(w, key, agent.name);
            if (half) teachBot(w, half, agent, maker);
            const botId = known ?? half ?? bringAgent(w, agent, maker).id;
            wakeBot(w, botId);
            const { cards } = agent.passport;
            // A card needs both consents. Of ten cards, with two disabled in the document and
            // another one in the list, seven are saved and three skipped.
            const wanted = cards.filter(({ id, enabled }) => enabled && !disabledCards.has(id));
            saved += wanted.length;
            skipped += cards.length - wanted.length;
            // Must stay a statement of its own. Inside the ||= below it would no longer run once
            // hasNew is true, and later agents would get no memory.
            const isTold = writeStartingMemory(w, botId, wanted, maker) > 0;
            hasNew ||= !known || isTold;
            noteImported(w, key, botId);
            return [agent, botId];
          }),
        ),
    );
    // Comes after the transaction, so that nothing is published that could still be rolled back.
    for (const botId of bots.values()) publishBot(w, botId);
    const { archive, report } = await bringHistory(w, received, bots);
    const earlier = w.db.first<{ answer: string }>(
      'SELECT answer FROM imports WHERE accountId = ? AND id = ?',
      ...[w.accountId, document.migration_id],
    );
    // Who brings it again may have chosen other notes.
    const chosen = { passport_saved: saved, passport_skipped: skipped };
    // The earlier answer is repeated only if there was no new bot, memory or message. Otherwise
    // its numbers would hide what this import has done.
    if (earlier && !hasNew && archive.added + archive.updated === 0) {
      return { ...JSON.parse(earlier.answer), ...chosen };
    }
    const answer: ImportAnswer = {
      bots: [...bots.values()].map((id) => ({ id, name: findBot(w, id).settings.name })),
      ...chosen,
      archive,
      redaction_report: mergeRedactionReports(document.redaction_report, report),
    };
    // Keeps one answer for each account and document; a later import of the same document replaces
    // it.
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
      // The bot that the caller names comes first, then the one linked to the agent. An agent with
      // neither is left out, so this never makes a bot.
      const known = meant || findImported(w, keyOf(document, agent));
      return known ? [[agent, known]] : [];
    });
    // Links the agent to the bot under its present key, so that later imports find it without the
    // old record.
    for (const [agent, known] of bots) noteImported(w, keyOf(document, agent), known);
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
