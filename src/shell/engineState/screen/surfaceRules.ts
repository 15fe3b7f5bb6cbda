/*
 * Looks up what applies to a thread and names the surface a bot works on. The lookups prefer the
 * thread's own value and fall back to the bot's, and they return undefined if neither exists. The
 * labels are translated at each call.
 */
import { effectiveSurface } from '../../../engine/computerGuards';
import { browserLabelForHost } from '../../../engine/computersOverview';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import type { Bot, ComputerRow, Thread } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import type { Surface } from '../types';

export { effectiveSurface };

export function taskOfThread(bot: Bot, threadId: string): Thread | undefined {
  return bot.tasks.find((task) => task.threadId === threadId);
}

export function instanceOfSelection(
  bot: Bot,
  task: Thread | undefined,
  instances: ProviderInstance[],
): ProviderInstance | undefined {
  // The thread's selection replaces the bot's as a whole. If it names an instance that is not in
  // the list, the result is undefined and the bot's instance is not tried.
  const instanceId = (task?.modelSelection ?? bot.modelSelection)?.instanceId;
  return instances.find((instance) => instance.instanceId === instanceId);
}

/**
 * Returns the computer status of a thread, or that of its bot if the thread has none of its own.
 */
export function findComputerStatus(
  rows: ComputerRow[],
  botId: string,
  threadId?: string,
): ComputerRow | undefined {
  // Filtering by bot first keeps a row of another bot from matching through its thread id.
  const ofBot = rows.filter((row) => row.botId === botId);
  const own = threadId ? ofBot.find((row) => row.threadId === threadId) : undefined;
  // Only a row without a threadId stands for the bot, so the row of a different thread is never
  // returned instead.
  return own ?? ofBot.find((row) => !row.threadId);
}

export function surfaceLabel(surface: Surface): string {
  switch (surface) {
    case 'chat':
      return translate('Только чат');
    case 'browser':
      return browserLabelForHost().label;
    case 'local':
      return translate('Этот компьютер');
    case 'auto':
      return translate('Авто');
    case 'vm':
      return translate('Изолированный рабочий стол');
    // Every surface not listed above gets the label for the cloud computer.
    default:
      return translate('Облачный компьютер');
  }
}

export const botSurfaceLabel = (bot: Bot): string => surfaceLabel(effectiveSurface(bot));
