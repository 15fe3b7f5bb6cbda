// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { SURFACE_CAPABILITIES, type SurfaceMode } from '../device/capabilities';
import { createNavigation } from '../screens/navigation';
import { fakeEngine } from '../stores/testing/fakes';
import { findShortcut, shortcutKey } from './shortcuts';

it.each([
  ['K', 'KeyK', 'k'],
  ['л', 'KeyK', 'k'],
  ['а', 'KeyF', 'f'],
  ['б', 'Comma', ','],
  ['.', 'Slash', '/'],
  ['.', 'Period', '.'],
  ['u', 'KeyF', 'u'],
])('maps the key %s with the code %s to the shortcut key %s', (key, code, expected) => {
  expect(shortcutKey({ key, code })).toBe(expected);
});

it('leaves Command-K to the browser on phones', () => {
  const navigation = createNavigation({
    engine: fakeEngine().state,
    profile: () => ({ capabilities: SURFACE_CAPABILITIES.desktop }),
    isModernUi: () => true,
  });
  const find = (key: string, isShift: boolean, device: SurfaceMode) =>
    findShortcut(key, isShift, navigation, { capabilities: SURFACE_CAPABILITIES[device] });
  expect(find('k', false, 'desktop')).not.toBeNull();
  expect(find('k', false, 'mobile')).toBeNull();
  expect(find('k', true, 'mobile')).not.toBeNull();
  expect(find('x', false, 'desktop')).toBeNull();
  find(',', false, 'desktop')?.();
  expect(navigation.get().settingsTab).toBe('account');
});
