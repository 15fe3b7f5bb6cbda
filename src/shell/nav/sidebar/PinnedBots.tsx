/*
 * Shows the pinned bots as tiles in the order in which they are given. `PinnedBots` passes list
 * data to memoized tiles, and each tile adds the latest messages from the engine itself, so a
 * message need not render the whole section again.
 */
import { memo } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../engineState/threads/bots';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { BotTile } from './BotTile';
import { withLatestMessages } from './botFacts';
import { StatusAvatar } from './StatusAvatar';

interface PinnedBotProps {
  bot: Bot;
  isSelected: boolean;
  /**
   * Should stay the same function between renders, or `memo` has no effect.
   */
  onUnpin: (botId: string) => void;
}

const PinnedBot = memo(function PinnedBot({ bot: known, isSelected, onUnpin }: PinnedBotProps) {
  const { engine } = useWorkspace();
  // Merges the messages inside the selector, so the tile subscribes to the result for its own bot.
  const bot = useStore(engine, (state) => withLatestMessages(known, state.threadsSeq70));
  return (
    <BotTile
      bot={bot}
      avatar={<StatusAvatar bot={bot} size={44} />}
      isSelected={isSelected}
      hasStar={bot.isDefault}
      data-r18-sb-pin={bot.id}
      title={bot.name}
      aria-keyshortcuts="Delete"
      onClick={() => engine.selectThread(bot.id, getMainThreadId(bot))}
      onContextMenu={(event) => {
        // Keeps the browser's context menu from opening over a tile that is about to disappear.
        event.preventDefault();
        onUnpin(bot.id);
      }}
      onKeyDown={(event) => {
        // A right click unpins the bot. These keys do the same, because not every keyboard has a
        // key for the context menu.
        if (event.key === 'Delete' || event.key === 'Backspace') onUnpin(bot.id);
      }}
    />
  );
});

interface PinnedBotsProps {
  bots: Bot[];
  selectedId: string | undefined;
  onUnpin: (botId: string) => void;
}

export function PinnedBots({ bots, selectedId, onUnpin }: PinnedBotsProps) {
  const { t } = useI18n();
  // An empty section with a label would still be announced as a region of the page.
  if (bots.length === 0) return null;
  return (
    <section className="r18-sb__pins" data-r18-sb-pins="" aria-label={t('Закреплённые боты')}>
      {bots.map((bot) => (
        <PinnedBot key={bot.id} bot={bot} isSelected={bot.id === selectedId} onUnpin={onUnpin} />
      ))}
    </section>
  );
}
