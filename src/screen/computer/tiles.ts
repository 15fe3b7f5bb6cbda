/*
 * Works out, for one bot and thread, which places of work to offer and what a press on each does.
 * Readiness of the browser and the local computer is computed once by the engine's guards, while
 * the cloud and private computers are judged from the bot's rows in the surface status. Each
 * preset is then mapped to a state, and selectable presets may also get a refusal reason. Nothing
 * is stored, so a changed status needs a new call.
 */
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
  /** What a press does: choose the place, or lead to where it can be made ready. */
  action: 'select' | 'setup' | 'computer-setup' | 'desktop-app';
}

export interface Tile extends TileState {
  preset: Surface;
  title: string;
  /** Why the place cannot be chosen now. */
  reason: string | null;
}

/**
 * The order here is the order of the returned tiles. The titles stay untranslated at module level
 * and go through `translate` on each call.
 */
const titles: readonly [preset: Surface, title: string][] = [
  ['auto', 'Авто'],
  ['cloud', 'Облачный компьютер'],
  ['vm', 'Приватный компьютер'],
  ['local', 'Этот Mac'],
  ['browser', 'Браузер'],
  ['chat', 'Выкл.'],
];

/**
 * Keeps the guard's label in both cases and changes only tone and action. When the place is not
 * available, `otherwise` becomes the action, so each caller decides where a press leads.
 */
function fromReadiness(
  { state, label, available }: SurfaceReadiness,
  otherwise: TileState['action'],
): TileState {
  if (available) return { tone: 'ready', status: label, action: 'select' };
  // Only 'pending' and 'blocked' pass through as tones; any other state of an unavailable place
  // falls back to 'setup'.
  const tone = state === 'pending' || state === 'blocked' ? state : 'setup';
  return { tone, status: label, action: otherwise };
}

/** A server of one's own stands where its bot was sent: a press must not take the bot away from it. */
function isOfKind(
  { kind, autoKind }: ComputerRow,
  wanted: 'cloud' | 'vm',
  chosen: Surface,
): boolean {
  // An 'auto' row is judged by the kind that was picked for it. For a 'vps' row, chosen 'vm'
  // matches only the 'vm' tile, and any other choice, such as 'browser', matches only 'cloud'. So
  // one server never lights up both tiles.
  const real = kind === 'auto' ? autoKind : kind;
  return real === 'vps' ? wanted === (chosen === 'vm' ? 'vm' : 'cloud') : real === wanted;
}

const connected = (): TileState => ({
  tone: 'ready',
  status: translate('Подключено'),
  action: 'select',
});

function rentedComputer(
  computers: ComputerRow[],
  kind: 'cloud' | 'vm',
  chosen: Surface,
): TileState {
  const own = computers.filter((row) => isOfKind(row, kind, chosen));
  // One ready computer outweighs others that are still starting, so this check has to come first.
  if (own.some(({ state }) => state === 'ready')) return connected();
  // One that the engine chooses by itself counts only when it is there.
  const isStarting = own.some(
    (row) => row.kind !== 'auto' && (row.state === 'starting' || row.state === 'asleep'),
  );
  return isStarting
    ? { tone: 'pending', status: translate('Запускается…'), action: 'setup' }
    : { tone: 'setup', status: translate('Не подключено'), action: 'setup' };
}

/** The places where a bot can work, each with what keeps it from there. */
export function listTiles(
  bot: Bot,
  threadId: string,
  { instances, surfaceStatus }: Pick<EngineValues, 'instances' | 'surfaceStatus'>,
  known?: BestComputers,
): Tile[] {
  const thread = taskOfThread(bot, threadId);
  const instance = instanceOfSelection(bot, thread, instances);
  // A missing status is treated as an empty list, which leaves the private computer as not
  // connected instead of failing.
  const rows = surfaceStatus?.computers ?? [];
  const browser = browserReadiness(
    bot,
    instance,
    surfaceStatus?.config ?? null,
    surfaceStatus?.configError,
  );
  const local = localComputerReadiness(
    findComputerStatus(rows, bot.id),
    instance,
    effectiveApprovalMode(bot),
    surfaceStatus?.computersError,
  );
  const chosen = effectiveSurface(bot);
  // The status can hold rows of other bots. Without this filter, their computers would show up as
  // connected here.
  const ofBot = rows.filter(({ botId }) => botId === bot.id);

  function stateOf(preset: Surface): TileState {
    switch (preset) {
      case 'chat':
        return { tone: 'ready', status: translate('Только чат и файлы'), action: 'select' };
      // This tile stays selectable even when neither place is available; only its status text
      // changes.
      case 'auto': {
        const isReady = browser.available || local.available;
        const status = isReady ? 'Готово' : 'Tolva проверит доступную среду';
        return { tone: 'ready', status: translate(status), action: 'select' };
      }
      case 'browser':
        return fromReadiness(browser, 'setup');
      case 'local':
        return !local.available && isCloudPageWithoutDesktop()
          ? { tone: 'setup', status: local.label, action: 'desktop-app' }
          : fromReadiness(local, 'computer-setup');
      // Only 'cloud' and 'vm' are left at this point, which is why `preset` fits the narrower
      // `kind` parameter of `rentedComputer`.
      default: {
        // One that the bot does not use yet is there all the same.
        const isThere = preset === 'cloud' && known?.cloud;
        return isThere ? connected() : rentedComputer(ofBot, preset, chosen);
      }
    }
  }

  return titles.map(([preset, title]) => {
    const state = stateOf(preset);
    // A refusal is asked for only where a press would select the place. The cloud and private
    // computers are left out, so their `reason` is null even when they are ready.
    const isGuarded = state.action === 'select' && preset !== 'cloud' && preset !== 'vm';
    const reason = isGuarded
      ? surfaceChangeRefusal(bot, thread, preset, browser, local, 'bot')
      : null;
    return { preset, title: translate(title), ...state, reason };
  });
}
