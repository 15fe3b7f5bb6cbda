import { compactContext, createThread } from '../../../engine/endpoints/threads';
import { engineErrorText } from '../../../engine/errorTexts';
import { createStore } from '../../../engine/store';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';

/** Names of work: one chat is made for each bot at a time, and what runs for one keeps no other waiting. */
export const compactingOf = (threadId: string | undefined) => `compact ${threadId}`;
export const makingChatOf = (botId: string | undefined) => `fresh ${botId}`;

export interface ContextActionValues {
  running: string[];
  error: string | null;
}

/** What can be done about a long thread. Each answers whether it worked. */
export function createContextActions(engine: EngineState) {
  const state = createStore<ContextActionValues>({ running: [], error: null });

  async function run(name: string, work: () => Promise<void>): Promise<boolean> {
    if (state.get().running.includes(name)) return false;
    state.set(({ running }) => ({ running: [...running, name], error: null }));
    try {
      await work();
      return true;
    } catch (error) {
      state.set({ error: engineErrorText(error) });
      return false;
    } finally {
      state.set(({ running }) => ({ running: running.filter((one) => one !== name) }));
    }
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    clearError: () => state.set({ error: null }),

    async compact(): Promise<boolean> {
      const { selection } = engine.get();
      if (!selection) return false;
      return run(compactingOf(selection.threadId), async () => {
        await compactContext(engine.api, selection.threadId);
        await engine.loadThread(selection.botId, selection.threadId);
        engine.setNotice(translate('Контекст сжат. История чата сохранена.'));
      });
    },

    async startFresh(): Promise<boolean> {
      const { selectedBot: bot, selection } = engine.get();
      if (!bot) return false;
      const botId = bot.id;
      return run(makingChatOf(botId), async () => {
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
