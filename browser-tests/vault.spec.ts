/*
 * Tests two sections of the settings dialog: the vault for keys, and the export and restore of the
 * workspace. The first test takes one key through adding, replacing and deleting, and also checks
 * that its value does not appear in the page and where the focus goes. The second one exports a
 * chat with a password, writes another message and restores the file, after which that message
 * must be gone. Both reach their section through openSettings, which returns the dialog for the
 * further steps.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { getCenter } from './boundingBoxes';
import { expect, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

async function openSettings(page: Page, name: string) {
  await page.getByRole('button', { name: 'Open settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.getByRole('button', { name }).click();
  return settings;
}

test('adds, replaces and deletes a key without ever showing its value', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  const vault = await openSettings(page, 'Vault');
  await vault.getByRole('button', { name: 'Add', exact: true }).click();
  await vault.getByLabel('Name').fill('Weather key');
  await vault.getByLabel('Secret', { exact: true }).fill('rain-4711');
  const save = vault.getByRole('button', { name: 'Add to Vault' });
  // A name and a secret are not enough: the button stays locked until a bot has been chosen for
  // the key.
  await expect(save).toBeDisabled();
  await vault.getByRole('checkbox', { name: 'Mira' }).check();
  await save.click();
  await expect(vault.getByText('Added to Vault.')).toBeVisible();
  // The row is found by its text at each use. It therefore survives the replacement of the value,
  // and finding none at the end proves the deletion.
  const row = vault.getByRole('listitem').filter({ hasText: 'Weather key' });
  await expect(row).toContainText('not used yet');
  const { y: buttonLine } = await getCenter(row.getByRole('button', { name: 'Replace' }));
  const { y: valueLine } = await getCenter(row.getByText('••••••••'));
  // The button and the hidden value must share one line. Centres at 300 and 301 pass, while 300
  // and 301.5 do not.
  expect(Math.abs(valueLine - buttonLine)).toBeLessThanOrEqual(1);

  await row.getByRole('button', { name: 'Replace' }).click();
  // The field has to start empty, because a value filled in here would reveal the stored key.
  await expect(vault.getByLabel('New value')).toHaveValue('');
  await vault.getByLabel('New value').fill('sun-4712');
  await vault.getByRole('button', { name: 'Save replacement' }).click();
  await expect(vault.getByText('The old value was not displayed.')).toBeVisible();
  await expect(row.getByRole('button', { name: 'Replace' })).toBeFocused();
  // content() returns the HTML of the whole page, so attributes and hidden elements are searched
  // as well, for both the old and the new value.
  expect(await page.content()).not.toMatch(/rain-4711|sun-4712/);

  // The focus moves into the confirmation, and back to the button afterwards.
  const remove = row.getByRole('button', { name: 'Delete key' });
  await remove.press('Enter');
  await expect(vault.getByRole('button', { name: 'Cancel' })).toBeFocused();
  // Escape has to close just the confirmation. That the button gets the focus back shows that the
  // dialog and the row are still there.
  await page.keyboard.press('Escape');
  await expect(remove).toBeFocused();
  await remove.press('Enter');
  await expect(vault.getByRole('alertdialog')).toContainText('These bots lose access: Mira.');
  await vault.getByRole('button', { name: 'Confirm deletion' }).click();
  await expect(vault.getByText('Deleted from the Vault.')).toBeVisible();
  await expect(row).toHaveCount(0);
  // The deleted row took the focused button with it, so the focus needs a new place that still
  // exists.
  await expect(vault.getByRole('button', { name: 'Add', exact: true })).toBeFocused();
});

test('exports the workspace to one file and restores it from there', async ({ page, engine }) => {
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await field.fill('Tell me of the lighthouse');
  await field.press('Enter');
  // Waits for the message and for the answer below it, so that the next step meets a finished
  // exchange.
  const isAnswered = async (text: string) => {
    await expect(page.locator('.message--user').last()).toContainText(text);
    await expect(page.locator('.message').last()).toContainText("I'm only practising here");
  };
  await isAnswered('lighthouse');
  let settings = await openSettings(page, 'Import memory');
  await settings.getByLabel('Archive password').fill('long enough password');
  await settings.getByRole('button', { name: 'Export all' }).click();
  const download = settings.getByRole('button', { name: /^Download/ });
  await expect(settings.getByText('Archive status updated.')).toBeVisible();
  const saving = page.waitForEvent('download');
  await download.click();
  const archive = await readFile(await (await saving).path());
  // latin1 turns each byte into one character, so the search covers the whole binary file and
  // would find the word if it were stored as plain text.
  expect(archive.toString('latin1')).not.toContain('lighthouse');

  await page.keyboard.press('Escape');
  // This message is newer than the archive, so the restore has to remove it again.
  await field.fill('Written later');
  await field.press('Enter');
  await isAnswered('Written later');
  settings = await openSettings(page, 'Import memory');
  const file = { name: 'a.tolva', mimeType: 'application/octet-stream', buffer: archive };
  await settings.getByLabel('Upload backup file').setInputFiles(file);
  // A wrong password must lead to an alert. The upload stays usable: the right password is tried
  // afterwards without choosing the file again.
  await settings.getByLabel('Archive password').fill('some other password');
  await expect(settings.getByText('File accepted by the engine.')).toBeVisible();
  await settings.getByRole('button', { name: 'Preview', exact: true }).click();
  await expect(settings.getByRole('alert')).toBeVisible();
  await settings.getByLabel('Archive password').fill('long enough password');
  await settings.getByRole('button', { name: 'Preview', exact: true }).click();
  const restore = settings.getByRole('button', { name: 'Restore from archive' });
  // The word must match in upper case too, so 'restore' leaves the button locked.
  await settings.getByLabel('Type RESTORE').fill('restore');
  await expect(restore).toBeDisabled();
  await settings.getByLabel('Type RESTORE').fill('RESTORE');
  await restore.click();
  await expect(settings.getByText('Restore confirmed')).toBeVisible();
  // The page reloads and must still show the message.
  await expect(settings).toHaveCount(0);
  await expect(page.getByText('Restore confirmed')).toBeVisible();
  // The last message is again the one from before the export. The check after it makes sure that
  // the later one is nowhere in the chat.
  await expect(page.locator('.message--user').last()).toHaveText(/Tell me of the lighthouse/);
  await expect(page.locator('.message--user', { hasText: 'Written later' })).toHaveCount(0);
});
