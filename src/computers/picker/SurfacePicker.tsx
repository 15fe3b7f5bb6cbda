/*
 * Puts a button in the page that tells where a bot works and how much access it has, and opens the
 * panel for changing both. The outer component settles which bot and thread are meant, and renders
 * nothing if either is missing or the app is offline. The inner one subscribes to the engine,
 * computes the places on each render and feeds the same result to the button and the panel. The
 * scope and the computers found are held here, so they survive the closing of the panel.
 */
import { ChevronDown, Monitor } from 'lucide-react';
import { Suspense, useId, useRef, useState } from 'react';
import { effectiveApprovalMode, effectiveSurface } from '../../engine/computerGuards';
import { hasDesktopBridge } from '../../engine/desktopBridge';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import { approvalModeLabel } from '../../shell/engineState/session/approvalRules';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { SettingScope } from '../../shell/engineState/types';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import type { BestComputers } from '../../shell/screens/lazyFunctions';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { detectBridgePlatform } from '../macs/bridgeFinder/detectBridge';
import { hostIsCloud } from '../macs/macDevice';
import { getWorkPlaces } from './workPlaces';
import './SurfacePicker.css';

/**
 * Loaded on demand: the code of the panel is fetched when it is first rendered, that is, on the
 * first opening.
 */
const SurfacePanel = lazyNamed(() => import('./SurfacePanel'), 'SurfacePanel');
const AccountMacChip = lazyNamed(() => import('../macs/MacHeaderChip'), 'AccountMacChip');

interface SurfacePickerProps {
  /** Defaults to the open bot and thread. */
  bot?: Bot;
  /**
   * Wins over the open thread and over the bot's main thread.
   */
  threadId?: string;
  onOpenLiveScreen?: () => void;
  onOpenSettings?: (tab: string) => void;
}

export function SurfacePicker({ bot: givenBot, threadId, ...callbacks }: SurfacePickerProps) {
  const { engine } = useWorkspace();
  const selected = useStore(engine, (state) => state.selectedBot);
  const selection = useStore(engine, (state) => state.selection);
  // Offline only the names of the bots are known, not their places and access levels.
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const bot = givenBot ?? selected;
  if (!bot || isOffline) return null;
  // The open thread belongs to the selected bot. If bot B is passed in while bot A is open, A's
  // thread must not be used for B, so this stays undefined and B's main thread is taken.
  const openThreadId = bot.id === selected?.id ? selection?.threadId : undefined;
  const thread = threadId ?? openThreadId ?? getMainThreadId(bot);
  // A bot may have no thread at all to fall back on; then there is nothing to show a place for.
  if (!thread) return null;
  // The key ties the state to one bot and thread. Switching either mounts a new picker, so an open
  // panel, the scope and the result of a choice do not carry over to another dialog.
  return (
    <ThreadSurfacePicker key={`${bot.id} ${thread}`} bot={bot} threadId={thread} {...callbacks} />
  );
}

interface ThreadSurfacePickerProps extends Omit<SurfacePickerProps, 'bot' | 'threadId'> {
  bot: Bot;
  threadId: string;
}

/**
 * A button that shows the place and access level of a bot and opens the panel that changes them.
 */
function ThreadSurfacePicker({ bot, threadId, ...callbacks }: ThreadSurfacePickerProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { capabilities } = useDeviceProfile();
  // These two subscriptions make the button follow the engine, for example when a status check
  // started by the panel brings a new status.
  const instances = useStore(engine, (state) => state.instances);
  const status = useStore(engine, (state) => state.surfaceStatus);
  // Null until the panel is first opened. After that it stays mounted, so that it keeps the
  // result of the last choice.
  const [isOpen, setOpen] = useState<boolean | null>(null);
  // Starts with the bot as a whole; the panel's switch narrows it to the dialog.
  const [scope, setScope] = useState<SettingScope>('bot');
  // Filled by the polling in the panel, so both are null until it is first opened. They are kept
  // here because the places, and with them the dot on the button, are computed from them.
  const [computers, setComputers] = useState<BestComputers>({ cloud: null, local: null });
  // Tells the panel which button it belongs to.
  const trigger = useRef<HTMLButtonElement>(null);
  const panelId = useId();
  // The scope is part of the input, so flipping the switch in the panel recomputes the places for
  // both the panel and the dot. The page counts as not on a Mac only if there is no desktop bridge
  // and the detected platform is 'other'.
  const places = getWorkPlaces({
    bot,
    threadId,
    scope,
    instances,
    status,
    computers,
    isNotMac: !hasDesktopBridge() && detectBridgePlatform() === 'other',
    showsAbsentComputer: capabilities.allowLocalSurfaceWithoutOnlineHost,
  });
  // The button describes the open dialog, so the thread is taken into account here whatever scope
  // the panel is set to. The access level on the next line follows the same rule.
  const surface = surfaceLabel(effectiveSurface(bot, places.thread));
  const access = approvalModeLabel(effectiveApprovalMode(bot, places.thread));
  // Used both as the accessible name and as the tooltip, since the visible text is just two short
  // words and a dot.
  const label = t('Место работы бота: {value0}. Уровень доступа: {value1}', {
    value0: surface,
    value1: access,
  });
  // Each lazy part has its own Suspense with an empty fallback, so the button stays visible while
  // their code loads. The click negates the state: null and false both become true, and true
  // becomes false, so null never returns after the first opening. The button refers to the panel's
  // id only while the panel is open.
  return (
    <span className="surface-picker">
      <Suspense fallback={null}>
        {hostIsCloud(status?.config?.host579d) && <AccountMacChip />}
      </Suspense>
      <button
        ref={trigger}
        type="button"
        className="surface-picker__trigger"
        aria-haspopup="dialog"
        aria-expanded={isOpen === true}
        aria-controls={isOpen ? panelId : undefined}
        aria-label={label}
        title={label}
        onClick={() => setOpen(!isOpen)}
      >
        <Monitor aria-hidden="true" />
        <span className="surface-picker__place">{surface}</span>
        <span className={places.isReady ? 'surface-dot is-ready' : 'surface-dot'} />
        <span className="surface-picker__access">{access}</span>
        <ChevronDown aria-hidden="true" />
      </button>
      {isOpen !== null && (
        <Suspense fallback={null}>
          <SurfacePanel
            id={panelId}
            isOpen={isOpen}
            places={places}
            threadId={threadId}
            scope={scope}
            setScope={setScope}
            computers={computers}
            setComputers={setComputers}
            trigger={trigger}
            onClose={() => setOpen(false)}
            {...callbacks}
          />
        </Suspense>
      )}
    </span>
  );
}
