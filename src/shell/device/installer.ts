export type Platform =
  'android' | 'ios' | 'mobile' | 'windows' | 'mac-intel' | 'mac-arm' | 'mac-universal' | 'linux';

const RENDERER = 0x1f01;
const UNMASKED_RENDERER = 0x9246;

/** What draws this page's pictures: of a Mac nothing else tells its kind of chip. */
function webglRenderer(): string {
  try {
    const canvas = document.createElement('canvas');
    const gl = (canvas.getContext('webgl') ??
      canvas.getContext('experimental-webgl')) as WebGLRenderingContext | null;
    if (!gl) return '';
    const plain = String(gl.getParameter(RENDERER) ?? '');
    const isHidden = !/\bapple\b/i.test(plain) && gl.getExtension('WEBGL_debug_renderer_info');
    const name = isHidden ? `${plain} ${gl.getParameter(UNMASKED_RENDERER) ?? ''}`.trim() : plain;
    gl.getExtension('WEBGL_lose_context')?.loseContext();
    return name;
  } catch {
    return '';
  }
}

interface Browser {
  userAgent: string;
  platform: string;
  maxTouchPoints: number;
}

export function detectPlatform(browser: Browser = navigator): Platform {
  const name = `${browser.userAgent} ${browser.platform}`.toLowerCase();
  const isMac = /mac|darwin/.test(name);
  if (name.includes('android')) return 'android';
  if (/iphone|ipad|ipod/.test(name)) return 'ios';
  if (isMac && (name.includes('mobile') || browser.maxTouchPoints > 1)) return 'ios';
  if (name.includes('mobile')) return 'mobile';
  if (/windows|win32|win64/.test(name)) return 'windows';
  if (!isMac) return 'linux';
  if (/x86_64|x64/.test(name)) return 'mac-intel';
  return /\bapple\b/i.test(webglRenderer()) ? 'mac-arm' : 'mac-universal';
}

const installers = {
  windows: 'platform=win&arch=x64&format=exe',
  'mac-intel': 'platform=mac&arch=x64&format=pkg',
  'mac-arm': 'platform=mac&arch=arm64&format=pkg',
  'mac-universal': 'platform=mac&arch=universal&format=pkg',
};

/** Where the engine hands out the desktop app. */
export const installerUrl = (platform: keyof typeof installers): string =>
  `/api/desktop/download?${installers[platform]}`;
