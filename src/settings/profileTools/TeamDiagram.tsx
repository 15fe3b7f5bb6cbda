/*
 * Draws the workspace in the centre and up to twelve bots around it as buttons that open their
 * main threads. The positions are computed here and handed to the stylesheet as CSS variables, so
 * the layout itself depends on TeamDiagram.css.
 */
import type { CSSProperties } from 'react';
import { ChatMascot, LumiEye } from '../../bots';
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { useStore } from '../../shell/kit/useStore';
import { BotMark } from '../../shell/screens/BotMark';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { countThreads, formatCount, getRingPositions } from './teamStats';
import { useOpenThread } from './useOpenThread';
import './TeamDiagram.css';

/** There is no room for more bots around the centre. */
const MAX_BOTS = 12;
/**
 * From the seventh visible bot on, the section gets the extra class team-diagram--many.
 */
const MAX_BOTS_WITH_RING = 6;

/** Shows the bots around the workspace. A click opens the main thread of a bot. */
export function TeamDiagram() {
  const { t } = useI18n();
  const bots = useStore(useWorkspace().engine, (state) => state.bots);
  const openThread = useOpenThread();
  // Bots beyond the limit are not drawn but still count in the centre: a team of 15 shows 12
  // buttons and the number 15.
  const visibleBots = bots.slice(0, MAX_BOTS);
  // Computed from the visible bots, so each index matches one position. The largest y goes to the
  // stylesheet as --lowest; the 0 in Math.max keeps it from becoming -Infinity when there are no
  // bots.
  const positions = getRingPositions(visibleBots.length);
  return (
    <section
      className={
        visibleBots.length > MAX_BOTS_WITH_RING ? 'team-diagram team-diagram--many' : 'team-diagram'
      }
      aria-label={t('Схема команды')}
      style={{ '--lowest': Math.max(0, ...positions.map(({ y }) => y)) } as CSSProperties}
    >
      <div className="team-diagram__centre">
        <LumiEye seed="tolva" size={54} />
        <strong>{t('Tolva Node')}</strong>
        <small>{formatCount('bots', bots.length)}</small>
      </div>
      {visibleBots.map((bot, index) => {
        // With no threads counted, the button names the main thread instead of showing a zero.
        const threads = countThreads(bot);
        return (
          <button
            key={bot.id}
            type="button"
            title={bot.name}
            style={{ '--x': positions[index]?.x, '--y': positions[index]?.y } as CSSProperties}
            onClick={() => openThread(bot.id, getMainThreadId(bot))}
          >
            <ChatMascot bot={bot} size={36} />
            <strong>
              {bot.name} <BotMark bot={bot} />
            </strong>
            <small>{threads > 0 ? formatCount('threads', threads) : t('Основной диалог')}</small>
          </button>
        );
      })}
    </section>
  );
}
