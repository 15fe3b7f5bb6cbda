/*
 * Works out which system the visitor uses and where the matching desktop or Android installer is
 * found. `detectPlatform` makes a first guess from the user agent, touch points and, on a Mac, the
 * GPU name; `refinePlatform` corrects that guess once client hints are at hand. The resulting
 * platform selects a label and, if there is an installer for it, a download path. That path is
 * relative on the cloud host and prefixed with the first cloud origin elsewhere.
 */
import { cloudOrigins, onCloudHost } from '../../engine/client/addresses';
import { mediaMatches } from './probe';

export type Platform =
  'android' | 'ios' | 'mobile' | 'windows' | 'mac-intel' | 'mac-arm' | 'mac-universal' | 'linux';

const RENDERER = 0x1f01;
const UNMASKED_RENDERER = 0x9246;

/** Reads the name of the GPU. No other API tells an Apple chip from an Intel chip. */
function webglRenderer(): string {
  try {
    const canvas = document.createElement('canvas');
    const gl = (canvas.getContext('webgl') ??
      canvas.getContext('experimental-webgl')) as WebGLRenderingContext | null;
    if (!gl) return '';
    const plain = String(gl.getParameter(RENDERER) ?? '');
    // The extension is requested only if the plain name does not already mention Apple.
    const isHidden = !/\bapple\b/i.test(plain) && gl.getExtension('WEBGL_debug_renderer_info');
    const name = isHidden ? `${plain} ${gl.getParameter(UNMASKED_RENDERER) ?? ''}`.trim() : plain;
    // Releases the context at once, since browsers limit how many can be alive at a time.
    gl.getExtension('WEBGL_lose_context')?.loseContext();
    return name;
  } catch {
    return '';
  }
}

interface Browser {
  userAgent: string;
  maxTouchPoints: number;
}

export function detectPlatform(browser: Browser & { platform: string } = navigator): Platform {
  const name = `${browser.userAgent} ${browser.platform}`.toLowerCase();
  const isMac = /mac|darwin/.test(name);
  // Android goes first because its user agents also contain "linux" and often "mobile", which
  // later checks would match.
  if (name.includes('android')) return 'android';
  if (/iphone|ipad|ipod/.test(name)) return 'ios';
  // An iPad can present itself as a Macintosh. Its touch points give it away: 5 means `ios`, 0
  // continues as a Mac.
  if (isMac && (name.includes('mobile') || browser.maxTouchPoints > 1)) return 'ios';
  if (name.includes('mobile')) return 'mobile';
  if (/windows|win32|win64/.test(name)) return 'windows';
  if (!isMac) return 'linux';
  if (/x86_64|x64/.test(name)) return 'mac-intel';
  // "Intel" in the user agent is not taken as proof of the chip, so the GPU decides. An empty or
  // other name gives `mac-universal`.
  return /\bapple\b/i.test(webglRenderer()) ? 'mac-arm' : 'mac-universal';
}

export interface ClientHints {
  platform?: string;
  architecture?: string;
  mobile?: boolean;
}

/**
 * Refines the platform with the browser's client hints, which are more precise than its user
 * agent string.
 */
export function refinePlatform(
  known: Platform,
  { platform = '', architecture = '', mobile }: ClientHints,
): Platform {
  const system = platform.toLowerCase();
  if (mobile) {
    // A mobile hint outranks a desktop guess, but a known `android` or `ios` survives an
    // unrecognised system name.
    if (system === 'android' || system === 'ios') return system;
    return ['android', 'ios'].includes(known) ? known : 'mobile';
  }
  if (system === 'windows') return 'windows';
  // Only macOS needs the architecture. Any other system name leaves the first guess as it was.
  if (system !== 'macos') return known;
  if (architecture.includes('arm')) return 'mac-arm';
  return /x86|x64/.test(architecture) ? 'mac-intel' : known;
}

const labels: Record<Platform, string> = {
  'mac-arm': 'Mac · Apple Silicon',
  'mac-intel': 'Mac · Intel',
  'mac-universal': 'Mac',
  windows: 'Windows',
  android: 'Android',
  ios: 'iPhone / iPad',
  mobile: 'Mobile',
  linux: 'Linux / ChromeOS',
};
export const platformLabel = (platform: Platform): string => labels[platform];

export function isMobileDevice({ userAgent, maxTouchPoints }: Browser = navigator): boolean {
  if (/iphone|ipad|ipod|android/i.test(userAgent)) return true;
  // Touch points alone are not enough: a Windows computer with a touch screen matches neither
  // word.
  const mayBePhone = /mobile|macintosh/i.test(userAgent) && maxTouchPoints > 1;
  return mayBePhone && mediaMatches('(pointer: coarse)');
}

/**
 * System, architecture and default format for each platform with an installer. The keys also limit
 * what `installerUrl` accepts, so `ios`, `linux` and `mobile` are rejected by the type checker.
 */
const installers = {
  windows: ['win', 'x64', 'exe'],
  android: ['android', 'universal', 'apk'],
  'mac-intel': ['mac', 'x64', 'pkg'],
  'mac-arm': ['mac', 'arm64', 'pkg'],
  'mac-universal': ['mac', 'universal', 'pkg'],
} as const;

/** Returns the path under which the engine offers the desktop app for download. */
export function installerUrl(platform: keyof typeof installers, format?: string): string {
  const [system, arch, defaultFormat] = installers[platform];
  return `/api/desktop/download?platform=${system}&arch=${arch}&format=${format ?? defaultFormat}`;
}

/**
 * Whether the desktop app can be downloaded. Only the cloud server has the installers, so there
 * are none if this deployment has no cloud.
 */
export const hasInstallers = (): boolean => cloudOrigins().length > 0;

export const installerLink = (...app: Parameters<typeof installerUrl>): string =>
  (onCloudHost() ? '' : (cloudOrigins()[0] ?? '')) + installerUrl(...app);
