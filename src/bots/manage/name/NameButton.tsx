/*
 * Shows the bot's name as a button with a pencil icon, or as plain text for the default bot, where
 * the button props have no effect.
 */
import { Pencil } from 'lucide-react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { ButtonProps } from '../../../shell/kit/Button';
import './NameButton.css';

interface NameButtonProps extends Pick<ButtonProps, 'autoFocus' | 'onClick'> {
  bot: Bot;
}

export function NameButton({ bot, ...rest }: NameButtonProps) {
  const { t } = useI18n();
  // The default bot is always called Tolva, so the user cannot rename it.
  if (bot.isDefault) return <span className="bot-name">{bot.name}</span>;
  // Serves as tooltip and as the icon's accessible name, which follows the bot's name in that of
  // the button.
  const label = t('Переименовать');
  return (
    <button type="button" className="bot-name" title={label} {...rest}>
      {bot.name} <Pencil role="img" aria-label={label} />
    </button>
  );
}
