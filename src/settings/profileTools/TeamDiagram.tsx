import type { CSSProperties } from 'react';
import { ChatMascot, LumiEye } from '../../bots';
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { useStore } from '../../shell/kit/useStore';
import { BotMark } from '../../shell/screens/BotMark';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { countOf, countThreads, placesAround } from './rules';
import { useOpenThread } from './useOpenThread';
import './TeamDiagram.css';

/** More do not find room around the centre. */
const mostShown = 12;
const fewBots = 6;

/** The bots around the place where they live; a press opens a bot's main conversation. */
export function TeamDiagram() {
  const { t } = useI18n();
  const bots = useStore(useWorkspace().engine, (state) => state.bots);
  const openThread = useOpenThread();
  const shown = bots.slice(0, mostShown);
  const places = placesAround(shown.length);
  return (
    <section
      className={shown.length > fewBots ? 'team-diagram team-diagram--many' : 'team-diagram'}
      aria-label={t('Схема команды')}
      style={{ '--lowest': Math.max(0, ...places.map(({ y }) => y)) } as CSSProperties}
    >
      <div className="team-diagram__centre">
        <LumiEye seed="tolva" size={54} />
        <strong>{t('Tolva Node')}</strong>
        <small>{countOf('bots', bots.length)}</small>
      </div>
      {shown.map((bot, index) => {
        const threads = countThreads(bot);
        return (
          <button
            key={bot.id}
            type="button"
            title={bot.name}
            style={{ '--x': places[index]?.x, '--y': places[index]?.y } as CSSProperties}
            onClick={() => openThread(bot.id, getMainThreadId(bot))}
          >
            <ChatMascot bot={bot} size={36} />
            <strong>
              {bot.name} <BotMark bot={bot} />
            </strong>
            <small>{threads > 0 ? countOf('threads', threads) : t('Основной диалог')}</small>
          </button>
        );
      })}
    </section>
  );
}
