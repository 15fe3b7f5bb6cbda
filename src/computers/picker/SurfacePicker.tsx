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
import { detectBridgePlatform } from '../macs/finder/detectBridge';
import { hostIsCloud } from '../macs/macDevice';
import { findPlaces } from './findPlaces';
import './SurfacePicker.css';

const SurfacePanel = lazyNamed(() => import('./SurfacePanel'), 'SurfacePanel');
const AccountMacChip = lazyNamed(() => import('../macs/MacHeaderChip'), 'AccountMacChip');

interface SurfacePickerProps {
  /** The open bot and thread unless given. */
  bot?: Bot;
  threadId?: string;
  onOpenLiveScreen?: () => void;
  onOpenSettings?: (tab: string) => void;
}

export function SurfacePicker({ bot: wanted, threadId, ...ways }: SurfacePickerProps) {
  const { engine } = useWorkspace();
  const selected = useStore(engine, (state) => state.selectedBot);
  const selection = useStore(engine, (state) => state.selection);
  // Without the engine only the names of bots are known, not their places and rights.
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const bot = wanted ?? selected;
  if (!bot || isOffline) return null;
  const open = bot.id === selected?.id ? selection?.threadId : undefined;
  const thread = threadId ?? open ?? getMainThreadId(bot);
  if (!thread) return null;
  return <PickerOfThread key={`${bot.id} ${thread}`} bot={bot} threadId={thread} {...ways} />;
}

interface PickerOfThreadProps extends Omit<SurfacePickerProps, 'bot' | 'threadId'> {
  bot: Bot;
  threadId: string;
}

/** Says where a bot works and what it may do there, and opens the choice of both. */
function PickerOfThread({ bot, threadId, ...ways }: PickerOfThreadProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { capabilities } = useDeviceProfile();
  const instances = useStore(engine, (state) => state.instances);
  const status = useStore(engine, (state) => state.surfaceStatus);
  // Null until it is opened for the first time; then it keeps what came of the last choice.
  const [isOpen, setOpen] = useState<boolean | null>(null);
  const [scope, setScope] = useState<SettingScope>('bot');
  const [computers, setComputers] = useState<BestComputers>({ cloud: null, local: null });
  const trigger = useRef<HTMLButtonElement>(null);
  const panelId = useId();
  const places = findPlaces({
    bot,
    threadId,
    scope,
    instances,
    status,
    computers,
    isNoMac: !hasDesktopBridge() && detectBridgePlatform() === 'other',
    showsAbsentComputer: capabilities.allowLocalSurfaceWithoutOnlineHost,
  });
  const surface = surfaceLabel(effectiveSurface(bot, places.thread));
  const access = approvalModeLabel(effectiveApprovalMode(bot, places.thread));
  const label = t('Место работы бота: {value0}. Уровень доступа: {value1}', {
    value0: surface,
    value1: access,
  });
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
            {...ways}
          />
        </Suspense>
      )}
    </span>
  );
}
