/*
 * Draws one bot as a row with a preview, the time of its last activity and a pin button. The bot
 * from the props is first merged with the latest messages of the engine, and the preview and the
 * time both come from that merged bot. The row does not change pins itself: it reports the bot's
 * id through `onTogglePin`, and the list then decides where the bot goes.
 */
import { memo } from 'react';
import { ChiefOfStaffBadge } from '../../../bots/manage/chief/ChiefOfStaffBadge';
import type { Bot } from '../../../engine/records/types';
import { isSharedBot } from '../../../engine/sharedBots';
import { shortTimeLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../engineState/threads/bots';
import { preloadThread } from '../../engineState/threads/preloadThread';
import { Row, RowTime } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { botLastActivity, botPreviewText, withLatestMessages } from './botFacts';
import { MainBotStar } from './MainBotStar';
import { PinButton } from './PinButton';
import { StatusAvatar } from './StatusAvatar';

interface SidebarBotRowProps {
  bot: Bot;
  /**
   * A flag instead of the selected id, so a new selection changes the props of two rows at most.
   */
  isSelected: boolean;
  /** Whether this is the main bot, which manages the others. */
  isChief: boolean;
  isPinned: boolean;
  /**
   * Must be the same function in each render of the list. A new one would defeat `memo` and render
   * all rows again.
   */
  onTogglePin: (botId: string) => void;
}

/** Renders again only when its own bot has changed. */
export const SidebarBotRow = memo(function SidebarBotRow({
  bot: known,
  isSelected,
  isChief,
  isPinned,
  onTogglePin,
}: SidebarBotRowProps) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  // Subscribes in the row, so a message that ends in one bot's thread renders this row and not its
  // neighbours.
  const bot = useStore(engine, (state) => withLatestMessages(known, state.threadsSeq70));
  // `||` also skips empty texts: a bot without messages shows its description, and one without a
  // description shows the invitation to open the chat.
  const preview = botPreviewText(bot) || bot.description || t('Открыть основной диалог');
  return (
    <Row
      className={isChief ? 'r18-sb__row is-chief60' : 'r18-sb__row'}
      data-r18-sb-row={bot.id}
      data-chief60-row={isChief ? '' : undefined}
      isSelected={isSelected}
      press={{
        className: 'r18-sb__select',
        title: bot.name,
        onClick: () => engine.selectThread(bot.id, getMainThreadId(bot)),
        // A browser sends the clicks before the double click, so the bot is already selected when
        // its settings open. Without the callback, nothing more happens.
        onDoubleClick: () => callbacks.onOpenBotSettings?.(bot.id),
        ...preloadThread(engine, bot.id, getMainThreadId(bot)),
      }}
      mark={<StatusAvatar bot={bot} size={36} />}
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
          {bot.isDefault && <MainBotStar />}
          {isChief && <ChiefOfStaffBadge />}
          <RowTime at={botLastActivity(bot)} format={shortTimeLabel} />
        </>
      }
      note={
        bot.shared || isSharedBot(bot) ? (
          <>
            <Screen name="SharedBotBadge" as="background" props={{ bot, compact: true }} />
            <span className="iux-sb-preview">{preview}</span>
          </>
        ) : (
          preview
        )
      }
      hidesActions
      actions={
        <PinButton
          className="r18-sb__pin"
          data-r18-sb-pinbtn=""
          bot={bot}
          isPinned={isPinned}
          onToggle={onTogglePin}
        />
      }
    />
  );
});
