import { useEffect, useRef, useState } from 'react';
import { botColorToFamily, eyeFamilies } from '../../bots/eye/model/families';
import { useI18n } from '../../i18n/I18nProvider';
import type { AppState } from '../appState';

/** The engine names a colour by a word, for which the bot's eye has a calmer tone. */
function toneOf(color: string | undefined): string | undefined {
  const family = botColorToFamily(color);
  return family ? eyeFamilies[family].mid : color;
}

interface BotChipsProps {
  state: AppState | null;
  onPick: (botId: string) => void;
}

export function BotChips({ state, onPick }: BotChipsProps) {
  const { t } = useI18n();
  const element = useRef<HTMLButtonElement>(null);
  const botId = state?.botId ?? null;
  /** Counts until the workspace has left the bot from which it was picked. */
  const [picked, setPicked] = useState({ botId, from: botId });
  const pressed = picked.from === botId ? picked.botId : botId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the bot that is chosen
  useEffect(() => {
    element.current?.scrollIntoView({ inline: 'nearest', block: 'nearest' });
  }, [pressed]);

  if (!state?.bots.length) return <div className="tma73-chips" />;
  return (
    <div className="tma73-chips" role="toolbar" data-tma73-bots="" aria-label={t('Боты')}>
      {state.bots.map(({ id, name, color, badge, busy }) => (
        <button
          key={id}
          ref={id === pressed ? element : undefined}
          type="button"
          className="tma73-chip"
          aria-pressed={id === pressed}
          data-tma73-bot={id}
          data-tma73-shared={badge ? '1' : undefined}
          onClick={() => {
            setPicked({ botId: id, from: botId });
            onPick(id);
          }}
        >
          <i className="tma73-chip__dot" style={{ background: toneOf(color) }} />
          <span>{name}</span>
          {badge && <small>{badge}</small>}
          {busy && <i className="tma73-dot" />}
        </button>
      ))}
    </div>
  );
}
