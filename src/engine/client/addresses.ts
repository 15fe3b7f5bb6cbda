import { isLoopbackHost, stripHostBrackets } from '../hosts';
import { phoneApp } from '../phoneApp';

/** The parts of `window.location` that this file needs. */
type PageLocation = Pick<Location, 'protocol' | 'hostname' | 'origin'>;

/**
 * Returns the address under which other devices reach the engine. The phone app loads its page
 * from the phone itself, so there it is the address of the paired server.
 */
export const engineLocation = (): PageLocation => phoneApp()?.server ?? window.location;

const cloudHost = () => (import.meta.env.VITE_TOLVA_CLOUD_HOST ?? '').toLowerCase();
const cloudTestHost = () => (import.meta.env.VITE_TOLVA_CLOUD_TEST_HOST ?? '').toLowerCase();

/** Origins for cloud accounts. The production host comes first. */
export const cloudOrigins = (): string[] =>
  [cloudHost(), cloudTestHost()].filter(Boolean).map((host) => `https://${host}`);

/** The public address of Tolva: the cloud if there is one, otherwise this engine. */
export const publicOrigin = (): string => cloudOrigins()[0] ?? engineLocation().origin;

/**
 * Returns true for a cloud host, false for a local page and null if the address is not enough to
 * decide.
 */
export function isCloudHost(location: PageLocation = engineLocation()): boolean | null {
  const host = stripHostBrackets(location.hostname);
  if (['file:', 'app:', 'tauri:'].includes(location.protocol)) return false;
  if (isLoopbackHost(host) || /\.(localhost|local)$/.test(host)) return false;
  const cloud = cloudHost();
  return cloud !== '' && (host === cloud || host.endsWith(`.${cloud}`)) ? true : null;
}

export function onCloudHost(location: PageLocation = engineLocation()): boolean {
  const isCloud = isCloudHost(location);
  if (isCloud !== null) return isCloud;
  const testHost = cloudTestHost();
  return testHost !== '' && stripHostBrackets(location.hostname) === testHost;
}

export function localEngineOrigin(location: PageLocation = engineLocation()): string {
  const origin = location.origin.replace(/\/+$/, '');
  return /^https?:\/\/[^/?#]+$/.test(origin) ? origin : 'http://127.0.0.1:18899';
}

/** Builds the link that another device opens to use a pairing code. */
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

/** True for paths that only an engine on the user's own computer serves. */
export function isLocalOnlyPath(path: string): boolean {
  const [pathname = ''] = path.split('?');
  return localOnlyPaths.includes(pathname) || /^\/api\/(tolva-vps|provisioner)\//.test(pathname);
}
