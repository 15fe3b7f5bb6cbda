import { useEffect, useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import type { Bot } from '../../engine/records/types';
import { getMainSelection, getMainThreadId, hasThread } from '../../shell/engineState/threads/bots';
import { getUniqueBotName } from '../../shell/engineState/threads/duplicateBotNames';
import { secondPaneKey } from '../../shell/engineState/threads/openThreadStorage';
import type { EngineState, Selection } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';

/** The thread that the second pane shows. */
export type SplitTarget = Selection;

export interface SplitThreadOption extends SplitTarget {
  value: string;
  label: string;
}

const MAX_THREADS_PER_BOT = 8;

/** Selects another bot than the open one. With a single bot, selects another of its threads. */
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

/**
 * Restores the stored target. If its thread no longer exists, returns the main thread of the bot.
 */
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
export const formatSplitOptionValue = ({ botId, threadId }: SplitTarget): string =>
  botId + separator + threadId;

export function parseSplitOptionValue(value: string): SplitTarget | null {
  const at = value.indexOf(separator);
  if (at < 1) return null;
  return { botId: value.slice(0, at), threadId: value.slice(at + separator.length) };
}

export const isOtherThread = (selection: Selection | null, target: SplitTarget | null): boolean =>
  !selection || !target || selection.threadId !== target.threadId;

/**
 * Lists the threads that the pane can show: the main thread of each bot and its latest other
 * threads.
 */
export function splitThreadOptions(bots: Bot[], mainLabel: string): SplitThreadOption[] {
  return bots.flatMap((bot) => {
    const option = (threadId: string, title: string): SplitThreadOption => {
      const target = { botId: bot.id, threadId };
      return {
        ...target,
        value: formatSplitOptionValue(target),
        label: `${getUniqueBotName(bot, bots)} · ${title}`,
      };
    };
    const main = getMainThreadId(bot);
    const getChangeTime = ({ updatedAt, createdAt }: Bot['tasks'][number]) =>
      updatedAt ?? createdAt ?? 0;
    const threads = bot.tasks
      .filter(({ archivedAt, threadId }) => !archivedAt && threadId !== main)
      .sort((one, other) => getChangeTime(other) - getChangeTime(one))
      .slice(0, MAX_THREADS_PER_BOT);
    return [
      option(main, mainLabel),
      ...threads.map(({ threadId, title }) => option(threadId, title || '…')),
    ];
  });
}

/** The thread of the second pane. The last choice is kept as long as its bot exists. */
export function useSplitTarget(engine: EngineState) {
  const bots = useStore(engine, (state) => state.bots);
  const selection = useStore(engine, (state) => state.selection);
  const [chosen, setTarget] = useState<SplitTarget | null>(null);
  let target = chosen;
  if (bots.length > 0 && !bots.some(({ id }) => id === chosen?.botId)) {
    target =
      parseStoredSplitTarget(deviceStorage.read(secondPaneKey), bots) ??
      defaultSplitTarget(bots, selection);
    setTarget(target);
  }
  useEffect(() => {
    if (target) deviceStorage.write(secondPaneKey, JSON.stringify(target));
  }, [target]);
  return [target, setTarget] as const;
}
