import { Pin, PinOff } from 'lucide-react';
import { memo } from 'react';
import type { Bot } from '../../../engine/records/types';
import { hasSharedBot } from '../../../engine/sharedBots';
import { shortTimeLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { mainThreadOf } from '../../engineState/bots';
import { preloadThread } from '../../engineState/preloadThread';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { hasScreen } from '../../screens/table';
import { useWorkspace } from '../../screens/useWorkspace';
import { botLastActivity, botPreviewText, withLatestMessages } from './botFacts';
import { MainBotStar } from './MainBotStar';
import { StatusFace } from './StatusFace';

interface SidebarBotRowProps {
  bot: Bot;
  isSelected: boolean;
  /** It watches over the others. */
  isMain: boolean;
  isPinned: boolean;
  /** The day on which the times are read. */
  today: string;
  onTogglePin: (botId: string) => void;
}

/** Draws again only when something of its own bot has changed. */
export const SidebarBotRow = memo(function SidebarBotRow({
  bot: known,
  isSelected,
  isMain,
  isPinned,
  onTogglePin,
}: SidebarBotRowProps) {
  const { t } = useI18n();
  const { engine, ways } = useWorkspace();
  const bot = useStore(engine, (state) => withLatestMessages(known, state.threadsSeq70));
  const time = botLastActivity(bot);
  const preview = botPreviewText(bot) || bot.description || t('Открыть основной диалог');
  const pinLabel = t(isPinned ? 'Открепить {value0}' : 'Закрепить {value0}', { value0: bot.name });
  const PinIcon = isPinned ? PinOff : Pin;
  const className = ['r18-sb__row', isSelected && 'is-selected', isMain && 'is-chief60'];
  return (
    <div
      className={className.filter(Boolean).join(' ')}
      data-r18-sb-row={bot.id}
      data-chief60-row={isMain ? '' : undefined}
    >
      <button
        type="button"
        className="r18-sb__select"
        aria-current={isSelected ? 'page' : undefined}
        onClick={() => engine.selectThread(bot.id, mainThreadOf(bot))}
        onDoubleClick={() => ways.onOpenBotSettings?.(bot.id)}
        {...preloadThread(engine, bot.id, mainThreadOf(bot))}
      >
        <StatusFace bot={bot} size={36} />
        <span className="r18-sb__words">
          <span className="r18-sb__line">
            <strong>{bot.name}</strong>
            {bot.isDefault && <MainBotStar />}
            {isMain && <Screen name="ChiefOfStaffBadge" as="background" />}
            {time > 0 && (
              <time dateTime={new Date(time).toISOString()}>{shortTimeLabel(time)}</time>
            )}
          </span>
          <span className="r18-sb__line">
            {hasScreen('SharedBotBadge') && hasSharedBot(bot.id) ? (
              <>
                <Screen name="SharedBotBadge" as="background" props={{ bot, compact: true }} />
                <span className="iux-sb-preview">{preview}</span>
              </>
            ) : (
              <span className="r18-sb__preview">{preview}</span>
            )}
          </span>
        </span>
      </button>
      <button
        type="button"
        className="r18-sb__pin"
        data-r18-sb-pinbtn=""
        aria-pressed={isPinned}
        aria-label={pinLabel}
        title={pinLabel}
        onClick={() => onTogglePin(bot.id)}
      >
        <PinIcon size={16} aria-hidden="true" />
      </button>
    </div>
  );
});
