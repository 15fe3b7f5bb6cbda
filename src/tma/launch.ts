import { readJson, tabStorage } from '../engine/deviceStorage';
import { asRecord, asSentText } from '../engine/records/coerce';
import { replaceAddress } from '../shell/device/replaceAddress';

/** The parameters with which Telegram has opened the page. */
export interface Launch {
  /** The signed launch data. Empty on a forced launch. */
  initData: string;
  version: string;
  platform: string;
  startParam: string;
  /** The address contains `tma=1`, which opens the Mini App outside Telegram for a test. */
  forced: boolean;
}

const storageKey = 'tolva.tma73.launch.v1';

function cleanStartParam(value: unknown): string {
  const text = String(value ?? '').trim();
  return /^[A-Za-z0-9_-]{1,512}$/.test(text) ? text : '';
}

function readStoredLaunch(): Launch | null {
  const { initData, forced, version, platform, startParam } = asRecord(
    readJson(tabStorage, storageKey),
  );
  if (typeof initData !== 'string' || typeof forced !== 'boolean') return null;
  return {
    initData,
    version: String(version ?? '6.0'),
    platform: String(platform ?? 'unknown'),
    startParam: cleanStartParam(startParam),
    forced,
  };
}

/**
 * Reads the launch from the address or from Telegram's object, and otherwise from the tab
 * storage.
 */
export function readLaunch(href: string, telegram: unknown = Reflect.get(window, 'Telegram')) {
  const { searchParams: query, hash } = new URL(href);
  const fragment = new URLSearchParams(hash.slice(1));
  const webApp = asRecord(asRecord(telegram).WebApp);
  const initData = asSentText(webApp.initData) || fragment.get('tgWebAppData') || '';
  const isForced = query.get('tma') === '1';
  if (!initData && !isForced) return readStoredLaunch();

  const startParam =
    asRecord(webApp.initDataUnsafe).start_param ||
    new URLSearchParams(initData).get('start_param') ||
    fragment.get('tgWebAppStartParam') ||
    query.get('tgWebAppStartParam') ||
    query.get('startapp');
  const launch: Launch = {
    initData,
    version: String(
      webApp.version || fragment.get('tgWebAppVersion') || (isForced ? '8.0' : '6.0'),
    ),
    platform: String(
      webApp.platform || fragment.get('tgWebAppPlatform') || (isForced ? 'test' : 'unknown'),
    ),
    startParam: cleanStartParam(startParam),
    forced: !initData,
  };
  // Browsers may block the storage inside a frame. The launch data then stays in the address,
  // which is not visible there, so that it survives a reload.
  if (!tabStorage.write(storageKey, JSON.stringify(launch))) replaceAddress(window, href);
  return launch;
}

export const clearLaunch = (): void => tabStorage.remove(storageKey);

/** Removes the parameters that Telegram has added to the address. */
export function stripTelegramHash(href: string): string {
  if (!URL.canParse(href)) return href;
  const url = new URL(href);
  const names = [...new URLSearchParams(url.hash.slice(1)).keys()];
  if (names.some((name) => name.startsWith('tgWebApp'))) url.hash = '';
  return url.href;
}
