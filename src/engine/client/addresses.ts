import { phoneApp } from '../phoneApp';
import { bareHost, isLoopbackHost } from './loopback';

/** Where the page and its engine stand. The cloud host names are settings of the build. */
type PageLocation = Pick<Location, 'protocol' | 'hostname' | 'origin'>;

/** Where others reach the engine of this page: the phone app shows its page under a name of its own. */
export const engineLocation = (): PageLocation => phoneApp()?.server ?? window.location;

const cloudHost = () => (import.meta.env.VITE_TOLVA_CLOUD_HOST ?? '').toLowerCase();
const cloudTestHost = () => (import.meta.env.VITE_TOLVA_CLOUD_TEST_HOST ?? '').toLowerCase();

/** Where the accounts of the cloud live; the first is the one for everybody. */
export const cloudOrigins = (): string[] =>
  [cloudHost(), cloudTestHost()].filter(Boolean).map((host) => `https://${host}`);

/** Where people open Tolva: in the cloud, or else at the engine that answers here. */
export const publicOrigin = (): string => cloudOrigins()[0] ?? engineLocation().origin;

/** What the page's address tells of its host; null when it tells nothing. */
export function isCloudHost(location: PageLocation = engineLocation()): boolean | null {
  const host = bareHost(location.hostname);
  if (['file:', 'app:', 'tauri:'].includes(location.protocol)) return false;
  if (isLoopbackHost(host) || /\.(localhost|local)$/.test(host)) return false;
  const cloud = cloudHost();
  return cloud !== '' && (host === cloud || host.endsWith(`.${cloud}`)) ? true : null;
}

export function onCloudHost(location: PageLocation = engineLocation()): boolean {
  const isCloud = isCloudHost(location);
  if (isCloud !== null) return isCloud;
  const testHost = cloudTestHost();
  return testHost !== '' && bareHost(location.hostname) === testHost;
}

export function localEngineOrigin(location: PageLocation = engineLocation()): string {
  const origin = location.origin.replace(/\/+$/, '');
  return /^https?:\/\/[^/?#]+$/.test(origin) ? origin : 'http://127.0.0.1:18899';
}

/** The link that hands a one-time code to another device. */
export function pairingUrl(
  code: string,
  serverAddress?: string | null,
  location: PageLocation = engineLocation(),
): string {
  const origin = localEngineOrigin(location);
  if (serverAddress && URL.canParse(serverAddress)) {
    const url = new URL(serverAddress);
    if (url.origin === origin && url.pathname === '/pair') return serverAddress;
  }
  return `${origin}/pair#code=${encodeURIComponent(code)}`;
}

const localOnlyPaths = [
  '/api/local-computer',
  '/api/tolva-starter/auth/start',
  '/api/tolva-starter/auth/complete',
  '/api/tolva-starter/waitlist',
];

/** Calls that only an engine on the user's own computer answers. */
export function isLocalOnlyPath(path: string): boolean {
  const [bare = ''] = path.split('?');
  return localOnlyPaths.includes(bare) || /^\/api\/(tolva-vps|provisioner)\//.test(bare);
}
