import { Fragment, type RefObject, useCallback, useLayoutEffect, useRef } from 'react';
import { mainBotId } from '../../../bots/mainBot';
import { ChiefIncidents } from '../../../bots/manage/chief/ChiefIncidents';
import { useI18n } from '../../../i18n/I18nProvider';
import { findScrollParent } from '../../kit/findScrollParent';
import { Skeleton } from '../../kit/Skeleton';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { NewBotRow } from '../NewBotRow';
import { getPinnedBots, savePinnedBots, togglePin, usePinnedBots } from '../pins';
import { arrangeBots, SIDEBAR_PINS } from './arrangeBots';
import { getFolderThreads } from './botFacts';
import { PinnedBots } from './PinnedBots';
import { SidebarBotRow } from './SidebarBotRow';

const entry = { as: 'background', props: { variant: 'sidebar' } } as const;

/**
 * Returns a function that pins or unpins a bot. The bot then moves to another place, and the
 * focus moves with it.
 */
function useTogglePin() {
  const movedBotId = useRef<string | null>(null);
  useLayoutEffect(() => {
    const id = movedBotId.current;
    movedBotId.current = null;
    if (id === null || document.activeElement !== document.body) return;
    const name = JSON.stringify(id);
    document
      .querySelector<HTMLElement>(
        `[data-r18-sb-pin=${name}], [data-r18-sb-row=${name}] [data-r18-sb-pinbtn]`,
      )
      ?.focus();
  });
  return useCallback((botId: string) => {
    movedBotId.current = botId;
    savePinnedBots(togglePin(getPinnedBots() ?? [], botId, SIDEBAR_PINS));
  }, []);
}

/**
 * Scrolls to the selected bot when another one is selected, and when the visible part of the list
 * becomes lower or higher.
 */
function useSelectedInView(list: RefObject<HTMLElement | null>, selectedId?: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new selection is in another row
  useLayoutEffect(() => {
    let height: number | null | undefined;
    const sizes = new ResizeObserver(() => {
      const row = list.current?.querySelector('.is-selected');
      const visibleHeight = row && findScrollParent(row)?.clientHeight;
      // In a low window the whole sidebar scrolls. The list then also grows with its rows, which
      // must not undo what the user has scrolled.
      if (!row || visibleHeight === height) return;
      height = visibleHeight;
      row.scrollIntoView({ block: 'nearest' });
    });
    for (const element of [list.current, list.current?.parentElement])
      if (element) sizes.observe(element);
    return () => sizes.disconnect();
  }, [list, selectedId]);
}

function NoBots() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isLoading = useStore(engine, (state) => state.loading);
  const hasFailed = useStore(engine, (state) => state.coreError !== null);
  // If the bots could not be loaded, the chat shows the error.
  if (hasFailed) return null;
  if (isLoading) {
    return (
      <div className="r18-sb__loading">
        <Skeleton label={t('Загружаем…')} lines={6} />
      </div>
    );
  }
  return <p className="r18-sb__empty">{t('Создайте первого ассистента кнопкой с плюсом.')}</p>;
}

export function SidebarBots() {
  const { engine, navigation, callbacks } = useWorkspace();
  const showMainBot = useStore(navigation, (state) => state.showMainBot);
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selection?.botId);
  const pins = usePinnedBots() ?? [];
  const onTogglePin = useTogglePin();
  const hasThreads = bots.some((bot) => getFolderThreads(bot).length > 0);
  const list = useRef<HTMLDivElement>(null);
  useSelectedInView(list, selectedId);

  const { pinned, rest } = arrangeBots(bots, pins, showMainBot);
  const main = bots.find((bot) => bot.id === mainBotId(bots));
  const incidents = main && <ChiefIncidents bot={main} placement="sidebar" />;
  return (
    <>
      <PinnedBots bots={pinned} selectedId={selectedId} onUnpin={onTogglePin} />
      <div
        ref={list}
        className={hasThreads ? 'r18-sb__list has-threads' : 'r18-sb__list'}
        data-r18-sb-list=""
      >
        {main && !rest.includes(main) && incidents}
        {rest.map((bot) => (
          <Fragment key={bot.id}>
            <SidebarBotRow
              bot={bot}
              isSelected={bot.id === selectedId}
              isChief={bot === main}
              isPinned={pins.includes(bot.id)}
              onTogglePin={onTogglePin}
            />
            {bot === main && incidents}
          </Fragment>
        ))}
        {pinned.length + rest.length === 0 ? (
          <NoBots />
        ) : (
          <NewBotRow onCreate={callbacks.onCreate} avatarSize={36} />
        )}
        <Screen name="PrivateBotsGate" {...entry} />
        <Screen name="ArchivedBotsList" {...entry} />
      </div>
    </>
  );
}
