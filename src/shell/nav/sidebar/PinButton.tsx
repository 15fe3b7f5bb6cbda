/*
 * Draws a toggle without any state of its own: the caller passes `isPinned` and changes it in
 * `onToggle`.
 */
import { Pin, PinOff } from 'lucide-react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import './PinButton.css';

interface PinButtonProps {
  className: string;
  bot: Bot;
  isPinned: boolean;
  disabled?: boolean;
  onToggle: (botId: string) => void;
}

/**
 * `rest` carries `disabled` and `data-*` attributes, such as the one by which the sidebar finds
 * this button to focus it.
 */
export function PinButton({ className, bot, isPinned, onToggle, ...rest }: PinButtonProps) {
  const { t } = useI18n();
  const label = t(isPinned ? 'Открепить {value0}' : 'Закрепить {value0}', { value0: bot.name });
  const Icon = isPinned ? PinOff : Pin;
  return (
    <button
      type="button"
      className={`pin-button ${className}`}
      aria-pressed={isPinned}
      aria-label={label}
      title={label}
      onClick={() => onToggle(bot.id)}
      {...rest}
    >
      <Icon size={16} aria-hidden="true" />
    </button>
  );
}
