import { normalizeBridgeStatus } from './bridgeStatus';
import type { MacBridge } from './macBridge';
import type { DesktopBridgeHook } from './useDesktopBridge';

/** Lets bots see and use a computer that was just linked. */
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

/** Pauses or resumes with the new state shown at once. Resolves to how long the app took. */
export async function switchPause(
  { bridge, refresh, setOptimistic }: DesktopBridgeHook,
  isPaused: boolean,
): Promise<number> {
  if (!bridge) return 0;
  setOptimistic({ paused: !isPaused, status: isPaused ? 'connected' : 'paused' });
  const { ok, ms } = await toggleBridgePause(bridge, isPaused);
  // An app that reports no changes would never replace the new state by its own.
  if (ok && !bridge.onStatusChange) await refresh();
  if (!ok || !bridge.onStatusChange) setOptimistic(null);
  return ms;
}
