import { useEffect, useRef } from 'react';
import type { AppState } from '../appState';

interface BotChipsProps {
  state: AppState | null;
  onPick: (botId: string) => void;
}

export function BotChips({ state, onPick }: BotChipsProps) {
  const selectedChip = useRef<HTMLButtonElement>(null);
  const botId = state?.botId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the selected bot when the selection changes
  useEffect(() => {
    selectedChip.current?.scrollIntoView({ inline: 'center', block: 'nearest' });
  }, [botId]);

  if (!state?.bots.length) return <div className="tma73-chips" />;
  return (
    <div className="tma73-chips" role="toolbar" data-tma73-bots="" aria-label="Bots">
      {state.bots.map(({ id, name, color, badge, busy }) => (
        <button
          key={id}
          ref={id === botId ? selectedChip : undefined}
          type="button"
          className="tma73-chip"
          aria-pressed={id === botId}
          data-tma73-bot={id}
          data-tma73-shared={badge ? '1' : undefined}
          onClick={() => onPick(id)}
        >
          <i className="tma73-chip__dot" style={{ background: color }} />
          <span>{name}</span>
          {badge && <small>{badge}</small>}
          {busy && <i className="tma73-dot" />}
        </button>
      ))}
    </div>
  );
}
