import { Gift, KeyRound } from 'lucide-react';
import type { Bot } from '../../engine/records/types';
import { sharedBots } from '../../engine/sharedBots';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { getShareBadge } from './shareDetails';
import './SharedBotBadge.css';

interface SharedBotBadgeProps {
  bot: Bot;
  /** Shows a short text. The full text is in the tooltip. */
  compact?: boolean;
}

/** Marks a bot that another person shares, with the name of that person. */
export function SharedBotBadge({ bot, compact = false }: SharedBotBadgeProps) {
  useI18n();
  // Renders again when the stored share changes.
  useStore(sharedBots, (records) => records);
  const badge = getShareBadge(bot);
  if (!badge) return null;
  const { kind, text, short, sponsor } = badge;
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
