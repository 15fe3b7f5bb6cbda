import { compactContext, createThread } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import { createStore } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';

export interface ContextActionValues {
  running: 'compact' | 'fresh' | null;
  error: string | null;
}

/** What can be done about a long thread, one thing at a time. Each answers whether it worked. */
export function createContextActions(engine: EngineState) {
  const state = createStore<ContextActionValues>({ running: null, error: null });

  async function run(
    running: ContextActionValues['running'],
    work: () => Promise<void>,
  ): Promise<boolean> {
    state.set({ running, error: null });
    try {
      await work();
      state.set({ running: null });
      return true;
    } catch (error) {
      state.set({ running: null, error: engineErrorText(error) });
      return false;
    }
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    clearError: () => state.set({ error: null }),

    async compact(): Promise<boolean> {
      const { selection } = engine.get();
      if (!selection || state.get().running) return false;
      return run('compact', async () => {
        await compactContext(engine.api, selection.threadId);
        await engine.loadThread(selection.botId, selection.threadId);
        engine.setNotice(translate('Контекст сжат. История чата сохранена.'));
      });
    },

    async startFresh(): Promise<boolean> {
      const { selectedBot: bot, selection } = engine.get();
      if (!bot || state.get().running) return false;
      const botId = bot.id;
      return run('fresh', async () => {
        const threadId = await createThread(engine.api, botId, translate('Новый диалог'));
        if (!threadId) throw new Error('The engine named no thread');
        // Only the list of bots knows of the thread; nothing else need be waited for.
        await engine.refreshBots();
        // Whoever has opened another chat meanwhile stays there.
        if (engine.get().selection?.threadId !== selection?.threadId) return;
        engine.selectThread(botId, threadId);
        // An empty chat that waited already is opened again.
        if (bot.tasks.some((task) => task.threadId === threadId)) return;
        engine.setNotice(translate('Создан новый чат. Прежняя история сохранена.'));
      });
    },
  };
}

export type ContextActions = ReturnType<typeof createContextActions>;
