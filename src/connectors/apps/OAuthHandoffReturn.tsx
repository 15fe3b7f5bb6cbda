import { useEffect, useEffectEvent } from 'react';
import { replaceAddress } from '../../shell/device/replaceAddress';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import {
  parseOAuthReturn,
  pendingOAuthReturnServer,
  readPendingOAuth,
} from '../setup/pendingOAuth';

interface OAuthHandoffReturnProps {
  /** The engine knows who is here. */
  enabled: boolean;
  /** The browser has come back from a provider's page. */
  onReturn: (serverId: string) => void;
}

/** Takes what the way back has put into the address, and gives the server that it names. */
function takeReturnedServer(): string | null {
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

/** Few people have a sign-in under way; only they load what finishes it. */
async function whilePending(work: (autoEnable: AutoEnable) => Promise<unknown>): Promise<void> {
  if (readPendingOAuth().size === 0) return;
  try {
    await work(await import('../setup/autoEnable'));
  } catch {
    // The next look tries again.
  }
}

/** Finishes the sign-ins that went on at a provider's page, here or in another tab. */
export function OAuthHandoffReturn({ enabled, onReturn }: OAuthHandoffReturnProps) {
  const { engine, settingsStore } = useWorkspace();

  const greet = useEffectEvent(() => {
    const serverId = takeReturnedServer();
    if (serverId !== null) onReturn(serverId);
  });
  useEffect(() => greet(), []);

  useEffect(() => {
    if (!enabled) return;
    const workspace = { engine, settingsStore };
    const look = () => {
      if (document.visibilityState !== 'visible') return;
      void whilePending(({ recheckPendingOAuth }) => recheckPendingOAuth(workspace));
    };
    look();
    const end = new AbortController();
    document.addEventListener('visibilitychange', look, { signal: end.signal });
    window.addEventListener('focus', look, { signal: end.signal });
    window.addEventListener('pageshow', look, { signal: end.signal });

    let known = settingsStore.get().mcpServers;
    const stopFollowing = settingsStore.subscribe(() => {
      const { mcpServers } = settingsStore.get();
      if (mcpServers === known) return;
      known = mcpServers;
      void whilePending(({ autoEnablePendingServers }) =>
        autoEnablePendingServers(workspace, mcpServers),
      );
    });
    return () => {
      end.abort();
      stopFollowing();
    };
  }, [enabled, engine, settingsStore]);

  return null;
}
