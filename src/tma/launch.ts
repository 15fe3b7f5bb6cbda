import { readJson, tabStorage } from '../engine/deviceStorage';
import { asRecord, asSentText } from '../engine/records/coerce';
import { replaceAddress } from '../shell/device/replaceAddress';

/** How Telegram has opened the page. */
export interface Launch {
  /** As it was signed; empty on a forced launch. */
  initData: string;
  version: string;
  platform: string;
  startParam: string;
  /** Asked for in the address alone, to try the frame outside Telegram. */
  forced: boolean;
}

const key = 'tolva.tma73.launch.v1';

function cleanStartParam(value: unknown): string {
  const text = String(value ?? '').trim();
  return /^[A-Za-z0-9_-]{1,512}$/.test(text) ? text : '';
}

function readStoredLaunch(): Launch | null {
  const { initData, forced, version, platform, startParam } = asRecord(readJson(tabStorage, key));
  if (typeof initData !== 'string' || typeof forced !== 'boolean') return null;
  return {
    initData,
    version: String(version ?? '6.0'),
    platform: String(platform ?? 'unknown'),
    startParam: cleanStartParam(startParam),
    forced,
  };
}

/** The launch that an address or Telegram's own object holds, else the one that this tab remembers. */
export function readLaunch(href: string, telegram: unknown = Reflect.get(window, 'Telegram')) {
  const { searchParams: query, hash } = new URL(href);
  const fragment = new URLSearchParams(hash.slice(1));
  const app = asRecord(asRecord(telegram).WebApp);
  const initData = asSentText(app.initData) || fragment.get('tgWebAppData') || '';
  const isAskedFor = query.get('tma') === '1';
  if (!initData && !isAskedFor) return readStoredLaunch();

  const startParam =
    asRecord(app.initDataUnsafe).start_param ||
    new URLSearchParams(initData).get('start_param') ||
    fragment.get('tgWebAppStartParam') ||
    query.get('tgWebAppStartParam') ||
    query.get('startapp');
  const launch: Launch = {
    initData,
    version: String(app.version || fragment.get('tgWebAppVersion') || (isAskedFor ? '8.0' : '6.0')),
    platform: String(
      app.platform || fragment.get('tgWebAppPlatform') || (isAskedFor ? 'test' : 'unknown'),
    ),
    startParam: cleanStartParam(startParam),
    forced: !initData,
  };
  // A frame may get no storage; then the address, which nobody sees there, has to survive a reload.
  if (!tabStorage.write(key, JSON.stringify(launch))) replaceAddress(window, href);
  return launch;
}

export const clearLaunch = (): void => tabStorage.remove(key);

/** The address without what Telegram has put behind it. */
export function stripTelegramHash(href: string): string {
  if (!URL.canParse(href)) return href;
  const url = new URL(href);
  const names = [...new URLSearchParams(url.hash.slice(1)).keys()];
  if (names.some((name) => name.startsWith('tgWebApp'))) url.hash = '';
  return url.href;
}
