/*
 * Takes one simulated Mac through its whole life in the settings page: linked as view only, given
 * control, paused, resumed and disconnected. Each step starts from the state the step before it
 * left, so the order can't change. The page is checked through the work label, the row and the
 * banner, and the simulated app shows which calls and status reached the desktop side.
 */
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { SimulatedDesktopApp } from './simulatedDesktopApp';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('links, pauses, resumes and disconnects a Mac', async ({ page, engine }) => {
  const app = await SimulatedDesktopApp.open(page, engine);
  await page.goto(engine.url);
  // A DOM event isn't kept for listeners that are added later, so the enabled composer is awaited
  // before the settings event is dispatched.
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.evaluate(() => {
    const detail = { tab: 'devices' };
    window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail }));
  });
  await page.getByRole('tab', { name: 'Computer', exact: true }).click();
  const section = page.locator('[data-connected-computers-r17]');
  await section.getByRole('button', { name: 'Connect this Mac to the cloud' }).click();
  await section.getByRole('checkbox', { name: /^View only/ }).check();
  await section.getByRole('button', { name: 'Connect', exact: true }).click();

  const work = section.locator('[data-mac-work-r17]');
  await expect(work).toHaveText(/Working: view only.*Online/);
  const row = section.locator('[data-mac-row-r17]');
  await expect(row).toContainText('MacBook of Ann');
  await expect(row.locator('[data-mac-toggle-r17=control]')).toHaveText('Control: off');
  await expectAccessible(page, '[data-connected-computers-r17]');
  await section.getByRole('switch', { name: 'View only' }).click();
  await expect(work).toContainText('Working: screen and control');
  // The flag is the opposite of the switch: turning "View only" off sends controlEnabled: true.
  // This check doesn't retry, so it comes after the wait for the new label.
  expect(app.calls.at(-1)).toEqual(['setPermissions', { controlEnabled: true }]);

  const banner = page.locator('[data-mac-banner-r17]');
  await section.getByRole('button', { name: 'Pause / Stop' }).click();
  await expect(banner).toContainText('paused (screen view + mouse and keyboard control)');
  await expect(row).toHaveAttribute('data-mac-status-r17', 'paused');
  await section.getByRole('button', { name: 'Resume' }).click();
  await expect(banner).toHaveAttribute('data-mac-banner-r17', 'active');

  await row.getByRole('button', { name: 'Disconnect computer' }).click();
  await row.getByRole('button', { name: 'Yes, disconnect' }).click();
  await expect(row).toBeHidden();
  // The pressed button disappears with its row, so keyboard focus has to land on the section that
  // remains.
  await expect(section).toBeFocused();
  await expect(page.getByText('Computer disconnected: MacBook of Ann')).toBeVisible();
  await expect(banner).toBeHidden();
  expect(app.status.deviceId).toBeNull();
});
