/*
 * Shows a row of pills, one for each running exchange, and a dialog for the pill that was clicked.
 * If there are no exchanges, the working teammates are converted to the same shape, so the rest of
 * the code handles a single type. The component keeps just the id of the open pill, while the data
 * for the dialog comes from the current props.
 */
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

/**
 * The code of the dialog is loaded when it is first rendered, that is, after the first click on a
 * pill.
 */
const DelegationDialog = lazyNamed(() => import('./DelegationDialog'), 'DelegationDialog');

export interface DelegationPillsProps {
  exchanges: DelegationExchange[];
  bots: Bot[];
  /** Other bots that are working now. */
  teammates: Bot[];
  /**
   * Both records are keyed by thread id, not by bot id.
   */
  stepsByThread: Record<string, ToolStep[]>;
  activityByThread: Record<string, string>;
  onOpenThread: EngineState['selectThread'];
}

const maxPills = 6;

/** Represents a bot that works in its own chat, without a request of another bot. */
const toOwnWorkExchange = (bot: Bot): DelegationExchange => ({
  id: `busy:${bot.id}`,
  helper: { botId: bot.id, name: bot.name },
  threadId: bot.mainThreadId ?? bot.threadId,
  state: 'working',
  createdAt: bot.turnStartedAt ?? Date.now(),
});

/** Shows the running delegations, or the working bots if there are no delegations. */
export function DelegationPills({ exchanges, teammates, ...botData }: DelegationPillsProps) {
  const { t } = useI18n();
  // An id rather than the exchange itself, so that the open dialog follows new states. This needs
  // ids that stay equal between renders, such as "busy:Nora" for a teammate.
  const [openId, setOpenId] = useState<string | null>(null);
  // The two sources never mix: one exchange is enough to hide all pills for teammates. Of eight
  // entries the first six remain, so the order of the input decides which are shown.
  const pills = (exchanges.length > 0 ? exchanges : teammates.map(toOwnWorkExchange)).slice(
    0,
    maxPills,
  );
  // Undefined once the exchange has left the list or slipped past the sixth place; the dialog then
  // disappears.
  const open = pills.find(({ id }) => id === openId);
  if (pills.length === 0) return null;
  return (
    <div className="agent-work-live-v8" data-agent-work-live>
      <div className="agent-exchange-pills-v8" role="status">
        {pills.map((exchange, at) => {
          const { id, state, asker, helper } = exchange;
          const label = exchangeStateLabel(state);
          // Undefined without an asker, in which case the accessible name starts with the helper
          // alone.
          const names = asker && { asker: asker.name, helper: helper.name };
          const opening = names
            ? t('Открыть делегирование {asker} ⇄ {helper}', names)
            : helper.name;
          // The position goes to the style sheet as a custom property. The type CSSProperties does
          // not know such names, hence the cast.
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
              <ExchangePair exchange={exchange} bots={botData.bots} />
              <span className="exchange-state">· {label}</span>
            </button>
          );
        })}
      </div>
      {open && (
        <Suspense fallback={null}>
          <DelegationDialog {...botData} exchange={open} onClose={() => setOpenId(null)} />
        </Suspense>
      )}
    </div>
  );
}
