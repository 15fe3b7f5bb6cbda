import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { ModelSelection } from '../../wire';
import { sayBot } from '../seed/sayFirst';
import { limitsOf, needRoomFor } from '../settings/limits';
import { pageOfMessages } from '../threads/messages';
import {
  countThreads,
  createThread,
  describeThread,
  findThread,
  listThreads,
  type Thread,
  threadsInFolders,
  waitingThreads,
} from '../threads/threads';

export interface Project {
  id: string;
  name: string;
  emoji?: string;
}

/** What is set up for a bot, as the client reads it. */
export interface BotSettings {
  name: string;
  title?: string;
  description?: string;
  /** What the user tells it for all its conversations. Long, so pages ask for it by itself. */
  instructions?: string;
  color?: string;
  defaultBot?: boolean;
  chiefOfStaff?: boolean;
  hidden?: boolean;
  modelSelection: ModelSelection;
  fallback?: ModelSelection[];
  approvalMode?: string;
  autoApprove?: boolean;
  computer?: string | null;
  browser?: boolean;
  mcpServers?: string[] | null;
  projects?: Project[];
  liveVoice?: string | null;
  liveOverride?: Record<string, unknown> | null;
  /** Whether an open page reads its answers aloud. */
  speakReplies?: boolean;
  /** Whether it may answer with a voice note; only `false` forbids it. */
  voiceNotes?: boolean;
  /** Null: as for all bots. */
  voiceNoteEveryReply?: boolean | null;
  voicePlaybackRate?: number | null;
}

export interface Bot {
  id: string;
  /** The thread in which the bot is at home. */
  threadId: string;
  settings: BotSettings;
}

interface BotRow {
  id: string;
  threadId: string;
  record: string;
}

const LISTED_THREADS = 40;

const readBot = ({ record, ...row }: BotRow): Bot => ({ ...row, settings: JSON.parse(record) });

/** Nothing for a bot that is gone. */
export function lookUpBot(w: Workspace, id: string): Bot | undefined {
  const row = w.db.first<BotRow>(
    'SELECT id, threadId, record FROM bots WHERE id = ? AND accountId = ?',
    id,
    w.accountId,
  );
  return row && readBot(row);
}

export function findBot(w: Workspace, id: string): Bot {
  const bot = lookUpBot(w, id);
  if (!bot) throw notFound('bot');
  return bot;
}

/** Nothing wakes an archived bot but its owner. */
export const isArchived = (w: Workspace, id: string): boolean =>
  findBot(w, id).settings.hidden === true;

export const listBots = (w: Workspace): Bot[] =>
  w.db
    .all<BotRow>(
      'SELECT id, threadId, record FROM bots WHERE accountId = ? ORDER BY place',
      w.accountId,
    )
    .map(readBot);

/** The bot that watches over the others. */
export function findMainBot(w: Workspace): Bot | undefined {
  const bots = listBots(w).filter(({ settings }) => !settings.hidden);
  return (
    bots.find(({ settings }) => settings.chiefOfStaff) ??
    bots.find(({ settings }) => settings.defaultBot)
  );
}

export function needRoomForBot(w: Workspace): void {
  const isCounted = ({ settings }: Bot) => !(settings.hidden && limitsOf(w).excludeArchivedBots);
  needRoomFor(w, 'maxBots', listBots(w).filter(isCounted).length);
}

/** A new bot comes with its main thread. */
export function createBot(w: Workspace, settings: BotSettings): Bot {
  return w.db.transaction(() => {
    const id = newId();
    w.db.run(
      `INSERT INTO bots (id, accountId, place, threadId, record)
        SELECT ?, ?, COALESCE(MAX(place), 0) + 1, '', ? FROM bots WHERE accountId = ?`,
      id,
      w.accountId,
      JSON.stringify(settings),
      w.accountId,
    );
    const main = createThread(w, { botId: id, title: 'Main' });
    w.db.run('UPDATE bots SET threadId = ? WHERE id = ?', main.id, id);
    return findBot(w, id);
  });
}

