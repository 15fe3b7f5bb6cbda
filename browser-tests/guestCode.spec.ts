/*
 * Plays the owner and a guest in two separate browser contexts and follows one sign-in code
 * between them. The guest asks for the code by e-mail address, the owner's page displays it in a
 * card, and the card disappears once the guest has entered the code.
 */
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { GUEST_HOST } from './guest';

test.use({ engineEnv: { TOLVA_HOSTS: GUEST_HOST } });

test('shows the owner the sign-in code of a guest until it is used, also over a dialog', async ({
  page,
  browser,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  const guest = await (await browser.newContext()).newPage();
  await guest.goto(engine.url.replace('127.0.0.1', GUEST_HOST));
  await guest.getByRole('button', { name: 'Sign in with email' }).click();
  await guest.getByLabel('Email').fill('bea@example.org');
  await guest.getByLabel('Email').press('Enter');
  await expect(guest.getByText("is on the screen of this Tolva's owner")).toBeVisible();

  const card = page.locator('.code-card');
  await expect(card).toContainText('bea@example.org is signing in');
  const code = await engine.readEmailedCode();
  // A reload discards what the page held in memory, so the card has to come back without a new
  // request from the guest.
  await page.reload();
  // The code is shown in two groups, for example 123456 as "123 456", but it is copied without the
  // space.
  await expect(card).toContainText(`${code.slice(0, 3)} ${code.slice(3)}`);
  await expectAccessible(page, '.code-card');

  // An open modal window blocks clicks on everything outside it, but the card with the code must
  // still work.
  await page.getByRole('button', { name: /^Global search/ }).click();
  await expect(page.locator('dialog[open]')).toBeVisible();
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await card.getByRole('button', { name: 'Copy code' }).click();
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(code);
  await page.keyboard.press('Escape');
  await expect(page.locator('dialog[open]')).toHaveCount(0);
  await expect(card).toBeVisible();

  await guest.getByLabel('Sign-in code').fill(code);
  await guest.keyboard.press('Enter');
  await expect(card).toHaveCount(0);
  await guest.context().close();
});
