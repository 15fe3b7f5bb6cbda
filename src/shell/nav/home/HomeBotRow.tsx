import { Ellipsis, Pin } from 'lucide-react';
import { memo } from 'react';
import type { Bot } from '../../../engine/records/types';
import { botTimeLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { isBotBusy } from '../../engineState/bots';
import { ToolButton } from '../../kit/ToolButton';
import { Screen } from '../../screens/Screen';
import { botLastActivity, botPreviewText } from '../sidebar/botFacts';
import { StatusFace } from '../sidebar/StatusFace';
import type { BotGestures } from './useBotGestures';

interface HomeBotRowProps {
  bot: Bot;
  isActive: boolean;
  /** It watches over the others. */
  isMain: boolean;
  isPinned: boolean;
  gestures: BotGestures;
  onMore: (botId: string) => void;
}

export const HomeBotRow = memo(function HomeBotRow({
  bot,
  isActive,
  isMain,
  isPinned,
  gestures,
  onMore,
}: HomeBotRowProps) {
  const { t } = useI18n();
  const time = botLastActivity(bot);
  const moreLabel = t('Действия · {value0}', { value0: bot.name });
  const className = ['r18-botrow', isActive && 'is-active', isMain && 'is-chief60'];
  return (
    <div className={className.filter(Boolean).join(' ')} data-r18-bot-row={bot.id}>
      <button
        type="button"
        className="r18-botrow__main"
        aria-current={isActive ? 'page' : undefined}
        {...gestures(bot)}
      >
        <StatusFace bot={bot} size={44} />
        <span className="r18-botrow__words">
          <span className="r18-botrow__line">
            <strong>{bot.name}</strong>
            {isMain && (
              <Screen name="ChiefOfStaffBadge" as="background" props={{ compact: true }} />
            )}
            <Screen name="SharedBotBadge" as="background" props={{ bot, compact: true }} />
            {isPinned && <Pin size={12} role="img" aria-label={t('Закреплено')} />}
            {time > 0 && (
              <time className="r18-botrow__time" dateTime={new Date(time).toISOString()}>
                {botTimeLabel(time)}
              </time>
            )}
          </span>
          <span className="r18-botrow__preview">
            {isBotBusy(bot) ? (
              <em className="r18-typing">{t('Думает…')}</em>
            ) : (
              botPreviewText(bot) || bot.description || t('Начните разговор')
            )}
          </span>
        </span>
      </button>
      <ToolButton
        className="r18-botrow__more"
        data-r18-bot-more={bot.id}
        icon={Ellipsis}
        label={moreLabel}
        onClick={() => onMore(bot.id)}
      />
    </div>
  );
});
