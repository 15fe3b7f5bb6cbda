/*
 * Changes several settings in one open page, checks that each takes effect at once, then reloads
 * and checks that they are still in force. Locators search anew at each use, so the same ones work
 * after the reload. Those that contain a visible name stop matching when the language changes, so
 * the last steps use Russian names.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/** Opens a settings page by its id. If the settings are already open, they switch to this page. */
async function openPage(page: Page, tab: string, label: string) {
  // The event has no effect unless the page already listens, so the test first waits until the
  // text field is enabled.
  await page.evaluate(
    (detail) => {
      window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail }));
    },
    { tab },
  );
  return page.getByRole('tabpanel', { name: label, exact: true });
}

test('changed settings apply at once and survive a reload', async ({ page, engine }) => {
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await expect(field).toBeEnabled();
  const html = page.locator('html');
  const bots = page.locator('[data-r18-sb-row]');
  const tabs = page.getByRole('tablist', { name: 'Open threads' });
  await expect(bots).toHaveCount(3);
  await expect(tabs).toHaveCount(0);
  const openSecondBot = () => bots.nth(1).getByRole('button').first().click();
  await openSecondBot();
  await expect(tabs.getByRole('tab')).toHaveCount(2);

  const features = await openPage(page, 'features', 'Features');
  const tabSwitch = features.getByRole('switch', { name: 'Thread tabs' });
  const refusal = { path: '/api/config', method: 'PATCH', status: 500, body: {} };
  // The refusal applies to one request: the first click fails and the switch returns to on, and
  // the second click succeeds.
  await engine.control({ do: 'answer', ...refusal });
  await tabSwitch.click();
  await expect(features.getByRole('alert')).toBeVisible();
  await expect(tabSwitch).toBeChecked();
  await tabSwitch.click();
  await expect(tabSwitch).not.toBeChecked();
  await expect(tabs).toHaveCount(0);

  const node = await openPage(page, 'node', 'Tolva Node');
  await node.getByRole('switch', { name: 'Show main bot' }).click();
  await expect(bots).toHaveCount(2);

  const appearancePage = await openPage(page, 'appearance', 'Appearance and privacy');
  await appearancePage.getByRole('button', { name: /^Light/ }).click();
  await expect(html).toHaveAttribute('data-theme', 'light');

  await openPage(page, 'general', 'General');
  await page.locator('[data-r18-row="language"]').click();
  const general = page.getByRole('tabpanel', { name: 'General', exact: true });
  // This switch comes before the language, because its name is looked up in English. Its effect
  // shows at the end, where Enter adds a line break instead of sending.
  await general.getByRole('switch', { name: /^Send with/ }).click();
  await general.getByRole('button', { name: 'Русский' }).click();
  await expect(page.getByRole('tabpanel', { name: 'Общие' })).toBeVisible();

  await page.reload();
  await expect(html).toHaveAttribute('data-theme', 'light');
  await expect(bots).toHaveCount(2);
  await openSecondBot();
  await expect(page.locator('.chat-bot-pill')).toContainText('Otto');
  // With the English name the count would be 0 even if the tabs were visible.
  await expect(page.getByRole('tablist', { name: 'Открытые диалоги' })).toHaveCount(0);
  await field.fill('one');
  await field.press('Enter');
  await expect(field).toHaveValue('one\n');
});
