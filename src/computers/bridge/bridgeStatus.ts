import { asRecord, asTrue, isRecord, numberOrNull, oneOf } from '../../engine/records/coerce';
import { shortText } from '../../engine/session';
import { translate } from '../../i18n/translate';

const BRIDGE_STATUSES = [
  'disconnected',
  'connecting',
  'switching',
  'connected',
  'paused',
  'conflict',
  'relink_required',
  'revoked',
] as const;

/** Another bridge app that controls this computer. */
export interface BridgeConflict {
  conflict: boolean;
  owner: string | null;
  pid: number | null;
  version: string | null;
  port47891Busy: boolean;
  legacyProcessRunning: boolean;
}

interface Permissions {
  accessibility: boolean;
  screenRecording: boolean;
}

export interface DesktopBridgeStatus {
  status: (typeof BRIDGE_STATUSES)[number] | 'unknown';
  liveMode: string | null;
  /** The number of people who are watching the screen. */
  liveViewers: number;
  paused: boolean;
  welcomeReceived: boolean;
  relinkRequired: boolean;
  /** The credential is kept in memory only, so the link is lost when the app restarts. */
  memoryOnlyCredential: boolean;
  viewEnabled: boolean;
  controlEnabled: boolean;
  keepAwake: boolean;
  label: string | null;
  deviceId: string | null;
  tccValid: boolean;
  tcc: Permissions;
  conflict: BridgeConflict | null;
}

export type BridgePhase =
  'switching' | 'conflict' | 'relink' | 'paused' | 'connected' | 'connecting' | 'disconnected';

export type BridgeChipState = 'paused' | 'switching' | 'connecting' | 'takeover' | 'live' | 'cloud';

export const cleanShortText = (value: unknown): string | null => shortText(value, 120);

export function normalizeBridgeConflict(value: unknown): BridgeConflict | null {
  if (!isRecord(value)) return null;
  return {
    conflict: asTrue(value.conflict),
    owner: cleanShortText(value.owner),
    pid: numberOrNull(value.pid),
    version: cleanShortText(value.version),
    port47891Busy: asTrue(value.port47891Busy),
    legacyProcessRunning: asTrue(value.legacyProcessRunning),
  };
}

function countViewers({ liveViewers, viewers, liveStreaming }: Record<string, unknown>): number {
  const count = Number(liveViewers ?? viewers ?? 0);
  if (Number.isFinite(count) && count > 0) return Math.floor(count);
  return liveStreaming === true ? 1 : 0;
}

export function normalizeBridgeStatus(value: unknown): DesktopBridgeStatus {
  const raw = asRecord(value);
  const tcc = asRecord(raw.tcc);
  const tccValid = asTrue(raw.tccValid);
  return {
    status: oneOf(raw.status, BRIDGE_STATUSES) ?? 'unknown',
    liveMode: cleanShortText(raw.liveMode),
    liveViewers: countViewers(raw),
    paused: asTrue(raw.paused),
    welcomeReceived: asTrue(raw.welcomeReceived),
    relinkRequired: asTrue(raw.relinkRequired),
    memoryOnlyCredential: asTrue(raw.memoryOnlyCredential),
    viewEnabled: raw.viewEnabled !== false,
    controlEnabled: raw.controlEnabled !== false,
    keepAwake: raw.keepAwake !== false,
    label: cleanShortText(raw.label),
    deviceId: cleanShortText(raw.deviceId),
    tccValid,
    tcc: {
      accessibility: tccValid && asTrue(tcc.accessibility),
      screenRecording: tccValid && asTrue(tcc.screenRecording),
    },
    conflict: normalizeBridgeConflict(raw.conflict),
  };
}

/** The two macOS permissions, and whether macOS has confirmed them. */
export interface TccState extends Permissions {
  valid: boolean;
}

export function normalizeTcc(value: unknown): TccState {
  const { tccValid, accessibility, screenRecording } = asRecord(value);
  const valid = asTrue(tccValid);
  return {
    valid,
    accessibility: valid && asTrue(accessibility),
    screenRecording: valid && asTrue(screenRecording),
  };
}

export const tccReady = ({ valid, accessibility, screenRecording }: TccState): boolean =>
  valid && accessibility && screenRecording;

export function bridgePhase(bridge: DesktopBridgeStatus): BridgePhase {
  const { status, deviceId } = bridge;
  if (status === 'switching') return 'switching';
  if (status === 'conflict' || bridge.conflict?.conflict) return 'conflict';
  if (bridge.relinkRequired || status === 'relink_required' || status === 'revoked') {
    return 'relink';
  }
  if (bridge.paused || status === 'paused') {
    return deviceId || bridge.welcomeReceived ? 'paused' : 'disconnected';
  }
  if (status === 'connected') return 'connected';
  return status === 'connecting' && deviceId ? 'connecting' : 'disconnected';
}

export function bridgeChipState(bridge: DesktopBridgeStatus): BridgeChipState | null {
  const phase = bridgePhase(bridge);
  if (phase === 'paused' || phase === 'switching' || phase === 'connecting') return phase;
  if (phase !== 'connected') return null;
  if (bridge.liveMode === 'HUMAN_TAKEOVER' || bridge.liveMode === 'HANDOVER_REQUESTED') {
    return 'takeover';
  }
  return bridge.liveViewers > 0 ? 'live' : 'cloud';
}

/** The first three labels are product terms and are not translated. */
export const bridgeChipLabel = (state: BridgeChipState): string =>
  ({
    live: 'Live View',
    takeover: 'Human Takeover',
    cloud: 'Cloud Connected',
    paused: translate('r20a.pause'),
    switching: translate('Переключаем…'),
    connecting: translate('Подключаем…'),
  })[state];
