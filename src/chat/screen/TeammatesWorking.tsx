import { useMemo } from 'react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { busyTeammates } from './teammates';

export function useTeammates(): Bot[] {
  const { engine } = useChat();
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selectedBot?.id);
  return useMemo(() => busyTeammates(bots, selectedId), [bots, selectedId]);
}

/** Who else works right now. It comes with the first messages, which would else move for it. */
export function TeammatesWorking() {
  const { t } = useI18n();
  const { engine } = useChat();
  const teammates = useTeammates();
  return (
    teammates.length > 0 && (
      <div className="teammates-working" role="status">
        {t('Teammates working')}
        {teammates.map((bot) => (
          <button
            key={bot.id}
            type="button"
            onClick={() => engine.selectThread(bot.id, getMainThreadId(bot))}
          >
            {bot.name}
          </button>
        ))}
      </div>
    )
  );
}
