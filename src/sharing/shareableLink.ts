import { isLocalhostName, isPrivateOrLocalHost } from '../engine/hosts';
import { createStore } from '../engine/store';
import { useStore } from '../shell/kit/useStore';

const parseUrl = (url: string): URL => new URL(url, window.location.href);

/**
 * Returns who can open a link: everybody, the home network, the owner's Tailscale devices, or
 * this computer only.
 */
export function getLinkAudience(url: string): 'everybody' | 'home' | 'devices' | 'here' {
  const host = parseUrl(url).hostname;
  if (isLocalhostName(host)) return 'here';
  if (host.endsWith('.ts.net')) return 'devices';
  return isPrivateOrLocalHost(host) ? 'home' : 'everybody';
}

/**
 * The origin that other people can reach. Set when the user makes this computer reachable while
 * links are on the screen.
 */
const reachableOrigin = createStore<{ origin: string | null }>({ origin: null });

export const setReachableOrigin = (origin: string): void => reachableOrigin.set({ origin });

/** Replaces the localhost origin of a link once other people can reach this computer. */
export function useShareableLink(url: string): string {
  const origin = useStore(reachableOrigin, (state) => state.origin);
  if (!origin || !url || getLinkAudience(url) !== 'here') return url;
  const { pathname, search, hash } = parseUrl(url);
  return origin + pathname + search + hash;
}
