import { Gift, KeyRound } from 'lucide-react';
import type { Bot } from '../../engine/records/types';
import { sharedBots } from '../../engine/sharedBots';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { shareMark } from './share';
import './SharedBotBadge.css';

interface SharedBotBadgeProps {
  bot: Bot;
  /** Short, beside the bot's name; the whole text stands in its title. */
  compact?: boolean;
}

/** Says that somebody else has lent the bot, and who. */
export function SharedBotBadge({ bot, compact = false }: SharedBotBadgeProps) {
  useI18n();
  // A part of it is kept on this device.
  useStore(sharedBots, (records) => records);
  const mark = shareMark(bot);
  if (!mark) return null;
  const { kind, text, short, sponsor } = mark;
  const Icon = kind === 'rent' ? KeyRound : Gift;
  return (
    <span
      className={`iux-shared-badge iux-shared-badge--${kind}${compact ? ' is-compact' : ''}`}
      role="img"
      aria-label={text}
      title={text}
      data-iux-shared={kind}
      data-iux-short={compact ? short : undefined}
    >
      <Icon aria-hidden="true" />
      <span>{compact ? short : text}</span>
      {compact && sponsor && <small>· {sponsor}</small>}
    </span>
  );
}
