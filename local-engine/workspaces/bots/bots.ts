import { collapseText } from '../../../src/engine/migration/text';
import { readForeign } from '../../base/database/readForeign';
import { readRecord } from '../../base/database/readRecord';
import { notFound } from '../../base/http/apiError';
import { isRecord } from '../../base/http/input';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { ModelSelection } from '../../wire';
import { translateBot } from '../seed/translateSeedTexts';
import { getLimits, requireBelowLimit } from '../settings/limits';
import { listMessages } from '../threads/messages';
import {
  countThreads,
  createThread,
  describeThread,
  findWaitingThreads,
  listThreads,
  listThreadsInFolders,
  requireThread,
  type Thread,
} from '../threads/threads';

export interface Project {
  id: string;
  name: string;
  emoji?: string;
}

/** Stored as JSON, and sent to the client under the same names. */
export interface BotSettings {
  name: string;
  title?: string;
  description?: string;
  /**
   * What the user wants the bot to know in all conversations. The text can be long, so the client
   * requests it separately.
   */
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
  /** Whether open pages read the bot's answers aloud. */
  speakReplies?: boolean;
  /** Whether the bot may answer with a voice note; only `false` forbids it. */
  voiceNotes?: boolean;
  /** Null: the setting for all bots applies. */
  voiceNoteEveryReply?: boolean | null;
  voicePlaybackRate?: number | null;
}

export interface Bot {
  id: string;
  /** The bot's main thread. */
  threadId: string;
  settings: BotSettings;
}

interface BotRow {
  id: string;
  threadId: string;
  record: string;
}

const MAX_RECENT_THREADS = 40;

const practiceModel: ModelSelection = { instanceId: 'practice', model: 'practice-1' };

/**
 * A bot whose record is damaged is in the archive, so that it does nothing and other people do not
 * find it. Its owner still has its conversations.
 */
function readBot({ record, ...row }: BotRow): Bot {
  const stored = readRecord(record);
  const settings = {
    ...(typeof stored.name === 'string' ? stored : { name: 'Bot', hidden: true }),
    ...(!isRecord(stored.modelSelection) && { modelSelection: practiceModel }),
  };
  return { ...row, settings: settings as BotSettings };
}

export function findBot(w: Workspace, id: string): Bot | undefined {
  const row = w.db.first<BotRow>(
    'SELECT id, threadId, record FROM bots WHERE id = ? AND accountId = ?',
    id,
    w.accountId,
  );
  return row && readBot(row);
}

export function requireBot(w: Workspace, id: string): Bot {
  const bot = findBot(w, id);
  if (!bot) throw notFound('bot');
  return bot;
}

/** Archived bots run no routines and react to no events. */
export const isArchived = (w: Workspace, id: string): boolean =>
  requireBot(w, id).settings.hidden === true;

export const listBots = (w: Workspace): Bot[] =>
  w.db
    .all<BotRow>(
      'SELECT id, threadId, record FROM bots WHERE accountId = ? ORDER BY place',
      w.accountId,
    )
    .map(readBot);

/** The bot that oversees the others and reports problems. */
export function findMainBot(w: Workspace): Bot | undefined {
  const bots = listBots(w).filter(({ settings }) => !settings.hidden);
  return (
    bots.find(({ settings }) => settings.chiefOfStaff) ??
    bots.find(({ settings }) => settings.defaultBot)
  );
}

/** Returns how many of the bots count towards the limit. */
export function countLimitedBots(w: Workspace, bots = listBots(w)): number {
  const { excludeArchivedBots } = getLimits(w);
  return bots.filter(({ settings }) => !(settings.hidden && excludeArchivedBots)).length;
}

export const requireBelowBotLimit = (w: Workspace): void =>
  requireBelowLimit(w, 'maxBots', countLimitedBots(w));
export const withCleanName = <Settings extends Partial<BotSettings>>(
  settings: Settings,
): Settings => ({
  ...settings,
  ...(settings.name !== undefined && { name: collapseText(settings.name) }),
  ...(settings.title && { title: collapseText(settings.title) }),
});

