import { normalizeBridgeStatus } from './bridgeStatus';
import type { MacBridge } from './macBridge';
import type { DesktopBridgeHook } from './useDesktopBridge';

/** Enables all bot permissions on a newly linked computer. */
export async function enableBridgeFully(bridge: MacBridge): Promise<void> {
  await bridge.setPermissions({ viewEnabled: true, controlEnabled: true });
  await bridge.setKeepAwake(true);
  if (normalizeBridgeStatus(await bridge.getStatus()).paused) await bridge.resume();
}

export async function toggleBridgePause(
  bridge: MacBridge,
  isResuming: boolean,
): Promise<{ ok: boolean; ms: number }> {
  const startedAt = performance.now();
  try {
    await (isResuming ? bridge.resume() : bridge.pause('user_kill_switch'));
    return { ok: true, ms: performance.now() - startedAt };
  } catch {
    return { ok: false, ms: performance.now() - startedAt };
  }
}

/**
 * Pauses or resumes the bridge and shows the new state at once. Resolves to the response time of
 * the app in ms.
 */
export async function pauseOrResume(
  { bridge, refresh, setOptimistic }: DesktopBridgeHook,
  isPaused: boolean,
): Promise<number> {
  if (!bridge) return 0;
  setOptimistic({ paused: !isPaused, status: isPaused ? 'connected' : 'paused' });
  const { ok, ms } = await toggleBridgePause(bridge, isPaused);
  // Old versions of the app send no status events, so the new status has to be loaded here.
  if (ok && !bridge.onStatusChange) await refresh();
  if (!ok || !bridge.onStatusChange) setOptimistic(null);
  return ms;
}
