/*
 * Works out where a bot or one of its threads can work, which place is in force, and why the
 * others are refused. It gathers the thread, provider instance, computer row and approval mode for
 * the given scope, derives the readiness of each place from them, and then builds refusals, hints
 * and the list to show. It keeps no state, so the result has to be computed again whenever the
 * situation changes.
 */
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

/**
 * 'vm' can be in force as a surface, but it is not a place that can be picked. That is why the
 * current surface below has the wider type.
 */
export type PlaceId = Exclude<Surface, 'vm'>;

/** A bot may work at any of them, a thread of its own only at some. */
const placesOf: Record<SettingScope, PlaceId[]> = {
  bot: ['chat', 'browser', 'cloud', 'local', 'auto'],
  thread: ['browser', 'local', 'auto'],
};

export interface Situation {
  bot: Bot;
  threadId: string;
  scope: SettingScope;
  instances: ProviderInstance[];
  status: SurfaceStatus | null;
  computers: BestComputers;
  /** The page stands on a computer that is no Mac: nothing of macOS can be missing there. */
  isNoMac: boolean;
  /** Phones show this computer only when it is there. */
  showsAbsentComputer: boolean;
}

export interface Places {
  bot: Bot;
  thread: Thread | undefined;
  instance: ProviderInstance | undefined;
  /** The mode in force in this scope. */
  mode: ApprovalMode;
  /** What this scope has chosen itself; null follows the bot. */
  ownMode: ApprovalMode | null;
  current: Surface;
  botSurface: Surface;
  /** What the engine tells of the computer on which it works. */
  row: ComputerRow | undefined;
  /**
   * True when the thread has a surface that was not set automatically.
   */
  isPinned: boolean;
  listed: PlaceId[];
  readiness: Record<PlaceId, SurfaceReadiness>;
  refusals: Record<PlaceId, string | null>;
  needsPermissions: boolean;
  hasNoBrowser: boolean;
  isComputerHidden: boolean;
  notice: LocalComputerNotice | null;
  /** What is chosen can be used right now. */
  isReady: boolean;
}

/**
 * Tells whether the row reports a ready computer of the given kind. A row with kind 'auto' is
 * judged by the kind it resolved to: autoKind 'vps' becomes 'cloud', so the row matches 'cloud'.
 * Without a row the answer is false.
 */
function isAt(row: ComputerRow | undefined, surface: Surface): boolean {
  const kind = row?.kind === 'auto' ? row.autoKind : row?.kind;
  // Engines name the user's own server apart; it is the computer elsewhere all the same.
  return row?.state === 'ready' && (kind === 'vps' ? 'cloud' : kind) === surface;
}

function findReadiness(
  { bot, status, computers, isNoMac }: Situation,
  instance: ProviderInstance | undefined,
  row: ComputerRow | undefined,
  mode: ApprovalMode,
): Record<PlaceId, SurfaceReadiness> {
  const done = translate('Готово');
  const browser = browserReadiness(bot, instance, status?.config ?? null, status?.configError);
  // Either condition is enough to treat the local computer as reachable only from the app.
  const isOnlyInApp = isNoMac || isCloudPageWithoutDesktop();
  const found = localComputerReadiness(row, instance, mode, status?.computersError, isOnlyInApp);
  // A computer found by the search counts as online even if the engine's row does not say so yet,
  // but it cannot lift a 'blocked' state.
  const local =
    computers.local && found.state !== 'blocked' ? surfaceReady(translate('В сети')) : found;
  // The search result comes first, because it brings its own text; the engine's row is the second
  // source, and without either the cloud is not connected.
  const cloud = computers.cloud
    ? surfaceReady(computers.cloud.text)
    : isAt(row, 'cloud')
      ? surfaceReady(translate('Подключено'))
      : surfaceUnknown(translate('Не подключено'));
  // This place can be chosen even when neither browser nor computer is ready, so available is
  // forced to true. The state still comes from the unknown readiness, and the readiness test
  // further down therefore looks at the state and not at available.
  const auto =
    browser.available || local.available
      ? surfaceReady(done)
      : { ...surfaceUnknown(translate('Tolva проверит доступное окружение')), available: true };
  return { chat: surfaceReady(done), browser, cloud, local, auto };
}

/** Where a bot, or one thread of it, can work, and why not elsewhere. */
export function findPlaces(situation: Situation): Places {
  const { bot, threadId, scope, instances, status, isNoMac } = situation;
  const isForBot = scope === 'bot';
  const thread = taskOfThread(bot, threadId);
  const instance = instanceOfSelection(bot, thread, instances);
  // Bot scope asks for the row of the bot itself, without a thread; the mode on the next line is
  // chosen in the same way.
  const row = findComputerStatus(status?.computers ?? [], bot.id, isForBot ? undefined : threadId);
  const mode = effectiveApprovalMode(bot, isForBot ? undefined : thread);
  // A surface with the source 'auto' does not count as the user's choice. For example, 'browser'
  // with source 'auto' is not pinned, and the thread's current place becomes 'auto'; with a
  // missing source it is pinned.
  const isPinned = Boolean(thread?.surface && thread.surfaceSource !== 'auto');
  const botSurface = effectiveSurface(bot);
  const threadSurface = (isPinned && thread?.surface) || 'auto';
  const current = isForBot ? botSurface : threadSurface;
  const readiness = findReadiness(situation, instance, row, mode);
  const { browser, local, cloud, auto } = readiness;

  // The general rules speak first, and their reason wins. The cloud check only adds a reason where
  // they gave none; null means that the place may be chosen.
  const refusalOf = (id: PlaceId): string | null =>
    surfaceChangeRefusal(bot, thread, id, browser, local, scope) ??
    (id === 'cloud' && !cloud.available ? translate('Облачный компьютер не подключён') : null);
  const screenTools = instance?.capabilities?.localComputerMcp;
  const config = status?.config;
  // Where absent computers are not shown, the local place drops out of the list, unless it is the
  // current one: the selected place must stay visible.
  const isComputerHidden = !situation.showsAbsentComputer && !local.available;
  // Surfaces not named here, such as 'cloud' and 'vm', are undefined and are judged by the
  // computer row at the end. The ?? there lets a false from this table stand and replaces only a
  // missing entry.
  const isReadyAt: Partial<Record<Surface, boolean>> = {
    chat: true,
    auto: auto.state === 'ready',
    browser: browser.available,
    local: local.available,
  };
  // Both hints wait for certainty. Permissions are reported missing only when the check is neither
  // pending nor failed, and not when the provider demands full access for screen tools and the
  // mode is lower, since permissions are not the obstacle then. The browser is reported missing
  // only once the config is known. In thread scope ownMode is null if the thread has set no mode.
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
    listed: placesOf[scope].filter((id) => id !== 'local' || id === current || !isComputerHidden),
    readiness,
    refusals: {
      chat: refusalOf('chat'),
      browser: refusalOf('browser'),
      cloud: refusalOf('cloud'),
      local: refusalOf('local'),
      auto: refusalOf('auto'),
    },
    needsPermissions:
      !isNoMac &&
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
    isReady: isReadyAt[current] ?? isAt(row, current),
  };
}