/** Creates a bot together with its main thread. */
export function createBot(w: Workspace, settings: BotSettings): Bot {
  return w.db.transaction(() => {
    const id = newId();
    w.db.run(
      `INSERT INTO bots (id, accountId, place, threadId, record)
        SELECT ?, ?, COALESCE(MAX(place), 0) + 1, '', ? FROM bots WHERE accountId = ?`,
      id,
      w.accountId,
      JSON.stringify(withCleanName(settings)),
      w.accountId,
    );
    const main = createThread(w, { botId: id, title: 'Main' });
    w.db.run('UPDATE bots SET threadId = ? WHERE id = ?', main.id, id);
    return requireBot(w, id);
  });
}

export function changeBot(w: Workspace, id: string, change: Partial<BotSettings>): Bot {
  const settings = { ...requireBot(w, id).settings, ...withCleanName(change) };
  w.db.run('UPDATE bots SET record = ? WHERE id = ?', JSON.stringify(settings), id);
  publishBot(w, id);
  return requireBot(w, id);
}

/** Each event goes to all pages of an account, so it contains the text in every language. */
function describeRole(settings: BotSettings) {
  const [en, ru] = (['en', 'ru'] as const).map((language) => {
    const { title, description } = translateBot(language, settings);
    return description || title;
  });
  return { description: en, ...(en !== ru && { descriptions: { en, ru } }) };
}

function describeBot(
  w: Workspace,
  bot: Bot,
  threads: Thread[],
  waiting: ReturnType<typeof findWaitingThreads>,
) {
  const running = w.turns.listByBot(bot.id);
  const turn = w.turns.get(bot.threadId);
  const { instructions: _, ...settings } = bot.settings;
  return {
    // Null means all servers. Without the field, the client would treat the list as not loaded.
    mcpServers: null,
    ...settings,
    ...describeRole(settings),
    ...readForeign(() => w.callbacks.describeSharedBot(w, bot.id)),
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

/** The client gets older ones when it lists all threads of the bot. */
const MAX_WAITING_THREADS = 500;

/**
 * The threads that the client gets without asking: the main one, the latest, those in folders,
 * and those that run or wait for the user.
 */
function listVisibleThreads(
  w: Workspace,
  bot: Bot,
  waiting: ReturnType<typeof findWaitingThreads>,
): Thread[] {
  const recent = listThreads(w, bot.id, { state: 'open', limit: MAX_RECENT_THREADS });
  const known = new Set(recent.map((thread) => thread.id));
  const runningIds = w.turns.listByBot(bot.id).map((turn) => turn.threadId);
  const waitingIds = [...waiting]
    .filter(([, botId]) => botId === bot.id)
    .map(([id]) => id)
    .slice(-MAX_WAITING_THREADS);
  const inFolders = bot.settings.projects?.length ? listThreadsInFolders(w, bot.id) : [];
  const others = new Set(
    [bot.threadId, ...runningIds, ...waitingIds, ...inFolders].filter((id) => !known.has(id)),
  );
  return [...recent, ...[...others].map((id) => requireThread(w, id))];
}

/**
 * Every bot with its threads and the last messages of its main thread: up to `messages` for the
 * five bots used last, up to `tail` for the others.
 */
export function describeBots(w: Workspace, messages: number, tail: number) {
  const waiting = findWaitingThreads(w);
  const bots = listBots(w);
  const lastUsed = new Set(
    bots
      .map((bot) => ({ id: bot.id, at: requireThread(w, bot.threadId).lastAt }))
      .sort((one, other) => other.at - one.at)
      .slice(0, 5)
      .map(({ id }) => id),
  );
  return bots.map((bot) => ({
    ...describeBot(w, bot, listVisibleThreads(w, bot, waiting), waiting),
    ...listMessages(w, bot.threadId, lastUsed.has(bot.id) ? messages : tail),
  }));
}

/**
 * Sends the current state of a bot and its visible threads to all open pages. The thread
 * `threadId` is always included.
 */
export function publishBot(w: Workspace, id: string, threadId?: string): void {
  w.db.afterCommit(() => {
    const bot = requireBot(w, id);
    const waiting = findWaitingThreads(w);
    const threads = listVisibleThreads(w, bot, waiting);
    const isListed = !threadId || threads.some((thread) => thread.id === threadId);
    const published = isListed ? threads : [...threads, requireThread(w, threadId)];
    w.events.publish(w.accountId, {
      kind: 'bot',
      bot: describeBot(w, bot, published, waiting),
      tasksPartial: false,
    });
  });
}
