/*
 * Archives, restores and permanently deletes bots. Each action marks its bot as busy, waits for
 * the engine, and only then changes the local list and sets a notice; a reload of the list follows
 * without being awaited. Archiving and deleting first check the bot in the store and reject before
 * any request, while restoring relies on the engine alone.
 */
import { deleteArchivedBotPermanently, patchBot } from '../../../engine/endpoints/bots';
import { EngineError } from '../../../engine/errors';
import { translate } from '../../../i18n/translate';
import type { EngineContext } from '../types';
import { canDeleteForever, hiddenPatch, setBotHidden } from './archiveRules';
import { getMainThreadId, nextVisibleBot } from './bots';

/**
 * These actions reject when they fail, because the screens that call them show their own error
 * texts.
 */
export function createArchiveActions(context: EngineContext) {
  const { api, core } = context;

  async function whileBusy(botId: string, change: () => Promise<void>): Promise<void> {
    core.set({ archiveBusy676: botId });
    try {
      await change();
    } finally {
      // The mark is cleared only if it still belongs to this bot. If a change of `b` starts while
      // `a` is running, the mark becomes `b` and has to survive the end of `a`.
      core.set(({ archiveBusy676 }) => (archiveBusy676 === botId ? { archiveBusy676: null } : {}));
    }
  }

  const findBot = (botId: string) => core.get().allBots.find((bot) => bot.id === botId);

  function reloadLater(): void {
    // The engine and the store already have the change at this point, so a failed reload must not
    // make the action reject.
    context.actions.refreshBots().catch(() => {});
  }

  function leaveArchivedBot(botId: string): void {
    const { allBots, selection } = core.get();
    // The selection moves only if the archived bot is the open one. It stays as it is when no
    // other visible bot is found.
    const next = selection?.botId === botId ? nextVisibleBot(allBots, botId) : null;
    if (next) context.actions.selectThread(next.id, getMainThreadId(next));
  }

  return {
    async archiveBot676(botId: string): Promise<void> {
      const bot = findBot(botId);
      if (!bot || bot.isDefault) {
        throw new EngineError("default bot can't be deleted or archived", 400);
      }
      await whileBusy(botId, async () => {
        // A rejection here skips the steps below, so the bot stays visible and selected, and the
        // caller gets the error.
        await patchBot(api, botId, hiddenPatch(true));
        core.set(({ allBots }) => ({ allBots: setBotHidden(allBots, botId, true) }));
        leaveArchivedBot(botId);
        core.set({ notice: translate('Бот перенесён в архив · История сохранена') });
        reloadLater();
      });
    },

    async restoreBot676(botId: string): Promise<void> {
      await whileBusy(botId, async () => {
        await patchBot(api, botId, hiddenPatch(false));
        core.set(({ allBots }) => ({
          allBots: setBotHidden(allBots, botId, false),
          notice: translate('Бот восстановлен'),
        }));
        reloadLater();
      });
    },

    async deleteBotPermanently677(botId: string, confirmName: string): Promise<void> {
      const bot = findBot(botId);
      if (!bot || !canDeleteForever(bot)) {
        throw new EngineError(
          'Bot must be archived (hidden) before permanent deletion',
          409,
          'bot_must_be_archived_first',
        );
      }
      await whileBusy(botId, async () => {
        await deleteArchivedBotPermanently(api, botId, confirmName);
        // `bot` was read before the request, so its name is still available for the notice after
        // the entry has left the list.
        core.set(({ allBots }) => ({
          allBots: allBots.filter((other) => other.id !== botId),
          notice: translate('Бот «{value0}» удалён навсегда', { value0: bot.name }),
        }));
        reloadLater();
      });
    },
  };
}
