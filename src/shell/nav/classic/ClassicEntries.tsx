import { CalendarClock, Inbox } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { useStore } from '../../kit/useStore';
import type { WorkspaceStore } from '../../stores/types';
import { RunsDot } from '../sidebar/RunsDot';

/** The way to everything that waits for the user. */
export function WaitingEntry({ wave2B, onClick }: { wave2B: WorkspaceStore; onClick: () => void }) {
  const { t } = useI18n();
  const count = useStore(wave2B, (state) => state.inboxCount);
  return (
    <button type="button" className="sidebar-entry sidebar-inbox" onClick={() => onClick()}>
      <Inbox aria-hidden="true" />
      <span>{t('Ждёт вас')}</span>
      {count > 0 && (
        <span
          className="sidebar-entry__count"
          role="img"
          aria-label={t('непрочитанных: {value0}', { value0: count })}
        >
          {count > 99 ? '99+' : count}
        </span>
      )}
    </button>
  );
}

interface AutomationsEntryProps {
  engine: EngineState;
  isOpen: boolean;
  onClick: () => void;
}

export function AutomationsEntry({ engine, isOpen, onClick }: AutomationsEntryProps) {
  const { t } = useI18n();
  return (
    <button
      type="button"
      className={`sidebar-entry sidebar-auto578${isOpen ? ' is-active' : ''}`}
      data-sidebar-auto578=""
      aria-current={isOpen ? 'page' : undefined}
      onClick={() => onClick()}
    >
      <CalendarClock aria-hidden="true" />
      <span>{t('Автоматизации')}</span>
      <RunsDot engine={engine} className="sidebar-entry__dot" />
    </button>
  );
}
