/*
 * Shows a notice that folds out while the selected bot or the selected task is marked as waiting
 * for teammates, and nothing otherwise. The notice depends on these two flags alone; the component
 * itself only remembers whether the details are open.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import type { Bot, Thread } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../../shell/engineState/types';
import { CountBadge } from '../../../shell/kit/CountBadge';
import type { DelegationExchange } from './exchanges';
import '../activity.css';
import './delegation.css';

export interface AgentWorkSummaryProps {
  exchanges: DelegationExchange[];
  bots: Bot[];
  selectedBot: Bot | null;
  selectedTask: Thread | null;
  teammates: Bot[];
  onOpen: EngineState['selectThread'];
}

/**
 * Links the button to the details it controls. The id is fixed and ids must be unique in a
 * document, so this relies on one summary being mounted at a time.
 */
const detailsId = 'agent-work-details-v8';

/** Shows that the thread waits for other bots, before details of their work are known. */
export function AgentWorkSummary({ selectedBot, selectedTask }: AgentWorkSummaryProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  // This return has to stay below the hooks, since React requires the same hooks on every render.
  // The component stays mounted meanwhile, so an opened notice is still open when waiting resumes.
  if (!selectedBot?.waitingForTeammates && !selectedTask?.waitingForTeammates) return null;
  return (
    <section
      className="agent-work-summary-v8"
      data-agent-work-summary
      data-waiting
      aria-label={t('Коллеги работают')}
    >
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={detailsId}
        title={isOpen ? t('Свернуть статусы коллег') : t('Развернуть статусы коллег')}
        onClick={() => setIsOpen(!isOpen)}
      >
        {t('Коллеги работают')}
        <CountBadge className="agent-work-count count--calm" value={1} />
        <ChevronRight className="activity-chevron" aria-hidden="true" />
      </button>
      {isOpen && (
        <div id={detailsId} className="activity-fold">
          <p>{t('Ожидает ответа коллег')}</p>
        </div>
      )}
    </section>
  );
}
