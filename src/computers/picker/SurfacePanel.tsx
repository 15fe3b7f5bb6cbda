/*
 * Builds the panel in which the user sees and changes where a bot works and what it may do. The
 * outer component holds the running choice and stays mounted, while the inner one exists only
 * while the panel is open. Mounting the inner one starts the polling of computers and, if needed,
 * a status check; unmounting it ends the polling. Places come in ready-made from the parent, and
 * the computers found here go back to the parent through its setter.
 */
import { X } from 'lucide-react';
import { type Dispatch, type RefObject, type SetStateAction, useEffect, useState } from 'react';
import { effectiveSurface } from '../../engine/computerGuards';
import { useI18n } from '../../i18n/I18nProvider';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import type { SettingScope } from '../../shell/engineState/types';
import { AnchoredPanel } from '../../shell/kit/AnchoredPanel';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { Segmented } from '../../shell/kit/Segmented';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { type BestComputers, lazyFunctions } from '../../shell/screens/lazyFunctions';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AccessLevel } from './AccessLevel';
import { ReadinessStrip } from './ReadinessStrip';
import type { SetupActions } from './SetupPanel';
import { SurfaceChoiceResult } from './SurfaceChoiceResult';
import { SurfaceNotes, SurfaceOptions } from './SurfaceOptions';
import { type SettingsAnchor, setPendingSettingsAnchor } from './settingsAnchor';
import { type SurfaceChoice, useSurfaceChoice } from './useSurfaceChoice';
import type { WorkPlaceId, WorkPlaces } from './workPlaces';

/**
 * One minute in milliseconds: a status checked 75 seconds ago is refreshed on opening, one checked
 * 45 seconds ago is used as it is.
 */
const STALE_AFTER_MS = 60_000;
/**
 * Eight seconds between polls, counted from timer tick to timer tick and not from the previous
 * answer.
 */
const POLL_INTERVAL_MS = 8000;

type SetComputers = Dispatch<SetStateAction<BestComputers>>;

interface SurfacePanelProps {
  id: string;
  places: WorkPlaces;
  threadId: string;
  scope: SettingScope;
  setScope: (scope: SettingScope) => void;
  computers: BestComputers;
  setComputers: SetComputers;
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
  onOpenLiveScreen?: () => void;
  /**
   * Also decides what is shown: without it the setup panels get no settings buttons, and the bot
   * access section is left out.
   */
  onOpenSettings?: (tab: string) => void;
}

/** Polls the bot's computers while the panel is open. */
function useBestComputers(botId: string, onFound: SetComputers): void {
  const { engine } = useWorkspace();
  // biome-ignore lint/correctness/useExhaustiveDependencies: `onFound` is a state setter, which never changes
  useEffect(() => {
    const { computers } = lazyFunctions;
    // Belongs to this run of the effect. The setter lives in the parent and outlasts the panel, so
    // a late answer has to be held back here; otherwise the computers of the previous bot could
    // overwrite those of the next.
    let isOpen = true;
    const load = () => {
      // The timer keeps ticking in a hidden tab, but no request is sent; after the tab is shown
      // again, the next tick loads.
      if (document.hidden) return;
      // A failed search clears both computers, so that an old result is not shown as still
      // present.
      computers.findBest(engine, botId).then(
        (found) => isOpen && onFound(found),
        () => isOpen && onFound({ cloud: null, local: null }),
      );
    };
    // The interval fires for the first time only after its full delay, so the first search is
    // started by hand.
    load();
    const timer = window.setInterval(load, POLL_INTERVAL_MS);
    return () => {
      isOpen = false;
      window.clearInterval(timer);
    };
  }, [engine, botId]);
}

/** Refreshes the status when the panel opens, if the last check is too old. */
function useSurfaceStatusCheck() {
  const { engine } = useWorkspace();
  const { running, run } = useAction();
  // The opening check and both recheck buttons use this one function and therefore share one
  // progress state.
  const recheck = () => run('recheck', engine.refreshSurfaceStatus);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once, when the panel opens
  useEffect(() => {
    // Read directly from the engine and not subscribed to: the age matters at the moment of
    // opening only. With no status at all, a check starts as well.
    const { surfaceStatus } = engine.get();
    if (!surfaceStatus || Date.now() - surfaceStatus.checkedAt > STALE_AFTER_MS) void recheck();
  }, []);
  return { isChecking: running !== null, recheck };
}

/**
 * Gives the anchored panel the first button in document order, or null if there is none.
 */
const findFirst = (panel: HTMLElement) => panel.querySelector<HTMLElement>('button');

/**
 * `useSurfaceChoice` is called here and not in `OpenPanel`, so that a change is still saved, and
 * its result kept, when the panel closes.
 */
