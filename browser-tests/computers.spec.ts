/*
 * Walks through the computers tab of the settings with two kinds of machine: a server reached over
 * SSH, played by a local SshHost, and a cloud computer. Both tests open the tab through a window
 * event and then follow the machine from its setup to its entry in the list of computers. The
 * order of steps matters, since each one waits for a state that the previous one produces.
 */
import { SshHost } from '../local-engine/integrations/computers/testing/sshHost';
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('adds a server after its fingerprint was confirmed', async ({ page, engine }) => {
  const host = await SshHost.start();
  await page.goto(engine.url);
  // Wait until the app is running. A window event that is sent before its listener exists is lost,
  // and the settings would never open.
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.evaluate(() => {
    const detail = { tab: 'computers' };
    window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail }));
  });
  const settings = page.getByRole('tabpanel', { name: 'Computers and browser' });
  await settings.locator('[data-vps-add]').click();
  // No field is clicked first, so this also checks that the new form puts the focus into its name
  // field. The name is expected in the list further down.
  await page.keyboard.type('Workshop');
  // The semicolon makes this host invalid, and the form must refuse it. Afterwards the host alone
  // is filled in again, so the other fields have to keep their values.
  await settings.getByLabel('Host').fill('127.0.0.1;reboot');
  await settings.getByLabel('Port').fill(String(host.port));
  await settings.getByLabel('Username').fill('ann');
  await settings.getByRole('radio', { name: 'Key path' }).click();
  await settings.getByLabel('Private key path').fill(host.keyPath);
  await settings.getByRole('button', { name: 'Add and test' }).click();
  await expect(settings.getByRole('alert')).toContainText('Invalid characters');
  await settings.getByLabel('Host').fill('127.0.0.1');
  await settings.getByRole('button', { name: 'Add and test' }).click();

  const dialog = settings.getByRole('alertdialog');
  await expect(dialog).toContainText('SHA256:');
  // Runs while the fingerprint dialog is still open, so that its content is part of the check.
  await expectAccessible(page, '[data-vps83]');
  await dialog.getByRole('button', { name: 'Fingerprint matches — trust' }).click();
  await expect(settings.locator('[data-vps-server]')).toContainText('Ready');
  const mine = settings.locator('[data-my-computers-seq54]');
  await expect(mine.locator('[data-t21-computer=byo_vps]')).toContainText('Workshop');

  await mine.getByRole('button', { name: 'Where the bot works' }).click();
  // The layer is looked up from the page, not from the settings panel, so it is found wherever the
  // app places it.
  const layer = page.locator('.t21-layer');
  await layer.getByRole('button', { name: /Workshop/ }).click();
  await layer.getByRole('button', { name: 'Control' }).click();
  await layer.getByRole('button', { name: 'What the bot did' }).click();
  // The locator must match a single element here, so the log may hold just one entry at this
  // point.
  await expect(layer.getByRole('listitem')).toContainText('A bot can work here');
  await host.remove();
});

test('starts a cloud computer, puts it to sleep and wakes it', async ({ page, engine }) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.evaluate(() => {
    const detail = { tab: 'computers' };
    window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail }));
  });
  await page.getByRole('button', { name: 'Start Tolva Cloud Computer' }).click();
  const mine = page.locator('[data-my-computers-seq54]');
  // Provisioning has to reach its ready step before the list is updated; the computer's entry is
  // expected after that update.
  await expect(page.locator('[data-provision-step=ready]')).toBeVisible();
  await mine.getByRole('button', { name: 'Update' }).click();
  const desk = mine.locator('[data-t21-computer=cloud_computer]');
  await expect(desk).toBeVisible();
  await expect(page.getByRole('button', { name: 'Open Live Screen' })).toBeVisible();
  await desk.getByRole('button', { name: 'Disconnect' }).click();
  // Disconnecting puts the computer to sleep and keeps its entry, and the wake-up button is then
  // looked for inside that same entry.
  await expect(desk).toContainText('Asleep. Data kept');
  await desk.getByRole('button', { name: 'Wake up' }).click();
  await expect(desk).toContainText('Ready in ~2 s');
});
