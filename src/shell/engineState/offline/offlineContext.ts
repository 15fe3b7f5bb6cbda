/*
 * Turns the bot list and selection into a small JSON record on the device, and that record back
 * into bots. Building picks and shortens the data, saving writes it only if the content differs
 * from what is stored, and reading checks the shape before bots are restored as idle and without
 * messages. While the session is connected, store changes drive the saving side. The selection
 * must point to a bot and thread that the record itself contains: building refuses other
 * selections and reading rejects such records.
 */
import { type DeviceStorage, deviceStorage, readJson } from '../../../engine/deviceStorage';
import { asRecord } from '../../../engine/records/coerce';
import type { Bot, Thread } from '../../../engine/records/types';
import type { InnerContext } from '../context';
import { sameJson } from '../sameJson';
import { getMainThreadId, hasThread, isArchivedBot } from '../threads/bots';
import type { Selection } from '../types';
import { watch } from '../watch';
import { offlineContextKey } from './clearOfflineContext';

export const OFFLINE_CONTEXT_MAX_BOTS = 50;

export interface OfflineBot {
  id: string;
  name: string;
  isDefault: boolean;
  threadId: string;
  mainThreadId?: string;
  color?: string;
  threads: { threadId: string; title: string }[];
}

/**
 * The names of the bots and threads, stored on the device so that the workspace opens without its
 * engine.
 */
export interface OfflineContext {
  v: 1;
  paired: true;
  savedAt: number;
  bots: OfflineBot[];
  selection: Selection & { threadTitle: string };
}

/**
 * Cuts by UTF-16 code units. Anything that is not a string becomes an empty string, so a thread
 * without a title can still be stored.
 */
export const clipOfflineText = (text: unknown, maxLength = 120) =>
  typeof text === 'string' ? text.slice(0, maxLength) : '';

const titleOf = (bot: Bot, threadId: string) =>
  clipOfflineText(bot.tasks.find((task) => task.threadId === threadId)?.title);

/**
 * Keeps the main thread and, for the selected bot, the open thread. The set merges the two if they
 * are the same. With main thread b-old and b-2 open, two entries are stored; a bot that is not
 * selected gets one.
 */
function storedBot(bot: Bot, selection: Selection): OfflineBot {
  const threadIds = new Set([getMainThreadId(bot)]);
  if (bot.id === selection.botId) threadIds.add(selection.threadId);
  // An absent mainThreadId or color is left out instead of being set to undefined. JSON drops
  // undefined values, and sameJson counts keys, so an undefined field would make an unchanged
  // context look different on each save.
  return {
    id: clipOfflineText(bot.id, 200),
    name: clipOfflineText(bot.name),
    isDefault: bot.isDefault,
    threadId: clipOfflineText(bot.threadId, 200),
    ...(bot.mainThreadId && { mainThreadId: clipOfflineText(bot.mainThreadId, 200) }),
    ...(bot.color && { color: clipOfflineText(bot.color, 32) }),
    threads: [...threadIds].map((threadId) => ({ threadId, title: titleOf(bot, threadId) })),
  };
}

/**
 * Returns null without a selection, for an unknown bot, or for a thread that the bot does not
 * have. The time comes in as an argument.
 */
export function buildOfflineContext(
  bots: Bot[],
  selection: Selection | null,
  now: number,
): OfflineContext | null {
  const selected = selection && bots.find((bot) => bot.id === selection.botId);
  if (!selected || !hasThread(selected, selection.threadId)) return null;
  // The selected bot is left out here and put in front below, so the limit cannot cut it off. It
  // is kept even if it is archived, since the filter applies only to the others.
  const others = bots.filter((bot) => bot !== selected && !isArchivedBot(bot));
  return {
    v: 1,
    paired: true,
    savedAt: now,
    bots: [selected, ...others]
      .slice(0, OFFLINE_CONTEXT_MAX_BOTS)
      .map((bot) => storedBot(bot, selection)),
    selection: { ...selection, threadTitle: titleOf(selected, selection.threadId) },
  };
}

