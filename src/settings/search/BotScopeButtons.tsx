import { useI18n } from '../../i18n/I18nProvider';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import type { SearchEntry } from './searchEntries';

interface BotScopeButtonsProps {
  bots: SearchEntry[];
  onScope: (botId: string) => void;
}

/**
 * Buttons that limit the search to a bot. They are positioned over the list, because a `listbox`
 * must not contain buttons.
 */
export function BotScopeButtons({ bots, onScope }: BotScopeButtonsProps) {
  const { t } = useI18n();
  // Archived bots have no button. They are last in the list, so the other buttons stay beside
  // their bots.
  const activeBots = bots.filter(({ isArchived }) => !isArchived);
  return (
    <div className="tolva-search-insides">
      {activeBots.map(({ id, botId, title }) => (
        <button
          key={id}
          type="button"
          className="tolva-search-inside"
          aria-label={t('Искать внутри бота {value0}', { value0: title })}
          onMouseDown={preventFocusLoss}
          onClick={() => onScope(botId)}
        >
          {t('внутри')}
        </button>
      ))}
    </div>
  );
}