export function SurfacePanel({ isOpen, ...props }: SurfacePanelProps & { isOpen: boolean }) {
  // Gets isOpen too, because this hook keeps running while the panel is closed.
  const choice = useSurfaceChoice(props.places, props.threadId, props.scope, isOpen);
  // Closing unmounts the inner panel, which drops the expanded place and clears the timer. Opening
  // it again starts afresh with a search and an age check.
  return isOpen && <OpenPanel {...props} choice={choice} />;
}

function OpenPanel({
  id,
  places,
  threadId,
  scope,
  setScope,
  computers,
  setComputers,
  trigger,
  onClose,
  onOpenLiveScreen,
  onOpenSettings,
  choice,
}: SurfacePanelProps & { choice: SurfaceChoice }) {
  const { t } = useI18n();
  const { bot } = places;
  const { isChecking, recheck } = useSurfaceStatusCheck();
  // Shared by the readiness strip, which can open the setup of a place, and by the option rows,
  // which unfold and fold it.
  const [expanded, setExpanded] = useState<WorkPlaceId | null>(null);
  useBestComputers(bot.id, setComputers);
  // Disables the scope switch during a save, so that the scope stays the same until the running
  // choice is done.
  const isBusy = choice.running !== null;
  const isForBot = scope === 'bot';
  // In bot scope the thread is left out on purpose. If the bot works in 'browser' and the dialog
  // has its own 'local', the header names the browser for the bot and the dialog's place for the
  // dialog.
  const surface = effectiveSurface(bot, isForBot ? undefined : places.thread);
  const place = surfaceLabel(surface);

  // Passed down to every setup panel. The cloud counts as offered unless the search says false:
  // the cleared result after a failed search has no such field, so undefined still offers it.
  const setup: SetupActions = {
    openSettings: onOpenSettings
      ? (anchor?: SettingsAnchor) => {
          // The anchor must be stored before the settings open, so that it is already there when
          // they look for it. Without an anchor, the pending one is left as it is.
          if (anchor) setPendingSettingsAnchor(anchor);
          onClose();
          onOpenSettings('computers');
        }
      : undefined,
    isCloudOffered: computers.isCloudOffered !== false,
    recheck: (
      <Button size="sm" disabled={isChecking} onClick={recheck}>
        {isChecking && <Spinner />}
        {t('Проверить снова')}
      </Button>
    ),
  };
  return (
    <AnchoredPanel
      label={t('Окружение и доступ: {value0}', { value0: bot.name })}
      trigger={trigger}
      width={400}
      onClose={onClose}
      findFirst={findFirst}
      dataAttributes={(isSheet) => ({ id, 'data-surface-layout': isSheet ? 'sheet' : 'popover' })}
    >
      <header className="anchored-panel__head">
        <div>
          <span className="eyebrow">{t('Окружение и безопасность')}</span>
          <h2>{t('Где работает бот')}</h2>
          <p role="status">{t('Сейчас: {value0}', { value0: place })}</p>
        </div>
        <IconButton label={t('Закрыть настройки окружения')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <div className="anchored-panel__body surface-panel">
        <ReadinessStrip places={places} onSetUp={setExpanded}>
          <RefreshButton
            isIconOnly
            label={t('Проверить подключение снова')}
            isLoading={isChecking}
            onRefresh={recheck}
          />
        </ReadinessStrip>
        <Segmented
          label={t('Область настройки')}
          options={[
            { value: 'bot', label: t('Для всех диалогов') },
            { value: 'thread', label: t('Только этот диалог') },
          ]}
          value={scope}
          disabled={isBusy}
          onChange={setScope}
        />
        <section className="surface-group">
          <h3>
            {t('Место работы')}
            <small>
              {isForBot ? t('для бота и его диалогов') : t('только для текущего диалога')}
            </small>
          </h3>
          <SurfaceOptions
            places={places}
            scope={scope}
            choice={choice}
            computers={computers}
            setup={setup}
            expanded={expanded}
            setExpanded={setExpanded}
          />
        </section>
        <RevealWhenLoaded className="surface-panel">
          <Screen
            name="CompactComputerPicker"
            as="background"
            props={{ botId: bot.id, surface: places.current, onNavigate: onClose }}
          />
          {onOpenLiveScreen && (
            <div className="surface-live">
              <Button
                size="sm"
                onClick={() => {
                  // The panel closes first, so that it does not stay open over the live screen.
                  onClose();
                  onOpenLiveScreen();
                }}
              >
                {t('Открыть Live Screen')}
              </Button>
              <p>{t('Посмотрите, какой браузер или экран действительно доступен боту.')}</p>
            </div>
          )}
          {isForBot && <SurfaceNotes places={places} />}
          <AccessLevel places={places} threadId={threadId} scope={scope} choice={choice} />
          {onOpenSettings && <Screen name="BotAccessPanel" as="background" props={{ bot }} />}
        </RevealWhenLoaded>
      </div>
      <SurfaceChoiceResult choice={choice} />
    </AnchoredPanel>
  );
}
