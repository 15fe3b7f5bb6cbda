import { type CSSProperties, Suspense, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState, ToolStep } from '../../../shell/engineState/types';
import { lazyNamed } from '../../../shell/kit/lazyNamed';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { ExchangePair } from './ExchangeParts';
import type { DelegationExchange } from './exchanges';
import { exchangeStateLabel } from './exchangeTexts';
import '../activity.css';
import './delegation.css';

const DelegationDialog = lazyNamed(() => import('./DelegationDialog'), 'DelegationDialog');

export interface DelegationPillsProps {
  exchanges: DelegationExchange[];
  bots: Bot[];
  /** Other bots that work right now. */
  teammates: Bot[];
  stepsByThread: Record<string, ToolStep[]>;
  activityByThread: Record<string, string>;
  onOpenThread: EngineState['selectThread'];
}

const mostPills = 6;

/** A bot that works in a chat of its own. */
const ownWork = (bot: Bot): DelegationExchange => ({
  id: `busy:${bot.id}`,
  helper: { botId: bot.id, name: bot.name },
  threadId: bot.mainThreadId ?? bot.threadId,
  state: 'working',
  createdAt: bot.turnStartedAt ?? Date.now(),
});

/** Who works for whom right now, or at least who works. */
export function DelegationPills({ exchanges, teammates, ...facts }: DelegationPillsProps) {
  const { t } = useI18n();
  const [openId, setOpenId] = useState<string | null>(null);
  const pills = (exchanges.length > 0 ? exchanges : teammates.map(ownWork)).slice(0, mostPills);
  const open = pills.find(({ id }) => id === openId);
  if (pills.length === 0) return null;
  return (
    <div className="agent-work-live-v8" data-agent-work-live>
      <div className="agent-exchange-pills-v8" role="status">
        {pills.map((exchange, at) => {
          const { id, state, asker, helper } = exchange;
          const label = exchangeStateLabel(state);
          const names = asker && { asker: asker.name, helper: helper.name };
          const opening = names
            ? t('Открыть делегирование {asker} ⇄ {helper}', names)
            : helper.name;
          return (
            <button
              key={id}
              type="button"
              className={`agent-chip agent-exchange-pill-v8 is-${state}`}
              style={{ '--at': at } as CSSProperties}
              data-agent-exchange={id}
              data-state={state}
              aria-label={`${opening} · ${label}`}
              title={`${asker ? `${asker.name} ⇄ ` : ''}${helper.name} · ${label}`}
              onMouseDown={preventFocusLoss}
              onClick={() => setOpenId(id)}
            >
              <ExchangePair exchange={exchange} bots={facts.bots} />
              <span className="exchange-state">· {label}</span>
            </button>
          );
        })}
      </div>
      {open && (
        <Suspense fallback={null}>
          <DelegationDialog {...facts} exchange={open} onClose={() => setOpenId(null)} />
        </Suspense>
      )}
    </div>
  );
}
