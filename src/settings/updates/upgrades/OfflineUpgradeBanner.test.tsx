/*
 * Follows the offline banner through one browser tab: absent without a cloud host, then shown,
 * clicked and hidden. Each stage mounts the banner afresh, because it reads its hidden mark on
 * mount.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { OfflineUpgradeBanner } from './OfflineUpgradeBanner';

beforeEach(() => sessionStorage.clear());
afterEach(() => {
  cleanup();
  vi.unstubAllEnvs();
});

/**
 * The async act lets pending promises and effects settle before a test looks at the page.
 */
const show = (element: React.ReactElement) => act(async () => render(inWorkspace(element)));
const press = (name: string, index = 0) =>
  act(async () => {
    const button = screen.getAllByRole('button', { name })[index];
    if (button) fireEvent.click(button);
  });

it('offers the cloud while the engine is offline, until the banner is hidden', async () => {
  await show(<OfflineUpgradeBanner show />);
  expect(screen.queryByRole('status')).toBeNull();
  cleanup();
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
  const opened = vi.fn();
  // The banner asks for the settings through a window event, so a listener can check the request
  // without rendering the settings.
  window.addEventListener('tolva:open-settings', opened, { once: true });
  await show(<OfflineUpgradeBanner show />);
  await press('→ Tolva Cloud');
  expect(opened.mock.calls[0]?.[0].detail).toEqual({ tab: 'plan' });
  expect(sessionStorage.getItem('tolva-566-upgrade-source')).toBe('offline_banner');
  await press('Hide');
  // Mounting again discards the React state, so the banner can stay hidden only through the stored
  // mark.
  cleanup();
  await show(<OfflineUpgradeBanner show />);
  expect(screen.queryByRole('status')).toBeNull();
});
