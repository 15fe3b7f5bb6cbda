/*
 * Draws one bot of the home list: avatar, name, badges, time of the last activity, a line of text
 * and a button for more. Everything shown is derived from the bot record on each render, and the
 * row keeps no state. A press on the main part goes through the handlers that `gestures` creates
 * for this bot, while the button reports only the ID through `onMore`.
 */
import { Ellipsis, Pin } from 'lucide-react';
import { memo } from 'react';
import { ChiefOfStaffBadge } from '../../../bots/manage/chief/ChiefOfStaffBadge';
import type { Bot } from '../../../engine/records/types';
import { botTimeLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { isBotBusy } from '../../engineState/threads/bots';
import { Row, RowTime } from '../../kit/Row';
import { ToolButton } from '../../kit/ToolButton';
import { Screen } from '../../screens/Screen';
import { botLastActivity, botPreviewText } from '../sidebar/botFacts';
import { StatusAvatar } from '../sidebar/StatusAvatar';
import type { BotGestures } from './useBotGestures';

interface HomeBotRowProps {
  bot: Bot;
  isActive: boolean;
  /** Whether this is the main bot, which manages the others. */
  isMain: boolean;
  isPinned: boolean;
  gestures: BotGestures;
  /**
   * `HomeSheet` opens the models sheet here in the compact layout, and the actions sheet in the
   * wide one.
   */
  onMore: (botId: string) => void;
}

/**
 * `memo` helps only while `bot`, `gestures` and `onMore` keep their identity. A callback created
 * anew on each render of the parent would redraw every row.
 */
export const HomeBotRow = memo(function HomeBotRow({
  bot,
  isActive,
  isMain,
  isPinned,
  gestures,
  onMore,
}: HomeBotRowProps) {
  const { t } = useI18n();
  // Without a connection, the messages of a bot may be unknown.
  const isEmpty = bot.messages.length === 0 && !bot.hasMore;
  // The note takes the first that applies: busy, preview, description, invitation to start. With
  // no preview or description, a bot with 0 messages but `hasMore` set gets no note, because it
  // may have a conversation already.
  return (
    <Row
      className={isMain ? 'r18-botrow is-chief60' : 'r18-botrow'}
      data-r18-bot-row={bot.id}
      isSelected={isActive}
      press={{ className: 'r18-botrow__main', ...gestures(bot) }}
      mark={<StatusAvatar bot={bot} size={44} />}
      title={
        <>
          <strong>{bot.name}</strong>{' '}
          <Screen
            name="BotMark"
            as="background"
            props={{ bot, isDescribed: !botPreviewText(bot) }}
          />
        </>
      }
      aside={
        <>
          {isMain && <ChiefOfStaffBadge compact />}
          <Screen name="SharedBotBadge" as="background" props={{ bot, compact: true }} />
          {isPinned && <Pin size={12} role="img" aria-label={t('Закреплено')} />}
          <RowTime className="r18-botrow__time" at={botLastActivity(bot)} format={botTimeLabel} />
        </>
      }
      note={
        isBotBusy(bot) ? (
          <em className="r18-typing">{t('Думает…')}</em>
        ) : (
          botPreviewText(bot) || bot.description || (isEmpty && t('Начните разговор'))
        )
      }
      actions={
        <ToolButton
          className="r18-botrow__more"
          data-r18-bot-more={bot.id}
          icon={Ellipsis}
          label={t('Действия · {value0}', { value0: bot.name })}
          onClick={() => onMore(bot.id)}
        />
      }
    />
  );
});
