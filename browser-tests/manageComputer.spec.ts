/*
 * Tests the dialog for managing a computer: a restore that is refused while another session holds
 * the screen and accepted after its release, then a file that is uploaded and downloaded again.
 * The set-up and the release go directly to the engine over HTTP, while the user's actions and the
 * checks go through the page.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('restores yesterday’s copy of a computer, and uploads and downloads a file', async ({
  page,
  engine,
}) => {
  const post = (path: string, body: object) =>
    engine.fetch(path, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
  await post('/api/provisioner/provision', { requestId: 'one' });
  // The browser's clock is set to the time the engine returns, so that both mean the same day by
  // "yesterday".
  await page.clock.setSystemTime(await engine.advanceToNoon(3));
  const screen = '/api/computers/played-1/screen/sessions/other-window';
  // The lease belongs to a session other than this page's, which is why the first attempt to
  // restore ends in an alert.
  await post(`${screen}/lease`, { requestId: 'two' });

  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.evaluate(() => {
    window.dispatchEvent(new CustomEvent('tolva:t21', { detail: { view: 'where' } }));
  });
  await page.locator('[data-seq66-manage]').click();
  const panel = page.getByRole('dialog', { name: 'Manage computer' });

  await panel.getByRole('button', { name: 'Restore to yesterday' }).click();
  const restore = page.getByRole('dialog', { name: 'Restore to yesterday' });
  await expect(restore.getByRole('radio', { name: /^Yesterday, 03:00/ })).toBeChecked();
  await expectAccessible(page, '[data-seq66-rollback]');
  await restore.locator('[data-seq66-rollback-go]').click();
  await expect(restore.getByRole('alert')).toContainText('hand control back to the bot');
  await post(`${screen}/release`, {});
  await restore.locator('[data-seq66-rollback-go]').click();
  await expect(panel).toContainText('Restoring the copy from yesterday, 03:00.');

  await panel.getByRole('button', { name: 'Open folder' }).click();
  await expect(panel).toContainText('Empty for now.');
  // The wait starts before the click that causes the event and is awaited only after it. Awaiting
  // it here would block the test, and starting it after the click could miss the event.
  const chooser = page.waitForEvent('filechooser');
  await panel.getByRole('button', { name: 'Upload' }).click();
  const file = { name: 'invoice.txt', mimeType: 'text/plain', buffer: Buffer.from('42 euros') };
  await (await chooser).setFiles(file);
  await expect(panel).toContainText('Uploaded: 1');
  await expectAccessible(page, '.t21-layer');
  const download = page.waitForEvent('download');
  await panel.getByRole('link', { name: 'Download invoice.txt' }).click();
  expect((await download).suggestedFilename()).toBe('invoice.txt');
  // The path resolves once the download has finished, so the whole file is there to read.
  expect(await readFile(await (await download).path(), 'utf8')).toBe('42 euros');
});