/**
 * Returns true if the content is stored afterwards or was already there. A null context returns
 * false and leaves the earlier record in place.
 */
export function saveOfflineContext(
  context: OfflineContext | null,
  storage: DeviceStorage = deviceStorage,
): boolean {
  if (!context) return false;
  const stored = readOfflineContext(storage);
  // The time is set to 0 on both sides, so a later time alone causes no write and the record keeps
  // its old savedAt. An invalid record reads as null and is therefore overwritten.
  if (stored && sameJson({ ...stored, savedAt: 0 }, { ...context, savedAt: 0 })) return true;
  return storage.write(offlineContextKey, JSON.stringify(context));
}

/**
 * Checks the fields that finding and listing threads depends on. The optional fields and isDefault
 * are not checked.
 */
function isValidOfflineBot(value: unknown): value is OfflineBot {
  const { id, name, threadId, threads } = asRecord(value);
  return (
    typeof id === 'string' &&
    id !== '' &&
    typeof name === 'string' &&
    typeof threadId === 'string' &&
    threadId !== '' &&
    Array.isArray(threads) &&
    threads.every((entry) => {
      const thread = asRecord(entry);
      return typeof thread.threadId === 'string' && typeof thread.title === 'string';
    })
  );
}

/** Returns null if there is no stored context or if it is invalid. */
export function readOfflineContext(storage: DeviceStorage = deviceStorage): OfflineContext | null {
  const context = asRecord(readJson(storage, offlineContextKey));
  const { botId, threadId } = asRecord(context.selection);
  const { bots } = context;
  if (context.v !== 1 || context.paired !== true) return null;
  if (!Array.isArray(bots) || !bots.every(isValidOfflineBot)) return null;
  if (typeof botId !== 'string' || typeof threadId !== 'string') return null;
  // The selected thread must be among the threads stored for the selected bot, not merely
  // somewhere in the record.
  const selected = bots.find((bot) => bot.id === botId);
  const isComplete = selected?.threads.some((thread) => thread.threadId === threadId);
  return isComplete ? (context as unknown as OfflineContext) : null;
}

const idleThread = (threadId: string, title: string): Thread => ({
  threadId,
  title,
  createdAt: 0,
  busy: false,
});

/**
 * A main thread without a title yields no task, while another thread without a title still does.
 * If the record has no mainThreadId, its threadId counts as the main thread.
 */
function restoredTasks(stored: OfflineBot): Thread[] {
  const main = stored.mainThreadId ?? stored.threadId;
  return stored.threads
    .filter(({ threadId, title }) => threadId !== main || title !== '')
    .map(({ threadId, title }) => idleThread(threadId, title));
}

/**
 * Fields that are not stored get neutral values. The messages are empty and hasMore is true, so
 * the history does not count as complete.
 */
export function restoreOfflineBots(context: OfflineContext): Bot[] {
  return context.bots.map((stored) => ({
    id: stored.id,
    name: stored.name,
    description: '',
    isDefault: stored.isDefault,
    threadId: stored.threadId,
    ...(stored.mainThreadId && { mainThreadId: stored.mainThreadId }),
    ...(stored.color && { color: stored.color }),
    tasks: restoredTasks(stored),
    messages: [],
    hasMore: true,
    busy: false,
    fallback: [],
    voice656: {
      speakReplies: false,
      voiceNotes: false,
      voicePlaybackRate: null,
      voiceNoteEveryReply: null,
      liveOverride: null,
    },
  }));
}

/** Saves on the device what the workspace needs to open without its engine. */
export function autosaveOfflineContext({ core, environment, now }: InnerContext): () => void {
  const save = () => {
    const { authPhase, allBots, selection } = core.get();
    // In any other phase the record saved earlier stays as it is.
    if (authPhase !== 'connected') return;
    saveOfflineContext(buildOfflineContext(allBots, selection, now()), environment.device);
  };
  // Saves the current state first; later changes of the three watched fields run the same
  // function.
  save();
  return watch(core, ['authPhase', 'allBots', 'selection'], save);
}
