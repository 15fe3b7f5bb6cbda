import { compactContext, createThread } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import { createStore } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';

/**
 * Keys of running actions. Each thread or bot runs an action only once at a time, independently
 * of the others.
 */
export const getCompactingKey = (threadId: string | undefined) => `compact ${threadId}`;
export const getNewChatKey = (botId: string | undefined) => `fresh ${botId}`;

export interface ContextActionValues {
  running: string[];
  error: string | null;
}

/** Actions for a long thread. Each resolves to whether it succeeded. */
export function createContextActions(engine: EngineState) {
  const state = createStore<ContextActionValues>({ running: [], error: null });

  async function run(key: string, task: () => Promise<void>): Promise<boolean> {
    if (state.get().running.includes(key)) return false;
    state.set(({ running }) => ({ running: [...running, key], error: null }));
    try {
      await task();
      return true;
    } catch (error) {
      state.set({ error: engineErrorText(error) });
      return false;
    } finally {
      state.set(({ running }) => ({ running: running.filter((one) => one !== key) }));
    }
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    clearError: () => state.set({ error: null }),

    async compact(): Promise<boolean> {
      const { selection } = engine.get();
      if (!selection) return false;
      return run(getCompactingKey(selection.threadId), async () => {
        await compactContext(engine.api, selection.threadId);
        await engine.loadThread(selection.botId, selection.threadId);
        engine.setNotice(translate('Контекст сжат. История чата сохранена.'));
      });
    },

    async startFresh(): Promise<boolean> {
      const { selectedBot: bot, selection } = engine.get();
      if (!bot) return false;
      const botId = bot.id;
      return run(getNewChatKey(botId), async () => {
        const threadId = await createThread(engine.api, botId, translate('Новый диалог'));
        if (!threadId) throw new Error('The engine returned no thread id');
        // The new thread only appears in the list of bots, so nothing else has to be reloaded.
        await engine.refreshBots();
        // Does not leave a chat that the user has opened meanwhile.
        if (engine.get().selection?.threadId !== selection?.threadId) return;
        engine.selectThread(botId, threadId);
        // The engine reuses an existing empty thread.
        if (bot.tasks.some((task) => task.threadId === threadId)) return;
        engine.setNotice(translate('Создан новый чат. Прежняя история сохранена.'));
      });
    },
  };
}

export type ContextActions = ReturnType<typeof createContextActions>;
