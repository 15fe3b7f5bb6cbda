/*
 * Reads what the browser reveals about the device and whether the page runs inside an app.
 * `probeDevice` gathers media queries, window sizes and app markers into one plain snapshot, which
 * does not update itself. The functions take the window as a parameter, so another page object can
 * be examined.
 */
import { hasDesktopBridge } from '../../engine/desktopBridge';
import { phoneApp } from '../../engine/phoneApp';

/** The device properties that the browser window reveals. */
export interface DeviceProbe {
  viewportWidth: number;
  viewportHeight: number;
  pointerCoarse: boolean;
  hoverHover: boolean;
  displayStandalone: boolean;
  isDesktopBridge: boolean;
  nativePlatform: 'android' | 'ios' | 'web' | null;
}

/**
 * Returns false if the query cannot be evaluated, so a missing `matchMedia` looks the same as a
 * query that does not match.
 */
export function mediaMatches(query: string, page: Window = window): boolean {
  try {
    return page.matchMedia(query).matches;
  } catch {
    return false;
  }
}

interface ShellGlobals {
  electron?: unknown;
  desktopBridge?: unknown;
  __TAURI__?: unknown;
  __TAURI_INTERNALS__?: unknown;
  process?: { versions?: { electron?: string } };
}

/**
 * One marker is enough. The user agent is checked last, for an Electron window that exposes none
 * of the globals.
 */
export function isDesktopShell(page: Window = window): boolean {
  const known = page as ShellGlobals;
  return Boolean(
    hasDesktopBridge(page) ||
      known.electron ||
      known.desktopBridge ||
      known.__TAURI__ ||
      known.__TAURI_INTERNALS__ ||
      known.process?.versions?.electron ||
      page.navigator.userAgent.includes('Electron/'),
  );
}

/**
 * Whether the page runs inside an app. Apps have no address bar and no Back button, so the user
 * could not return after a navigation.
 */
export const isInsideApp = (page: Window = window): boolean =>
  isDesktopShell(page) || Boolean(phoneApp(page) || page.document.documentElement.dataset.tma);

/**
 * Narrows the reported surface to the known values; anything else, including no phone app, becomes
 * null.
 */
function readNativePlatform(page: Window): DeviceProbe['nativePlatform'] {
  const surface = phoneApp(page)?.surface;
  return surface === 'android' || surface === 'ios' || surface === 'web' ? surface : null;
}

export function probeDevice(page: Window = window): DeviceProbe {
  const root = page.document.documentElement;
  // A non-standard property of Safari on iOS, set for pages opened from the home screen. It
  // supplements the display mode query.
  const { standalone } = page.navigator as Navigator & { standalone?: boolean };
  return {
    viewportWidth: root.clientWidth || page.innerWidth || 0,
    viewportHeight: page.innerHeight || root.clientHeight || 0,
    pointerCoarse: mediaMatches('(pointer: coarse)', page),
    hoverHover: mediaMatches('(hover: hover)', page),
    displayStandalone: mediaMatches('(display-mode: standalone)', page) || standalone === true,
    isDesktopBridge: isDesktopShell(page),
    nativePlatform: readNativePlatform(page),
  };
}
