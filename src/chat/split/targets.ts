import type { Bot } from '../../engine/records/types';
import { getMainSelection, getMainThreadId, hasThread } from '../../shell/engineState/threads/bots';
import { getUniqueBotName } from '../../shell/engineState/threads/duplicateBotNames';
import type { Selection } from '../../shell/engineState/types';

/** The thread in the second pane. */
export type SplitTarget = Selection;

export interface SplitThreadOption extends SplitTarget {
  value: string;
  label: string;
}

const threadsPerBot = 8;

/** Another bot than the selected one; with a single bot, another of its threads. */
export function defaultSplitTarget(bots: Bot[], selection: Selection | null): SplitTarget | null {
  const other = bots.find((bot) => bot.id !== selection?.botId);
  if (other) return getMainSelection(other);
  const [bot] = bots;
  if (!bot) return null;
  const thread = bot.tasks.find(
    ({ archivedAt, threadId }) => !archivedAt && threadId !== selection?.threadId,
  );
  return thread ? { botId: bot.id, threadId: thread.threadId } : getMainSelection(bot);
}

/** What was stored, as far as it still exists: a thread that is gone leads to its bot's main one. */
export function parseStoredSplitTarget(stored: string | null, bots: Bot[]): SplitTarget | null {
  try {
    const { botId, threadId } = JSON.parse(stored ?? '');
    const bot = bots.find(({ id }) => id === botId);
    if (!bot || typeof threadId !== 'string') return null;
    return hasThread(bot, threadId) ? { botId, threadId } : getMainSelection(bot);
  } catch {
    return null;
  }
}

const separator = '::';
export const splitOptionValue = ({ botId, threadId }: SplitTarget): string =>
  botId + separator + threadId;

export function parseSplitOptionValue(value: string): SplitTarget | null {
  const at = value.indexOf(separator);
  if (at < 1) return null;
  return { botId: value.slice(0, at), threadId: value.slice(at + separator.length) };
}

export const isOtherThread = (selection: Selection | null, target: SplitTarget | null): boolean =>
  !selection || !target || selection.threadId !== target.threadId;

/** What the pane can show: each bot's main chat and the latest of its other threads. */
export function splitThreadOptions(bots: Bot[], mainLabel: string): SplitThreadOption[] {
  return bots.flatMap((bot) => {
    const option = (threadId: string, title: string): SplitThreadOption => {
      const target = { botId: bot.id, threadId };
      return {
        ...target,
        value: splitOptionValue(target),
        label: `${getUniqueBotName(bot, bots)} · ${title}`,
      };
    };
    const main = getMainThreadId(bot);
    const changedAt = ({ updatedAt, createdAt }: Bot['tasks'][number]) =>
      updatedAt ?? createdAt ?? 0;
    const threads = bot.tasks
      .filter(({ archivedAt, threadId }) => !archivedAt && threadId !== main)
      .sort((one, other) => changedAt(other) - changedAt(one))
      .slice(0, threadsPerBot);
    return [
      option(main, mainLabel),
      ...threads.map(({ threadId, title }) => option(threadId, title || '…')),
    ];
  });
}
