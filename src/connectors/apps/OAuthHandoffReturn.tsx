import { useEffect, useEffectEvent } from 'react';
import { replaceAddress } from '../../shell/device/replaceAddress';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import {
  parseOAuthReturn,
  pendingOAuthReturnServer,
  readPendingOAuth,
} from '../setup/pendingOAuth';

interface OAuthHandoffReturnProps {
  /** False until the user is signed in to the engine. */
  enabled: boolean;
  /** Called after the browser has returned from a provider's sign-in page. */
  onReturn: (serverId: string) => void;
}

/** Removes the sign-in result from the page's address and returns the id of its server. */
function consumeReturnedServer(): string | null {
  const { pathname, search, hash } = window.location;
  const serverId = pendingOAuthReturnServer(search);
  if (serverId === null) return null;
  const query = new URLSearchParams(parseOAuthReturn(search).cleanedSearch);
  query.delete('handoff');
  const cleaned = query.size > 0 ? `?${query}` : '';
  replaceAddress(window, pathname + cleaned + hash, window.history.state);
  return serverId;
}

type AutoEnable = typeof import('../setup/autoEnable');

/**
 * Runs the task only if a sign-in is pending. Otherwise the code for it would be loaded for
 * nothing.
 */
async function runIfPending(task: (autoEnable: AutoEnable) => Promise<unknown>): Promise<void> {
  if (readPendingOAuth().size === 0) return;
  try {
    await task(await import('../setup/autoEnable'));
  } catch {
    // A failure is ignored, because the sign-in is checked again later.
  }
}

/** Completes sign-ins that continued on a provider's page, in this tab or in another one. */
export function OAuthHandoffReturn({ enabled, onReturn }: OAuthHandoffReturnProps) {
  const { engine, settingsStore } = useWorkspace();

  const handleReturn = useEffectEvent(() => {
    const serverId = consumeReturnedServer();
    if (serverId !== null) onReturn(serverId);
  });
  useEffect(() => handleReturn(), []);

  useEffect(() => {
    if (!enabled) return;
    const workspace = { engine, settingsStore };
    const checkPending = () => {
      if (document.visibilityState !== 'visible') return;
      void runIfPending(({ recheckPendingOAuth }) => recheckPendingOAuth(workspace));
    };
    checkPending();
    const listenersController = new AbortController();
    document.addEventListener('visibilitychange', checkPending, {
      signal: listenersController.signal,
    });
    window.addEventListener('focus', checkPending, { signal: listenersController.signal });
    window.addEventListener('pageshow', checkPending, { signal: listenersController.signal });

    let knownServers = settingsStore.get().mcpServers;
    const unsubscribe = settingsStore.subscribe(() => {
      const { mcpServers } = settingsStore.get();
      if (mcpServers === knownServers) return;
      knownServers = mcpServers;
      void runIfPending(({ autoEnablePendingServers }) =>
        autoEnablePendingServers(workspace, mcpServers),
      );
    });
    return () => {
      listenersController.abort();
      unsubscribe();
    };
  }, [enabled, engine, settingsStore]);

  return null;
}
