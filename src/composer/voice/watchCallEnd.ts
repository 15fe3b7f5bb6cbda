import type { RequestCore } from '../../engine/client/requestCore';
import { waitForCallEnd } from '../../engine/endpoints/live';
import type { CallTarget } from './callTypes';

const RETRY_DELAY_MS = 2000;

/**
 * Reports when the engine has ended a call, for example because the user has hung up in another
 * window. While the engine restarts, the call continues. Returns a function that stops watching.
 */
export function watchCallEnd(api: RequestCore, target: CallTarget, onEnd: () => void): () => void {
  const controller = new AbortController();
  const { signal } = controller;
  const call = { ...target, startedAt: Date.now() };
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  async function watch(): Promise<void> {
    try {
      while (!(await waitForCallEnd(api, call, signal))) signal.throwIfAborted();
      if (!signal.aborted) onEnd();
    } catch {
      if (!signal.aborted) retryTimer = setTimeout(watch, RETRY_DELAY_MS);
    }
  }
  void watch();
  return () => {
    clearTimeout(retryTimer);
    controller.abort();
  };
}
