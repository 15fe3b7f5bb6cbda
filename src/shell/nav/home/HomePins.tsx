/*
 * Draws the pinned bots as a row of tiles above the list. `HomePins` works out which tile is
 * selected and which has the star, so each memoized tile gets plain flags and redraws only when
 * its own values change.
 */
import { memo } from 'react';
import { ChatMascot } from '../../../bots';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId, isBotBusy } from '../../engineState/threads/bots';
import { BotTile } from '../sidebar/BotTile';
import { UnreadCount } from '../sidebar/UnreadCount';
import type { BotGestures } from './useBotGestures';

interface HomePinProps {
  bot: Bot;
  size: number;
  isActive: boolean;
  hasStar: boolean;
  gestures: BotGestures;
}

/**
 * The unread count covers the main thread of the bot only, not its other threads. The gesture
 * handlers are spread last, so they win over an earlier prop of the same name.
 */
const HomePin = memo(function HomePin({ bot, size, isActive, hasStar, gestures }: HomePinProps) {
  const { t } = useI18n();
  return (
    <BotTile
      bot={bot}
      avatar={
        <>
          <ChatMascot bot={bot} size={size} />
          <UnreadCount threadId={getMainThreadId(bot)} />
          {isBotBusy(bot) && (
            <span className="r18-pin__live" role="img" aria-label={t('Работает')} />
          )}
        </>
      }
      isSelected={isActive}
      hasStar={hasStar}
      className="r18-pin"
      data-r18-pin={bot.id}
      {...gestures(bot)}
    />
  );
});

interface HomePinsProps {
  bots: Bot[];
  /**
   * Compared by identity, so it must be the same object as in `bots`. If it is undefined, no tile
   * has a star.
   */
  starred: Bot | undefined;
  selectedId: string | undefined;
  size: number;
  gestures: BotGestures;
}

export function HomePins({ bots, starred, selectedId, size, gestures }: HomePinsProps) {
  const { t } = useI18n();
  // Leaves out the whole landmark, so that screen readers do not announce an empty navigation
  // area.
  if (bots.length === 0) return null;
  return (
    <nav className="r18-pins" data-r18-pinned="" aria-label={t('Закреплено')}>
      {bots.map((bot) => (
        <HomePin
          key={bot.id}
          bot={bot}
          size={size}
          isActive={bot.id === selectedId}
          hasStar={bot === starred}
          gestures={gestures}
        />
      ))}
    </nav>
  );
}