export function changeBot(w: Workspace, id: string, change: Partial<BotSettings>): Bot {
  const settings = { ...findBot(w, id).settings, ...change };
  w.db.run('UPDATE bots SET record = ? WHERE id = ?', JSON.stringify(settings), id);
  publishBot(w, id);
  return findBot(w, id);
}

/** One frame goes to all pages of an account, and each picks the words of its language. */
function sayRole(settings: BotSettings) {
  const [en, ru] = (['en', 'ru'] as const).map((language) => {
    const { title, description } = sayBot(language, settings);
    return description || title;
  });
  return { description: en, ...(en !== ru && { descriptions: { en, ru } }) };
}

function describeBot(
  w: Workspace,
  bot: Bot,
  threads: Thread[],
  waiting: ReturnType<typeof waitingThreads>,
) {
  const running = w.turns.ofBot(bot.id);
  const turn = w.turns.of(bot.threadId);
  const { instructions: _, ...settings } = bot.settings;
  return {
    // All of them, which a client could not tell from a list that it was not sent.
    mcpServers: null,
    ...settings,
    ...sayRole(settings),
    ...w.upstairs.describeShared(w, bot.id),
    id: bot.id,
    threadId: bot.threadId,
    busy: turn !== undefined,
    ...(turn && { activity: 'working', turnStartedAt: turn.startedAt }),
    ...(turn?.isWaitingForTeammates && { waitingForTeammates: true }),
    threadCounts: {
      ...countThreads(w, bot.id),
      settled: 0,
      settledMore: 0,
      runs: running.filter((other) => other.threadId !== bot.threadId).length,
    },
    tasks: threads.map((thread) => describeThread(w, thread, waiting)),
  };
}

/** The threads a bot shows without being asked: its main one, the last touched, and every other
 * one that runs or waits for the user. */
function listedThreads(
  w: Workspace,
  bot: Bot,
  waiting: ReturnType<typeof waitingThreads>,
): Thread[] {
  const recent = listThreads(w, bot.id, { state: 'open', limit: LISTED_THREADS });
  const known = new Set(recent.map((thread) => thread.id));
  const busy = w.turns.ofBot(bot.id).map((turn) => turn.threadId);
  const asking = [...waiting].filter(([, botId]) => botId === bot.id).map(([id]) => id);
  const filed = bot.settings.projects?.length ? threadsInFolders(w, bot.id) : [];
  const others = new Set(
    [bot.threadId, ...busy, ...asking, ...filed].filter((id) => !known.has(id)),
  );
  return [...recent, ...[...others].map((id) => findThread(w, id))];
}

/** Every bot with its threads and the last messages of its main thread. The bots used last carry
 * `messages` of them, the others `tail`. */
export function describeBots(w: Workspace, messages: number, tail: number) {
  const waiting = waitingThreads(w);
  const bots = listBots(w);
  const lastUsed = new Set(
    bots
      .map((bot) => ({ id: bot.id, at: findThread(w, bot.threadId).lastAt }))
      .sort((one, other) => other.at - one.at)
      .slice(0, 5)
      .map(({ id }) => id),
  );
  return bots.map((bot) => ({
    ...describeBot(w, bot, listedThreads(w, bot, waiting), waiting),
    ...pageOfMessages(w, bot.threadId, lastUsed.has(bot.id) ? messages : tail),
  }));
}

/** Tells every open page how a bot stands now, with its listed threads in their order; the one that has
 * changed is told in any case. */
export function publishBot(w: Workspace, id: string, threadId?: string): void {
  w.db.afterCommit(() => {
    const bot = findBot(w, id);
    const waiting = waitingThreads(w);
    const threads = listedThreads(w, bot, waiting);
    const isListed = !threadId || threads.some((thread) => thread.id === threadId);
    const told = isListed ? threads : [...threads, findThread(w, threadId)];
    w.events.publish(w.accountId, {
      kind: 'bot',
      bot: describeBot(w, bot, told, waiting),
      tasksPartial: false,
    });
  });
}
