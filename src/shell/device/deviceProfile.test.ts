/*
 * Checks how a probed device becomes a layout, using plain probe objects instead of a browser. Two
 * base probes, a laptop and a phone, are varied by spreading a few changes over them. The tests go
 * from detection, through the user's override, to a capability that depends on the resulting
 * layout.
 */
import { expect, it } from 'vitest';
import { toolActivityModeFor } from './capabilities';
import { detectSurfaceKind, resolveDeviceProfile } from './deviceProfile';
import type { DeviceProbe } from './probe';

const laptop: DeviceProbe = {
  viewportWidth: 1024,
  viewportHeight: 700,
  pointerCoarse: false,
  hoverHover: true,
  displayStandalone: false,
  isDesktopBridge: false,
  nativePlatform: null,
};
/**
 * Touch without hover, the opposite of the laptop. Rows that build on this probe inherit both
 * values.
 */
const phone: DeviceProbe = {
  ...laptop,
  viewportWidth: 390,
  viewportHeight: 844,
  pointerCoarse: true,
  hoverHover: false,
};
const size = (viewportWidth: number, viewportHeight: number) => ({ viewportWidth, viewportHeight });

// Width alone does not decide: 844 × 390 is a phone, while 820 × 1180 is a tablet. The two 700 ×
// 700 windows differ only in hover, which turns the layout from desktop to mobile. A hidden window
// reports 0 × 0, so there only pointer and hover tell the devices apart. In the Android app a
// small window stays mobile even with a mouse, and the desktop app stays desktop even with the
// phone's values.
it.each<[string, DeviceProbe, string, string]>([
  ['a phone', phone, 'mobile-web', 'mobile'],
  ['a phone in landscape format', { ...phone, ...size(844, 390) }, 'mobile-web', 'mobile'],
  ['an installed app', { ...phone, displayStandalone: true }, 'mobile-pwa', 'mobile'],
  ['a tablet', { ...phone, ...size(820, 1180) }, 'tablet', 'tablet'],
  ['a laptop', laptop, 'desktop-web', 'desktop'],
  ['a narrow desktop window', { ...laptop, ...size(700, 700) }, 'desktop-web', 'desktop'],
  [
    'a narrow window on a device without hover',
    { ...laptop, ...size(700, 700), hoverHover: false },
    'mobile-web',
    'mobile',
  ],
  [
    'the phone app with a mouse',
    { ...laptop, ...size(390, 844), nativePlatform: 'android' },
    'mobile-android',
    'mobile',
  ],
  [
    'the phone app on a tablet',
    { ...phone, ...size(800, 1280), nativePlatform: 'android' },
    'tablet',
    'tablet',
  ],
  [
    'the iOS app with a mouse',
    { ...laptop, ...size(700, 900), nativePlatform: 'ios' },
    'mobile-web',
    'mobile',
  ],
  ['the desktop app', { ...phone, isDesktopBridge: true }, 'desktop-app', 'desktop'],
  ['a hidden window on a touch device', { ...phone, ...size(0, 0) }, 'mobile-web', 'mobile'],
  ['a hidden desktop window', { ...laptop, ...size(0, 0) }, 'desktop-web', 'desktop'],
])('detects the layout for %s', (_, probe, kind, detectedMode) => {
  expect(detectSurfaceKind(probe)).toEqual({ kind, detectedMode });
});

it('lets the user choose the layout, except in the desktop app', () => {
  const forced = resolveDeviceProfile(phone, 'desktop');
  expect(forced).toMatchObject({ mode: 'desktop', isOverriddenDesktop: true });
  // The capabilities follow the chosen layout, not the detected one.
  expect(forced.capabilities.useBottomNav).toBe(false);
  const app = resolveDeviceProfile({ ...laptop, isDesktopBridge: true }, 'mobile');
  // The override is ignored here, and the flag stays false because desktop is this device's own
  // layout.
  expect(app).toMatchObject({ mode: 'desktop', isOverriddenDesktop: false });
});

it('shows tool steps in compact form on phones only', () => {
  // "auto" leaves the detected layout in force, so the result depends on the probe alone.
  const modeOn = (probe: DeviceProbe, mode: string) =>
    toolActivityModeFor(mode, resolveDeviceProfile(probe, 'auto').capabilities);
  expect([modeOn(phone, 'detailed'), modeOn(phone, 'hidden'), modeOn(laptop, 'detailed')]).toEqual([
    'compact',
    'hidden',
    'detailed',
  ]);
});
