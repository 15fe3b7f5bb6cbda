import {
  browserReadiness,
  effectiveApprovalMode,
  effectiveSurface,
  isCloudPageWithoutDesktop,
  localComputerReadiness,
  type SurfaceReadiness,
  surfaceChangeRefusal,
} from '../../engine/computerGuards';
import type { Bot, ComputerRow } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import {
  findComputerStatus,
  instanceOfSelection,
  taskOfThread,
} from '../../shell/engineState/screen/surfaceRules';
import type { EngineValues, Surface } from '../../shell/engineState/types';
import type { BestComputers } from '../../shell/screens/lazyFunctions';

interface TileState {
  tone: 'ready' | 'pending' | 'blocked' | 'setup';
  status: string;
  /** A click either selects the place or opens its setup. */
  action: 'select' | 'setup' | 'computer-setup' | 'desktop-app';
}

export interface Tile extends TileState {
  preset: Surface;
  title: string;
  /** Why the place cannot be selected. */
  reason: string | null;
}

const getTitles = (hasMac: boolean): readonly [preset: Surface, title: string][] => [
  ['auto', 'Авто'],
  ['cloud', 'Облачный компьютер'],
  ['vm', 'Приватный компьютер'],
  ['local', hasMac ? 'Этот Mac' : 'Этот компьютер'],
  ['browser', 'Браузер'],
  ['chat', 'Выкл.'],
];

function toTileState(
  { state, label, available }: SurfaceReadiness,
  setupAction: TileState['action'],
): TileState {
  if (available) return { tone: 'ready', status: label, action: 'select' };
  const tone = state === 'pending' || state === 'blocked' ? state : 'setup';
  return { tone, status: label, action: setupAction };
}

/**
 * Whether a computer belongs to this tile. The user's own server ("vps") has no tile, so it
 * belongs to the selected one. A click then does not move the bot away from it.
 */
function matchesKind(
  { kind, autoKind }: ComputerRow,
  expectedKind: 'cloud' | 'vm',
  chosen: Surface,
): boolean {
  const actualKind = kind === 'auto' ? autoKind : kind;
  return actualKind === 'vps'
    ? expectedKind === (chosen === 'vm' ? 'vm' : 'cloud')
    : actualKind === expectedKind;
}

const createConnectedState = (): TileState => ({
  tone: 'ready',
  status: translate('Подключено'),
  action: 'select',
});

function getRemoteTileState(
  computers: ComputerRow[],
  kind: 'cloud' | 'vm',
  chosen: Surface,
): TileState {
  const matching = computers.filter((row) => matchesKind(row, kind, chosen));
  if (matching.some(({ state }) => state === 'ready')) return createConnectedState();
  // Automatically selected computers only count once they are ready.
  const isStarting = matching.some(
    (row) => row.kind !== 'auto' && (row.state === 'starting' || row.state === 'asleep'),
  );
  return isStarting
    ? { tone: 'pending', status: translate('Запускается…'), action: 'setup' }
    : { tone: 'setup', status: translate('Не подключено'), action: 'setup' };
}

/**
 * Lists the places where a bot can work, each with its status and the reason why it cannot be
 * selected. `isOnMac` is whether this page is open on a Mac.
 */
export function listTiles(
  bot: Bot,
  threadId: string,
  { instances, surfaceStatus }: Pick<EngineValues, 'instances' | 'surfaceStatus'>,
  bestComputers?: BestComputers,
  isOnMac = false,
): Tile[] {
  const thread = taskOfThread(bot, threadId);
  const instance = instanceOfSelection(bot, thread, instances);
  const rows = surfaceStatus?.computers ?? [];
  const browser = browserReadiness(
    bot,
    instance,
    surfaceStatus?.config ?? null,
    surfaceStatus?.configError,
  );
  const row = findComputerStatus(rows, bot.id);
  const hasMac =
    isOnMac || [row?.kind, row?.autoKind].includes('local') || Boolean(bestComputers?.local);
  const local = localComputerReadiness(
    row,
    instance,
    effectiveApprovalMode(bot),
    surfaceStatus?.computersError,
    !hasMac || isCloudPageWithoutDesktop(),
  );
  const chosen = effectiveSurface(bot);
  const ofBot = rows.filter(({ botId }) => botId === bot.id);

  function getTileState(preset: Surface): TileState {
    switch (preset) {
      case 'chat':
        return { tone: 'ready', status: translate('Только чат и файлы'), action: 'select' };
      case 'auto': {
        const isReady = browser.available || local.available;
        const status = isReady ? 'Готово' : 'Tolva проверит доступную среду';
        return { tone: 'ready', status: translate(status), action: 'select' };
      }
      case 'browser':
        return toTileState(browser, 'setup');
      case 'local':
        return !local.available && isCloudPageWithoutDesktop()
          ? { tone: 'setup', status: local.label, action: 'desktop-app' }
          : toTileState(local, 'computer-setup');
      default: {
        // The bot's status lists only computers in use. The cloud computer may exist without
        // being used.
        const isAvailable = preset === 'cloud' && bestComputers?.cloud;
        return isAvailable ? createConnectedState() : getRemoteTileState(ofBot, preset, chosen);
      }
    }
  }

  return getTitles(hasMac).map(([preset, title]) => {
    const state = getTileState(preset);
    const canBeRefused = state.action === 'select' && preset !== 'cloud' && preset !== 'vm';
    const reason = canBeRefused
      ? surfaceChangeRefusal(bot, thread, preset, browser, local, 'bot')
      : null;
    return { preset, title: translate(title), ...state, reason };
  });
}
