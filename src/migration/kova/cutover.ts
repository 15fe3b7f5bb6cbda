import { translate } from '../../i18n/translate';
import type { KovaActivationResult } from './kovaClient';
import type {
  KovaBot,
  KovaCutoverStatus,
  ShadowCutover,
  ShadowMode,
  ShadowStage,
} from './kovaRecords';

export interface CutoverState {
  stage: ShadowStage;
  /**
   * Whether the schedules are known to be paused in Kova. The user or the engine has confirmed
   * it.
   */
  confirmed: boolean;
  busy: boolean;
  error: string;
  warnings: number;
  activated: number;
}

export type CutoverEvent =
  | { type: 'confirm'; value: boolean }
  | { type: 'start' }
  | { type: 'activated'; result: KovaActivationResult }
  | { type: 'failed'; message: string }
  | { type: 'synced'; cutover: ShadowCutover | undefined };

export const cutoverPanelInitialState = (cutover?: ShadowCutover): CutoverState => ({
  stage: cutover?.stage ?? 'imported_paused',
  confirmed: cutover?.stage === 'active_in_tolva' && cutover.confirmed_source_paused === true,
  busy: false,
  error: '',
  warnings: 0,
  activated: 0,
});

export const canActivateCutover = ({ confirmed, busy, stage }: CutoverState): boolean =>
  confirmed && !busy && stage !== 'active_in_tolva';

/**
 * Moves the schedules of a bot from Kova to Tolva step by step. No event leads back to an earlier
 * stage.
 */
export function shadowCutoverReducer(state: CutoverState, event: CutoverEvent): CutoverState {
  const isActive = state.stage === 'active_in_tolva';
  switch (event.type) {
    case 'confirm':
      return isActive ? state : { ...state, confirmed: event.value, error: '' };
    case 'start':
      return canActivateCutover(state) ? { ...state, busy: true, error: '' } : state;
    case 'activated': {
      const { shadow_cutover, warnings_count, activated_count } = event.result;
      if (shadow_cutover?.stage !== 'active_in_tolva') {
        return { ...state, busy: false, error: translate('mig.err_server') };
      }
      return {
        ...state,
        busy: false,
        error: '',
        stage: 'active_in_tolva',
        warnings: warnings_count,
        activated: activated_count,
      };
    }
    case 'failed':
      return { ...state, busy: false, error: event.message || translate('mig.err_server') };
    case 'synced': {
      const isNewer = event.cutover?.stage === 'synced_delta' || state.stage === 'imported_paused';
      return isActive || !isNewer ? state : { ...state, stage: 'synced_delta' };
    }
  }
}

export function pausedDetectedFor(status: KovaCutoverStatus | null, sourceBotId: string): boolean {
  if (!status?.available || !status.sourceDirAvailable) return false;
  const botStatus = Object.hasOwn(status.bots, sourceBotId) ? status.bots[sourceBotId] : undefined;
  return botStatus?.pausedDetected ?? status.pausedDetected;
}

export type Detection = 'idle' | 'detected' | 'not' | 'manual';

/**
 * Returns what changes after checking whether the schedules are paused in Kova. If they are
 * running again, an automatic confirmation is withdrawn, but one by the user is kept.
 */
export function cutoverDetection(
  status: KovaCutoverStatus | null,
  sourceBotId: string,
  wasAutoConfirmed: boolean,
): { detect: Detection; confirm?: boolean; autoConfirmed: boolean } {
  if (pausedDetectedFor(status, sourceBotId)) {
    return { detect: 'detected', confirm: true, autoConfirmed: true };
  }
  return {
    detect: status?.available && status.sourceDirAvailable ? 'not' : 'manual',
    ...(wasAutoConfirmed && { confirm: false }),
    autoConfirmed: false,
  };
}

export const cutoverScheduleCount = (cutover: ShadowCutover | undefined, known: number): number =>
  Math.max(cutover?.paused_routines_count ?? 0, known);

/** A change that the cutover panel of a bot has reported. */
export interface CutoverOverride {
  stage: ShadowStage;
  mode?: ShadowMode;
}

/**
 * Updates the bot's record with a change that the panel has reported, so that the record does not
 * have to be loaded again.
 */
export function applyCutoverResult(
  { id, routines_count, shadow_cutover }: KovaBot,
  override: CutoverOverride | undefined,
): ShadowCutover | undefined {
  if (!override) return shadow_cutover;
  const current: ShadowCutover = shadow_cutover ?? {
    stage: 'imported_paused',
    source_platform: 'openkova_local',
    source_dir_hash: '',
    source_bot_id: id,
    paused_routines_count: routines_count,
  };
  return {
    ...current,
    ...override,
    ...(override.stage === 'active_in_tolva' && { confirmed_source_paused: true }),
  };
}

export type CentreKind = 'ready_zero' | 'paused' | 'active' | 'parallel';

/** Returns the status of an imported bot's schedules. */
export function centreBotStatus(
  bot: KovaBot,
  override?: CutoverOverride,
): { kind: CentreKind; schedules: number } {
  const cutover = applyCutoverResult(bot, override);
  const schedules = cutoverScheduleCount(bot.shadow_cutover, bot.routines_count);
  if (cutover?.stage === 'active_in_tolva') {
    return { kind: cutover.mode === 'parallel_both' ? 'parallel' : 'active', schedules };
  }
  return { kind: schedules === 0 ? 'ready_zero' : 'paused', schedules };
}

/**
 * Returns the command that makes Kova pause the schedules of these bots. It contains only ids,
 * because a bot name could contain instructions for the assistant.
 */
export function pauseCommandText(ids: readonly string[]): string {
  const tokens = ids
    .map((id) => id.trim())
    .filter((id) => /^[A-Za-z0-9][\w.:-]{0,79}$/.test(id))
    .map((id) => `bot_id=${id}`);
  if (tokens.length === 0) return '';
  const text = tokens.length === 1 ? 'mig86.cmd_id_one' : 'mig86.cmd_id_many';
  return translate(text, { value0: tokens.join('; ') });
}
