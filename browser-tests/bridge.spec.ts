/*
 * Follows the pairing of a computer through both of its windows, the settings card and the page
 * that confirms the code. The first test plays the desktop app, starts from its link, and takes
 * the bridge through connecting, pausing, resuming and unlinking. The second starts signed out and
 * checks that the detour through the sign-in leads back to the code from the address. Both compare
 * the codes shown, since a pairing is tied to its code.
 */
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { SimulatedDesktopApp } from './simulatedDesktopApp';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('links this computer by a code, pauses it from the header and unlinks it', async ({
  page,
  engine,
}) => {
  await SimulatedDesktopApp.open(page, engine);
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  // Stands in for the desktop app handing over a link that it was opened with. The composer has to
  // be enabled first, because an event sent before the page listens is lost.
  await page.evaluate(() => {
    const detail = 'tolva://connect-bridge?code=abcd-1234';
    window.dispatchEvent(new CustomEvent('tolva:mac-bridge:deep-link', { detail }));
  });
  const card = page.locator('#settings-unified-bridge-r19f');
  await expect(card).toHaveClass(/is-deeplinked/);

  // The wait starts before the click, as a popup that opens earlier than the wait would be missed.
  const opening = page.waitForEvent('popup');
  await card.getByRole('button', { name: 'Connect to Tolva Cloud' }).click();
  // Read once as plain text, to be compared with the code that the popup shows on its own.
  const userCode = (await card.locator('[data-ub19f-code]').textContent()) ?? '';
  // The focus moves to the card, which now shows the next step.
  await expect(card).toBeFocused();
  const confirming = await opening;
  await expect(confirming.locator('[data-pm19f-code]')).toHaveText(userCode);
  await expectAccessible(confirming, '.pm19f');
  await confirming.getByRole('button', { name: 'Confirm pairing' }).click();
  await expect(confirming.locator('[data-pm19f-done]')).toBeVisible();
  await confirming.close();
  // The popup is already closed, so the card has to learn of the confirmation from elsewhere.
  await expect(card).toHaveAttribute('data-ub19f-phase', 'connected');
  await expectAccessible(page, '#settings-unified-bridge-r19f');

  await page.keyboard.press('Escape');
  const chip = page.locator('[data-ub19f-head]');
  await chip.getByRole('button', { name: /^Pause/ }).click();
  await expect(chip).toHaveAttribute('data-ub19f-head', 'paused');
  await chip.getByRole('button', { name: 'Resume the bridge' }).click();
  await expect(chip).toHaveAttribute('data-ub19f-head', 'cloud');

  await chip.getByRole('button', { name: /^Tolva Cloud bridge/ }).click();
  await card.getByRole('button', { name: 'Unlink' }).click();
  // The first press only opens a question in the card. The button inside the fieldset has the same
  // name and confirms it.
  await card.locator('fieldset').getByRole('button', { name: 'Unlink' }).click();
  await expect(card.getByRole('button', { name: 'Connect to Tolva Cloud' })).toBeVisible();
  await expect(chip).toBeHidden();
  // Asks the engine too, because the card and the chip show only what the page believes.
  expect(await engine.read('/api/tolva-devices/computers')).toEqual({ computers: [] });
});

test.describe('signed out', () => {
  test.use({ engineEnv: { TOLVA_SIGN_IN: '1' } });

  test('returns to the pairing code of the computer after the sign-in', async ({
    page,
    request,
    engine,
  }) => {
    // The request fixture keeps its own cookies, apart from those of the page. Signing in here
    // therefore leaves the page signed out, while the pairing code made here can be typed into it.
    const post = async (path: string, data: object) =>
      (await request.post(`${engine.url}/api/auth/${path}`, { data })).json();
    const email = 'anna@example.org';
    await post('email/start', { email });
    // The code can be read only after email/start has asked for it.
    await post('email/verify', { email, code: await engine.readEmailedCode() });
    const { code } = await post('pairing', { scopes: ['admin', 'client'] });

    await page.goto(`${engine.url}/pair-mac?code=ABCD-1234`);
    await page.getByRole('button', { name: 'Confirm pairing' }).click();
    await page.getByRole('button', { name: 'Sign in to Tolva Cloud and confirm' }).click();
    await page.getByLabel('Pairing code').fill(code);
    await page.getByLabel('Pairing code').press('Enter');
    await expect(page.locator('[data-pm19f-code]')).toHaveText('ABCD-1234');
    await page.getByRole('button', { name: 'Confirm pairing' }).click();
    // No computer asked for ABCD-1234, so the engine refuses it. The message shows that the
    // confirmation now gets past the sign-in.
    await expect(page.getByRole('alert')).toContainText('Code not found or expired');
  });
});
