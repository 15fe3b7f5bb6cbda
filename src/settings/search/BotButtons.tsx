import { useI18n } from '../../i18n/I18nProvider';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import type { SearchEntry } from './entries';

interface BotButtonsProps {
  bots: SearchEntry[];
  onScope: (botId: string) => void;
}

/** One button beside each bot. They lie over the list, because a list of options may hold no buttons. */
export function BotButtons({ bots, onScope }: BotButtonsProps) {
  const { t } = useI18n();
  // Those in the archive stand last, so that each button stays beside its bot.
  const inUse = bots.filter(({ isArchived }) => !isArchived);
  return (
    <div className="tolva-search-insides">
      {inUse.map(({ id, botId, title }) => (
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
