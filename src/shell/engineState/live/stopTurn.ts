import { interrupt579 } from '../../../engine/endpoints/sending';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import type { EngineActions } from '../types';
import { keepDrafts } from './keepStopped';

export function createStopAction(context: InnerContext): Pick<EngineActions, 'stopTurn586'> {
  const { api, core, stopping } = context;
  return {
    async stopTurn586() {
      const { selection } = core.get();
      if (!selection) return false;
      const { botId, threadId } = selection;
      const own = context.ownCore();
      // The end of the turn empties the drafts, and may come before the engine's answer to this.
      stopping.add(threadId);
      const { ok } = await interrupt579(api, botId, threadId).catch(() => ({ ok: false }));
      if (ok) {
        context.pieces.flush();
        own.set((state) => keepDrafts(state, threadId, context.now()));
      } else {
        stopping.delete(threadId);
        own.set({ notice: translate('Не удалось остановить ответ. Попробуйте ещё раз.') });
      }
      return ok;
    },
  };
}
