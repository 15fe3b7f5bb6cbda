/*
 * Keeps one device profile for the whole page and tells subscribers when it changes. A probe of
 * the device and the user's override are resolved into a profile, which is cached under a key of
 * its relevant values. Window and media query events lead to at most one refresh per frame, while
 * a new override refreshes at once. Each refresh writes the profile to the root element before it
 * notifies, so subscribers find the attributes up to date.
 */
import { tabStorage } from '../../engine/deviceStorage';
import {
  DEFAULT_DEVICE_PROFILE,
  type DeviceProfile,
  resolveDeviceProfile,
  type SurfaceOverride,
} from './deviceProfile';
import { probeDevice } from './probe';

export const SURFACE_OVERRIDE_KEY = 'tolva.surfaceOverride.v1';

/**
 * Pointer, hover and display mode can change without a resize, so they are watched separately.
 */
const watchedQueries = [
  '(max-width: 767px)',
  '(pointer: coarse)',
  '(hover: hover)',
  '(display-mode: standalone)',
];

/**
 * Null until the user chooses on this page. From then on it wins over the stored value, even if
 * storing failed.
 */
let chosenOverride: SurfaceOverride | null = null;
let cached: { key: string; profile: DeviceProfile } | null = null;
let isWatching = false;
let pendingFrame = 0;
const subscribers = new Set<() => void>();

export function readSurfaceOverride(): SurfaceOverride {
  // "auto" is a choice too and ends the search here.
  if (chosenOverride) return chosenOverride;
  const stored = tabStorage.read(SURFACE_OVERRIDE_KEY);
  return stored === 'mobile' || stored === 'desktop' ? stored : 'auto';
}

export function setSurfaceOverride(override: SurfaceOverride): void {
  if (override === 'auto') tabStorage.remove(SURFACE_OVERRIDE_KEY);
  else tabStorage.write(SURFACE_OVERRIDE_KEY, override);
  // Must be set before the refresh, which reads it through readSurfaceOverride.
  chosenOverride = override;
  refreshDeviceProfile();
}

/**
 * Determines what kind of device this is. Returns the same object until a value changes that
 * screens depend on.
 */
function computeProfile(): DeviceProfile {
  const profile = resolveDeviceProfile(probeDevice(), readSurfaceOverride());
  const { kind, mode, override, input, hasHover, isStandalone, viewportWidth } = profile;
  // The height is left out: going from 390 × 844 to 390 × 500 keeps the object as long as the kind
  // stays the same. Each change of width makes a new one. A value that screens need must be in
  // this key, or they will not hear of its change.
  const key = [kind, mode, override, input, hasHover, isStandalone, viewportWidth].join('|');
  if (cached?.key !== key) cached = { key, profile };
  return cached.profile;
}

export function currentDeviceProfile(): DeviceProfile {
  if (typeof window === 'undefined') return DEFAULT_DEVICE_PROFILE;
  // Does not probe again once a profile is cached; later changes arrive through
  // refreshDeviceProfile.
  return cached?.profile ?? computeProfile();
}

/** Sets the attributes that the stylesheets use for the phone layout. */
export function applySurfaceAttributes(
  profile: DeviceProfile = currentDeviceProfile(),
  element: HTMLElement = document.documentElement,
): void {
  element.dataset.surface = profile.mode;
  element.dataset.surfaceKind = profile.kind;
  element.dataset.surfaceInput = profile.input;
  element.dataset.surfaceOverride = profile.override;
  if (profile.isOverriddenDesktop) element.dataset.surfaceReturn = 'true';
  else delete element.dataset.surfaceReturn;
}

export function refreshDeviceProfile(): void {
  // Taken before computeProfile replaces the cache. The comparison below is by identity.
  const before = cached?.profile;
  const profile = computeProfile();
  applySurfaceAttributes(profile);
  if (profile === before) return;
  // Iterates over a copy, because a subscriber may add or remove subscribers while it runs.
  for (const notify of [...subscribers]) notify();
}

function refreshOnNextFrame(): void {
  if (pendingFrame) return;
  pendingFrame = window.requestAnimationFrame(() => {
    // Cleared before the refresh, so that an error in a subscriber cannot block all later frames.
    pendingFrame = 0;
    refreshDeviceProfile();
  });
}

export function watchSurfaceChanges(): void {
  // Called from several places. The listeners are never removed, so they must be added only once.
  if (isWatching) return;
  isWatching = true;
  window.addEventListener('resize', refreshOnNextFrame);
  window.addEventListener('orientationchange', refreshOnNextFrame);
  for (const query of watchedQueries) {
    // One try for each query, so that a failing one does not stop the rest.
    try {
      window.matchMedia(query).addEventListener('change', refreshOnNextFrame);
    } catch {
      // Old browsers cannot watch media queries. The other events still report most changes.
    }
  }
}

/** Runs before the first render, so that the first paint has the right layout. */
export function applyDeviceProfile(): DeviceProfile {
  const profile = computeProfile();
  applySurfaceAttributes(profile);
  watchSurfaceChanges();
  return profile;
}

export function subscribeDeviceProfile(notify: () => void): () => void {
  watchSurfaceChanges();
  // A function that subscribes twice is held once, and the first unsubscribe removes it.
  subscribers.add(notify);
  return () => subscribers.delete(notify);
}
