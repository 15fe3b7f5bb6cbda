/*
 * Shows what the bot is doing right now as a button with an avatar and a label, which unfolds the
 * list of steps. The label comes from the activity if that says something specific, or else from
 * whether the message is still being sent. The avatar is a mascot or an eye, depending on
 * useR18Ui, and without a bot three dots take its place.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { FacePlaceholder, useBotEye } from '../../../bots/avatar/lazyEyes';
import { useBotLook } from '../../../bots/avatar/looks/lookStore';
import { MascotAvatar } from '../../../bots/avatar/MascotAvatar';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useR18Ui } from '../../../shell/device/useR18Ui';
import type { ToolStep } from '../../../shell/engineState/types';
import { activityLabel } from '../toolText';
import { StepList } from './StepList';
import '../activity.css';
import './turns.css';

const avatarSize = 24;

/**
 * A component of its own, so that useBotLook runs just when the mascot is shown.
 */
function WorkingMascot({ bot }: { bot: Bot }) {
  return (
    <MascotAvatar
      {...useBotLook(bot)}
      size={avatarSize}
      state="working"
      className="r18d-chat-mascot"
    />
  );
}

function WorkingEye({ bot }: { bot: Bot }) {
  const BotEye = useBotEye();
  // Until the eye component is available, a placeholder of the same size keeps the label from
  // moving.
  return BotEye ? (
    <BotEye bot={bot} size={avatarSize} state="working" testId={undefined} />
  ) : (
    <FacePlaceholder size={avatarSize} />
  );
}

function WorkingAvatar({ bot }: { bot: Bot }) {
  // Each variant calls its own hooks, so the choice is made between components. Calling those
  // hooks conditionally in here would break React's rules of hooks.
  return useR18Ui() ? <WorkingMascot bot={bot} /> : <WorkingEye bot={bot} />;
}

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
  // The general "is working" text carries no detail and is treated like an empty activity. It is
  // compared in translated form, so the activity must arrive in the language of the interface to
  // be recognized.
  const hasDetails = activity && activity !== t('Tolva работает');
  // `sending` matters only without a specific activity: "Tolva is thinking" stays the label even
  // while a message is being sent.
  const waiting = sending ? t('Отправляем сообщение…') : t('activity.thinking');
  // activityLabel turns the raw activity into readable words, for example "bash · cat
  // /home/anna/letter" into "Running a command".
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
