/*
 * Opens settings, a page of them and a dialog on a phone screen, and checks that each Back removes
 * just the topmost one until the app itself is left.
 */
import { expect, test } from './engine';

test.use({ viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true });

test('Back leaves one window after another, and then the app', async ({ page, engine }) => {
  // Gives the history an entry before the app, where the last Back must arrive.
  await page.goto('about:blank');
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await expect(field).toBeVisible();
  const settings = page.locator('[data-settings-r18]');
  const vault = page.locator('[data-settings-r18-detail="vault"]');

  const openSettings = async () => {
    // Nobody listens yet in the first moments of a page.
    await expect(async () => {
      await page.evaluate(() => window.dispatchEvent(new CustomEvent('tolva:open-settings')));
      // The short limit ends an attempt whose event went unheard, and toPass then sends the event
      // again.
      await expect(settings).toBeVisible({ timeout: 2000 });
    }).toPass();
  };
  await openSettings();
  await settings.locator('[data-r18-row="vault"]').click();
  await expect(vault).toBeVisible();
  await page.goBack();
  await expect(settings).toBeVisible();

  // A dialog over a page of the settings is closed alone.
  await settings.locator('[data-r18-row="ai"]').click();
  const models = page.locator('[data-settings-r18-detail="ai"]');
  await models.getByRole('button', { name: 'Add server / API' }).click();
  await expect(page.locator('.provider-dialog')).toBeVisible();
  await page.goBack();
  await expect(page.locator('.provider-dialog')).toHaveCount(0);
  await expect(models).toBeVisible();
  await page.goBack();
  await expect(models).toHaveCount(0);
  // The third Back for three layers: dialog, page of the settings, settings.
  await page.goBack();
  await expect(field).toBeVisible();

  // What was closed otherwise needs no Back any more.
  await openSettings();
  await page.getByRole('button', { name: 'Back to chat' }).click();
  await expect(field).toBeVisible();
  // A single Back must leave the app. An entry left over from the closed settings would use it up.
  await page.goBack();
  await expect(page).toHaveURL('about:blank');
});
