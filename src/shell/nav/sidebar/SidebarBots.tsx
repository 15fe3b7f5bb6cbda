import { Fragment, Suspense, useCallback, useLayoutEffect, useRef } from 'react';
import { mainBotId } from '../../../bots/mainBot';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { Skeleton } from '../../kit/Skeleton';
import { useStore } from '../../kit/useStore';
import type { WorkspaceStore } from '../../stores/types';
import { getPinnedBots, savePinnedBots, togglePin, usePinnedBots } from '../pins';
import { arrangeBots, SIDEBAR_PINS } from './arrangeBots';
import { ChiefIncidents } from './ChiefIncidents';
import { PinnedBots } from './PinnedBots';
import { SidebarBotRow } from './SidebarBotRow';
import { slots } from './slots';
import { useToday } from './useToday';

interface SidebarBotsProps {
  engine: EngineState;
  wave2B: WorkspaceStore;
  showMainBot: boolean;
  canCreate: boolean;
  onOpenBotSettings?: (botId: string) => void;
}

/** Changes a bot's pin. The bot moves to another place then, and the focus goes with it. */
function useTogglePin() {
  const moved = useRef<string | null>(null);
  useLayoutEffect(() => {
    const id = moved.current;
    moved.current = null;
    if (id === null || document.activeElement !== document.body) return;
    const name = JSON.stringify(id);
    document
      .querySelector<HTMLElement>(
        `[data-r18-sb-pin=${name}], [data-r18-sb-row=${name}] [data-r18-sb-pinbtn]`,
      )
      ?.focus();
  });
  return useCallback((botId: string) => {
    moved.current = botId;
    savePinnedBots(togglePin(getPinnedBots() ?? [], botId, SIDEBAR_PINS));
  }, []);
}

function NoBots({ engine, canCreate }: { engine: EngineState; canCreate: boolean }) {
  const { t } = useI18n();
  const isLoading = useStore(engine, (state) => state.loading);
  const hasFailed = useStore(engine, (state) => state.coreError !== null);
  // The chat says what went wrong.
  if (hasFailed) return null;
  if (isLoading) {
    return (
      <div className="r18-sb__loading">
        <Skeleton label={t('Загружаем…')} lines={6} />
      </div>
    );
  }
  return (
    <p className="r18-sb__empty">
      {canCreate ? t('Создайте первого ассистента кнопкой с плюсом.') : t('Ботов пока нет')}
    </p>
  );
}

export function SidebarBots({
  engine,
  wave2B,
  showMainBot,
  canCreate,
  onOpenBotSettings,
}: SidebarBotsProps) {
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selection?.botId);
  const inbox = useStore(wave2B, (state) => state.inbox);
  const pins = usePinnedBots() ?? [];
  const today = useToday();
  const onTogglePin = useTogglePin();

  const { pinned, rest } = arrangeBots(bots, pins, showMainBot);
  const main = bots.find((bot) => bot.id === mainBotId(bots));
  const incidents = main && (
    <ChiefIncidents engine={engine} bot={main} inbox={inbox} place="sidebar" />
  );
  return (
    <>
      <PinnedBots engine={engine} bots={pinned} selectedId={selectedId} onUnpin={onTogglePin} />
      <div className="r18-sb__list" data-r18-sb-list="">
        {main && !rest.includes(main) && incidents}
        {rest.map((bot) => (
          <Fragment key={bot.id}>
            <SidebarBotRow
              engine={engine}
              bot={bot}
              isSelected={bot.id === selectedId}
              isMain={bot === main}
              isPinned={pins.includes(bot.id)}
              today={today}
              onTogglePin={onTogglePin}
              onOpenBotSettings={onOpenBotSettings}
            />
            {bot === main && incidents}
          </Fragment>
        ))}
        {pinned.length + rest.length === 0 && <NoBots engine={engine} canCreate={canCreate} />}
        <Suspense fallback={null}>
          {slots.PrivateBotsGate && <slots.PrivateBotsGate variant="sidebar" />}
          {slots.ArchivedBotsList && <slots.ArchivedBotsList engine={engine} variant="sidebar" />}
        </Suspense>
      </div>
    </>
  );
}
