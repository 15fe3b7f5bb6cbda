/*
 * Turns the measurements of a device probe into one profile: the kind of surface, the layout mode
 * and the capabilities of that mode. Detection looks at the probe alone, and the user's override
 * is applied afterwards, so the detected mode stays readable beside the mode in use. The default
 * profile takes the same path with fixed desktop values.
 */
import { SURFACE_CAPABILITIES, type SurfaceCapabilities, type SurfaceMode } from './capabilities';
import type { DeviceProbe } from './probe';

export type SurfaceKind =
  'desktop-app' | 'mobile-android' | 'tablet' | 'mobile-pwa' | 'mobile-web' | 'desktop-web';
export type SurfaceOverride = 'auto' | 'mobile' | 'desktop';

export interface DeviceProfile {
  kind: SurfaceKind;
  detectedMode: SurfaceMode;
  mode: SurfaceMode;
  override: SurfaceOverride;
  /** A phone that shows the desktop layout because its user chose it. */
  isOverriddenDesktop: boolean;
  input: 'coarse' | 'fine';
  hasHover: boolean;
  isStandalone: boolean;
  viewportWidth: number;
  capabilities: SurfaceCapabilities;
}

/** A device whose shorter side is below this width, in pixels, is a phone. */
export const PHONE_BREAKPOINT = 768;

export function detectSurfaceKind(probe: DeviceProbe): {
  kind: SurfaceKind;
  detectedMode: SurfaceMode;
} {
  const width = Math.max(0, probe.viewportWidth);
  // A height of 0 falls back to the width, so a missing height alone does not make a phone: 1440 ×
  // 0 is measured as 1440 × 1440.
  const height = Math.max(0, probe.viewportHeight) || width;
  // Comparing the shorter side keeps the result stable under rotation: 844 × 390 and 390 × 844
  // both give 390, a phone.
  const isPhoneSize = Math.min(width, height) < PHONE_BREAKPOINT;

  // Must come before the size checks, or a small window of the desktop app would count as a phone.
  if (probe.isDesktopBridge) return { kind: 'desktop-app', detectedMode: 'desktop' };
  if (probe.nativePlatform === 'android') {
    return isPhoneSize
      ? { kind: 'mobile-android', detectedMode: 'mobile' }
      : { kind: 'tablet', detectedMode: 'tablet' };
  }
  const isTouched = probe.pointerCoarse || !probe.hoverHover || probe.nativePlatform === 'ios';
  if (isTouched && isPhoneSize) {
    return { kind: probe.displayStandalone ? 'mobile-pwa' : 'mobile-web', detectedMode: 'mobile' };
  }
  // Only a coarse pointer makes a large screen a tablet. One that merely lacks hover stays a
  // desktop.
  if (probe.pointerCoarse) return { kind: 'tablet', detectedMode: 'tablet' };
  return { kind: 'desktop-web', detectedMode: 'desktop' };
}

export function resolveDeviceProfile(probe: DeviceProbe, override: SurfaceOverride): DeviceProfile {
  const { kind, detectedMode } = detectSurfaceKind(probe);
  // The desktop app ignores the override and keeps its detected mode. Capabilities follow this
  // mode, not the detected one.
  const mode = override === 'auto' || kind === 'desktop-app' ? detectedMode : override;
  return {
    kind,
    detectedMode,
    mode,
    override,
    isOverriddenDesktop: detectedMode === 'mobile' && override === 'desktop',
    input: probe.pointerCoarse ? 'coarse' : 'fine',
    hasHover: probe.hoverHover,
    isStandalone: probe.displayStandalone,
    viewportWidth: probe.viewportWidth,
    capabilities: SURFACE_CAPABILITIES[mode],
  };
}

/** The profile for code that runs without a `window`. */
export const DEFAULT_DEVICE_PROFILE = resolveDeviceProfile(
  {
    viewportWidth: 1440,
    viewportHeight: 900,
    pointerCoarse: false,
    hoverHover: true,
    displayStandalone: false,
    isDesktopBridge: false,
    nativePlatform: null,
  },
  'auto',
);
