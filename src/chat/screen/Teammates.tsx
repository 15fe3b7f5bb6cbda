import { Suspense, useMemo } from 'react';
import { BotFace } from '../../bots/avatar/BotFace';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { lazyNamed } from '../lazyNamed';
import { useChat } from './ChatParts';
import { busyTeammates } from './teammates';

const AgentWorkSummary = lazyNamed(
  () => import('../activity/delegation/AgentWorkSummary'),
  'AgentWorkSummary',
);

export function useTeammates(): Bot[] {
  const { engine } = useChat();
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selectedBot?.id);
  return useMemo(() => busyTeammates(bots, selectedId), [bots, selectedId]);
}

/** Other bots that work right now. */
export function Teammates() {
  const { t } = useI18n();
  const { engine, view } = useChat();
  const exchanges = useStore(view, (state) => state.exchanges);
  const bots = useStore(engine, (state) => state.bots);
  const selectedBot = useStore(engine, (state) => state.selectedBot);
  const selectedTask = useStore(engine, (state) => state.selectedTask);
  const teammates = useTeammates();
  return (
    <>
      {exchanges.length === 0 && teammates.length === 0 && (
        <Suspense fallback={null}>
          <AgentWorkSummary
            exchanges={exchanges}
            bots={bots}
            selectedBot={selectedBot}
            selectedTask={selectedTask}
            teammates={teammates}
            onOpen={engine.selectThread}
          />
        </Suspense>
      )}
      {teammates.length > 0 && (
        <div className="teammates-working" role="status">
          <span>{t('Коллеги работают')}</span>
          {teammates.map((bot) => (
            <button
              key={bot.id}
              type="button"
              onClick={() => engine.selectThread(bot.id, bot.mainThreadId ?? bot.threadId)}
            >
              <BotFace bot={bot} size={18} />
              {bot.name}
            </button>
          ))}
        </div>
      )}
    </>
  );
}
