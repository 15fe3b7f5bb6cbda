import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { ToolStep } from '../../../shell/engineState/types';
import { activityLabel } from '../toolText';
import { StepList } from './StepList';
import { WorkingAvatar } from './WorkingAvatar';
import '../activity.css';
import './turns.css';

export interface ThinkingIndicatorProps {
  bot: Bot | null;
  activity: string | undefined;
  sending: boolean;
  steps: ToolStep[];
}

/** The current activity of the bot. Expands to the list of steps. */
export function ThinkingIndicator({ bot, activity, sending, steps }: ThinkingIndicatorProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const hasDetails = activity && activity !== t('Tolva работает');
  const waiting = sending ? t('Отправляем сообщение…') : t('activity.thinking');
  const label = hasDetails ? activityLabel(activity) : waiting;
  return (
    <div
      className="typing live-thinking thinking-r17f"
      role="status"
      data-thinking-r17f={isOpen ? 'open' : 'closed'}
    >
      <button
        type="button"
        className="thinking-r17f__toggle"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {bot ? (
          <WorkingAvatar bot={bot} />
        ) : (
          <span className="typing-dots" aria-hidden="true">
            <i />
            <i />
            <i />
          </span>
        )}
        <span className="thinking-r17f__label">{label}</span>
        <ChevronRight className="activity-chevron" aria-hidden="true" />
      </button>
      {isOpen && (
        <div className="activity-fold">
          <div>
            <StepList steps={steps} />
          </div>
        </div>
      )}
    </div>
  );
}
