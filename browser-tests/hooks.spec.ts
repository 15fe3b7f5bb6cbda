/*
 * Creates a webhook in the client, calls it from outside the browser and looks for the resulting
 * chat. The address and the secret are read from the page, because the calls need both. The
 * webhook is called before and after it is enabled, and the bot must have answered in a new thread
 * at the end.
 */
import { expectAccessible } from './axe';
import { expect, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('another program wakes a bot, once it knows the secret', async ({ page, engine }) => {
  await page.addInitScript(() => localStorage.setItem('tolva-2b-navigation-mode', 'advanced'));
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.getByRole('button', { name: 'Automations', exact: true }).first().click();

  const webhooks = page.locator('[data-auto590-webhooks]');
  await webhooks.getByRole('button', { name: 'New' }).click();
  await page.keyboard.type('Shop orders');
  await webhooks.getByLabel('What to do when an event arrives').fill('Make a table');
  await webhooks.getByRole('button', { name: 'Create' }).click();
  await webhooks.getByRole('button', { name: 'Show' }).click();
  const told = await webhooks.locator('[data-auto590-secret] pre').innerText();
  const [, url = '', secret = ''] = /url: (\S+)\s+secret: (\S+)/.exec(told) ?? [];
  await expectAccessible(page, '[data-auto590-webhooks]');
  await webhooks.getByRole('button', { name: 'Hide' }).click();
  // The check covers the whole document, so a secret that is merely invisible would fail it.
  expect(await page.content()).not.toContain(secret);

  // This request comes from Node and not from the page, so it carries no session of the owner,
  // just the given header.
  const call = async (authorization: string) =>
    (await fetch(url, { method: 'POST', headers: { authorization }, body: 'Beans' })).status;
  // A new webhook is off: even the right secret gets 403. Once it is on, a wrong secret gets 401
  // and the right one 202.
  expect(await call(`Bearer ${secret}`)).toBe(403);
  await webhooks.getByRole('button', { name: 'Enable' }).click();
  await expect(webhooks.getByText('Webhook on')).toBeVisible();
  expect(await call('Bearer guessed')).toBe(401);
  expect(await call(`Bearer ${secret}`)).toBe(202);

  const navigator = page.getByRole('complementary', { name: 'Threads for bot Tolva' });
  await navigator.getByRole('button', { name: /^Automations\s*1$/ }).click();
  await navigator.getByRole('button', { name: 'Shop orders' }).click();
  await expect(page.locator('.message--user')).toContainText('Make a table');
  await expect(page.locator('.message--assistant').last()).toContainText('bakery');
});
