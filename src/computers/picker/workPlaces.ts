import {
  browserReadiness,
  effectiveApprovalMode,
  effectiveSurface,
  isCloudPageWithoutDesktop,
  localComputerReadiness,
  type SurfaceReadiness,
  surfaceChangeRefusal,
  surfaceReady,
  surfaceUnknown,
  withOnlineMac,
} from '../../engine/computerGuards';
import { type LocalComputerNotice, localComputerNotice } from '../../engine/localHost';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ApprovalMode, Bot, ComputerRow, Thread } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import {
  findComputerStatus,
  instanceOfSelection,
  taskOfThread,
} from '../../shell/engineState/screen/surfaceRules';
import type { SettingScope, Surface, SurfaceStatus } from '../../shell/engineState/types';
import type { BestComputers } from '../../shell/screens/lazyFunctions';

export type WorkPlaceId = Exclude<Surface, 'vm'>;

/** A thread can only choose some of the places that a bot can. */
const placesOfScope: Record<SettingScope, WorkPlaceId[]> = {
  bot: ['chat', 'browser', 'cloud', 'local', 'auto'],
  thread: ['browser', 'local', 'auto'],
};

export interface WorkPlacesInput {
  bot: Bot;
  threadId: string;
  scope: SettingScope;
  instances: ProviderInstance[];
  status: SurfaceStatus | null;
  computers: BestComputers;
  /** Whether this computer is not a Mac. Other computers need no macOS permissions. */
  isNotMac: boolean;
  /** Whether "this computer" is also offered while it is not connected. Phones hide it then. */
  showsAbsentComputer: boolean;
}

export interface WorkPlaces {
  bot: Bot;
  thread: Thread | undefined;
  instance: ProviderInstance | undefined;
  /** The access level that applies, whether it is inherited or not. */
  mode: ApprovalMode;
  /** The access level that is set in this scope. Null inherits the bot's level. */
  ownMode: ApprovalMode | null;
  current: Surface;
  botSurface: Surface;
  /** The engine's status of the computer on which the bot works. */
  row: ComputerRow | undefined;
  isPinned: boolean;
  /** Whether one of the user's Macs can be "this computer". */
  isMacOnline: boolean;
  listed: WorkPlaceId[];
  readiness: Record<WorkPlaceId, SurfaceReadiness>;
  refusals: Record<WorkPlaceId, string | null>;
  needsPermissions: boolean;
  hasNoBrowser: boolean;
  isComputerHidden: boolean;
  notice: LocalComputerNotice | null;
  /** Whether the selected place is ready. */
  isReady: boolean;
}

function isComputerReady(row: ComputerRow | undefined, surface: Surface): boolean {
  const kind = row?.kind === 'auto' ? row.autoKind : row?.kind;
  // The engine reports the user's own server as "vps", but it belongs to the "cloud" place.
  return row?.state === 'ready' && (kind === 'vps' ? 'cloud' : kind) === surface;
}

function getReadiness(
  { bot, status, computers, isNotMac }: WorkPlacesInput,
  instance: ProviderInstance | undefined,
  row: ComputerRow | undefined,
  mode: ApprovalMode,
): Record<WorkPlaceId, SurfaceReadiness> {
  const done = translate('Готово');
  const browser = browserReadiness(bot, instance, status?.config ?? null, status?.configError);
  const isOnlyInApp = isNotMac || isCloudPageWithoutDesktop();
  const localReadiness = localComputerReadiness(
    row,
    instance,
    mode,
    status?.computersError,
    isOnlyInApp,
  );
  const local = withOnlineMac(localReadiness, computers.local !== null);
  const cloud = computers.cloud
    ? surfaceReady(computers.cloud.text)
    : isComputerReady(row, 'cloud')
      ? surfaceReady(translate('Подключено'))
      : surfaceUnknown(translate('Не подключено'));
  const auto =
    browser.available || local.available
      ? surfaceReady(done)
      : { ...surfaceUnknown(translate('Tolva проверит доступное окружение')), available: true };
  return { chat: surfaceReady(done), browser, cloud, local, auto };
}

/** Returns where a bot or thread can work, and for every other place the reason why not. */
export function getWorkPlaces(input: WorkPlacesInput): WorkPlaces {
  const { bot, threadId, scope, instances, status, isNotMac } = input;
  const isForBot = scope === 'bot';
  const thread = taskOfThread(bot, threadId);
  const instance = instanceOfSelection(bot, thread, instances);
  const row = findComputerStatus(status?.computers ?? [], bot.id, isForBot ? undefined : threadId);
  const mode = effectiveApprovalMode(bot, isForBot ? undefined : thread);
  const isPinned = Boolean(thread?.surface && thread.surfaceSource !== 'auto');
  const botSurface = effectiveSurface(bot);
  const threadSurface = (isPinned && thread?.surface) || 'auto';
  const current = isForBot ? botSurface : threadSurface;
  const readiness = getReadiness(input, instance, row, mode);
  const { browser, local, cloud, auto } = readiness;

  const getRefusal = (id: WorkPlaceId): string | null =>
    surfaceChangeRefusal(bot, thread, id, browser, local, scope) ??
    (id === 'cloud' && !cloud.available ? translate('Облачный компьютер не подключён') : null);
  const screenTools = instance?.capabilities?.localComputerMcp;
  const config = status?.config;
  const isComputerHidden = !input.showsAbsentComputer && !local.available;
  const isReadyAt: Partial<Record<Surface, boolean>> = {
    chat: true,
    auto: auto.state === 'ready',
    browser: browser.available,
    local: local.available,
  };
  return {
    bot,
    thread,
    instance,
    mode,
    ownMode: isForBot ? mode : (thread?.approvalMode ?? null),
    current,
    botSurface,
    row,
    isPinned,
    isMacOnline: input.computers.local !== null,
    listed: placesOfScope[scope].filter(
      (id) => id !== 'local' || id === current || !isComputerHidden,
    ),
    readiness,
    refusals: {
      chat: getRefusal('chat'),
      browser: getRefusal('browser'),
      cloud: getRefusal('cloud'),
      local: getRefusal('local'),
      auto: getRefusal('auto'),
    },
    needsPermissions:
      !isNotMac &&
      !local.available &&
      local.state !== 'pending' &&
      !status?.computersError &&
      screenTools !== false &&
      !(screenTools === 'full-access' && mode !== 'full'),
    hasNoBrowser:
      !browser.available &&
      browser.state !== 'pending' &&
      Boolean(config) &&
      (config?.features?.browser === false ||
        config?.browserEngine?.kind !== 'engine' ||
        Boolean(config.browserEngine.noChrome)),
    isComputerHidden,
    notice: localComputerNotice(config?.host579d, row),
    isReady: isReadyAt[current] ?? isComputerReady(row, current),
  };
}
