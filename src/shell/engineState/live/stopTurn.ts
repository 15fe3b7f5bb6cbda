import { interrupt579 } from '../../../engine/endpoints/sendMessage';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import { saveStoppedDrafts } from './saveStoppedAnswers';

export function createStopAction(context: InnerContext) {
  const { api, core, stoppingThreads } = context;
  return {
    async stopTurn586(): Promise<boolean> {
      const { selection } = core.get();
      if (!selection) return false;
      const { botId, threadId } = selection;
      const sessionCore = context.getSessionCore();
      // Marks the thread before the request. The event that ends the turn clears the drafts, and
      // it may arrive before the response to the request.
      stoppingThreads.add(threadId);
      const { ok } = await interrupt579(api, botId, threadId).catch(() => ({ ok: false }));
      if (ok) {
        context.deltaBuffer.flush();
        sessionCore.set((state) => saveStoppedDrafts(state, threadId, context.now()));
      } else {
        stoppingThreads.delete(threadId);
        sessionCore.set({ notice: translate('Не удалось остановить ответ. Попробуйте ещё раз.') });
      }
      return ok;
    },
  };
}
