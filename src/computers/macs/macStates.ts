import type { MacBridgeState, MacPermissions } from './macBridgeAdapter';

/** The view that the panel of this Mac shows. */
export type MacPanelState = 'rebind' | 'enroll' | 'paused' | 'ready';

/** Whether bots can work on this Mac, and if not, why. */
export type MacWorkState = 'paused' | 'off' | 'no-tcc' | 'working' | 'view-only' | 'offline';

export function macPanelState({ keychainOk, enrolled, paused }: MacBridgeState): MacPanelState {
  if (!keychainOk) return 'rebind';
  if (!enrolled) return 'enroll';
  return paused ? 'paused' : 'ready';
}

export function macWorkState(state: MacBridgeState): MacWorkState {
  if (state.paused) return 'paused';
  if (!state.viewEnabled && !state.controlEnabled) return 'off';
  if (!state.connected) return 'offline';
  if (state.tccValid && !state.tcc.screenRecording) return 'no-tcc';
  return state.controlEnabled ? 'working' : 'view-only';
}

export const initialMacPermissions = (viewOnly: boolean): Required<MacPermissions> => ({
  viewEnabled: true,
  controlEnabled: !viewOnly,
  keepAwake: true,
});
