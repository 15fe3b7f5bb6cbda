import { isPrivateOrLocalHost } from '../engine/hosts';
import { isLocalhostName } from '../engine/isLocalhostName';
import { createStore } from '../engine/store';
import { useStore } from '../shell/kit/useStore';

const read = (url: string): URL => new URL(url, window.location.href);

/** Who finds the way that a link names. */
export function audienceOfLink(url: string): 'everybody' | 'home' | 'devices' | 'here' {
  const host = read(url).hostname;
  if (isLocalhostName(host)) return 'here';
  if (host.endsWith('.ts.net')) return 'devices';
  return isPrivateOrLocalHost(host) ? 'home' : 'everybody';
}

/** Under which this computer was opened to others while links to it were already on the screen. */
const opened = createStore<{ origin: string | null }>({ origin: null });

export const openLinksAt = (origin: string): void => opened.set({ origin });

/** The link as others open it by now. */
export function useLinkForOthers(url: string): string {
  const origin = useStore(opened, (state) => state.origin);
  if (!origin || !url || audienceOfLink(url) !== 'here') return url;
  const { pathname, search, hash } = read(url);
  return origin + pathname + search + hash;
}
