import { useMemo } from 'react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

const MAX_TEAMMATES = 4;

const isWorking = (bot: Bot) => bot.busy || bot.tasks.some((thread) => thread.busy);

/** Returns the other bots that are working, as many as fit next to the conversation. */
export const findBusyTeammates = (bots: Bot[], selectedId: string | undefined): Bot[] =>
  bots.filter((bot) => bot.id !== selectedId && isWorking(bot)).slice(0, MAX_TEAMMATES);

export function useTeammates(): Bot[] {
  const { engine } = useChat();
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selectedBot?.id);
  return useMemo(() => findBusyTeammates(bots, selectedId), [bots, selectedId]);
}

/**
 * Lists the other bots that are working. The list renders together with the first messages. If it
 * appeared later, it would move them.
 */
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
