/*
 * Checks signing in and out, authenticator codes, backup codes and passkeys, as the owner and as a
 * guest. Most tests go through the same path: open the page, switch to another account with a code
 * from an e-mail, then open the passkey settings of that account. Each helper expects the page as
 * the previous one left it, so their order can't be changed. Secrets shown only during a setup are
 * read from the page and used later in the same test.
 */
import type { Locator, Page } from '@playwright/test';
import { URI } from 'otpauth';
import { addAuthenticator, allowOnePasskeyPromptPerClick } from './authenticator';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { GUEST_HOST, typeEmailAndCode } from './guest';

test.use({ engineEnv: { TOLVA_HOSTS: GUEST_HOST } });

const email = 'anna@example.org';

/** Browsers don't support passkeys for IP addresses, so the page is opened as "localhost". */
async function open(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url.replace('127.0.0.1', 'localhost'));
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

async function openProfile(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'More', exact: true }).first().click();
  await page.getByRole('menuitem', { name: 'Profile' }).click();
}

/**
 * The returned locator looks the dialog up at each use, so callers can also use it to check that
 * the dialog has closed.
 */
async function openAccounts(page: Page): Promise<Locator> {
  await openProfile(page);
  await page.getByRole('button', { name: 'Sign out or switch accounts' }).click();
  return page.getByRole('dialog', { name: 'Tolva accounts' });
}

/** Switches to another account, up to the point where the code from the e-mail was entered. */
async function switchAccount(page: Page, engine: TestEngine): Promise<Locator> {
  const dialog = await openAccounts(page);
  await dialog.getByLabel('Email').fill(email);
  await dialog.getByRole('button', { name: 'Another email' }).click();
  const code = dialog.getByLabel('Sign-in code');
  // A wrong code comes first, to check the message and the hint. The same field must then still
  // accept the right code.
  await code.fill('none');
  await code.press('Enter');
  await expect(dialog.getByRole('alert')).toContainText("didn't match");
  await expect(dialog).toContainText('connect the device with a QR code');
  await code.fill(await engine.readEmailedCode());
  await code.press('Enter');
  // The dialog may still be open here. An account with an authenticator app is asked for a second
  // code in it, so each caller decides whether to expect it closed.
  return dialog;
}

async function openPasskeys(page: Page): Promise<Locator> {
  // The windows of the previous user have closed.
  await expect(page.locator('[data-r18-settings-back]')).toBeHidden();
  await openProfile(page);
  // The profile opens within the settings, and the list with the passkey entry is one step back.
  await page.locator('[data-r18-settings-back]').click();
  await page.getByRole('button', { name: 'Passkeys and 2FA' }).click();
  return page.locator('#passkeys');
}

test('asks for an authenticator code at the next sign-in, and accepts a backup code', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  await expect(await switchAccount(page, engine)).toBeHidden();
  const panel = await openPasskeys(page);
  await panel.getByRole('button', { name: 'Set up' }).click();
  // The page shows the setup link as text, so the test can read what an app would take from the QR
  // code or from typing.
  const uri = await panel.locator('[data-totp-setup-panel] code').innerText();
  await expectAccessible(page, '#passkeys');
  const app = URI.parse(uri);
  // Such a link can also describe codes based on a counter, which have no period. The check also
  // tells TypeScript that generate can be called without a counter.
  if (!('period' in app)) throw new Error('The link is not for time-based codes.');
  // The code is calculated from the link and the current time, as an authenticator app does it, so
  // it is filled in right after it was generated.
  await panel.getByLabel('6-digit code').fill(app.generate());
  await panel.getByRole('button', { name: 'Verify' }).click();
  // The backup code is read while the setup panel still shows it, because the sign-in after the
  // sign-out below depends on it.
  const backupCode = await panel.locator('[data-totp-backup-codes] code').first().innerText();

  await page.locator('[data-r18-close]').click();
  const leaving = await openAccounts(page);
  await leaving.getByRole('button', { name: 'Sign out' }).click();
  await leaving.getByRole('button', { name: 'Yes, log out' }).click();
  await expect(leaving).toBeHidden();

  // The page is opened anew, so the second sign-in starts without anything left over from the
  // dialogs before.
  await open(page, engine);
  const dialog = await switchAccount(page, engine);
  const code = dialog.getByLabel('Code from your authenticator app');
  await code.fill('000000');
  await code.press('Enter');
  await expect(dialog.getByRole('alert')).toContainText('did not match');
  // The code is typed in lower case to check that its case does not matter. It goes into the field
  // that has just refused a wrong code.
  await code.fill(backupCode.toLowerCase());
  await expectAccessible(page, 'dialog');
  await code.press('Enter');
  await expect(dialog).toBeHidden();
  await openProfile(page);
  // The address in the profile proves that the closed dialog meant a completed sign-in to this
  // account.
  await expect(page.locator('[data-account-email-r17d]')).toHaveText(email);
});

test('after a guest has signed out, the sign-in by e-mail is above the pairing code', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url.replace('127.0.0.1', GUEST_HOST));
  const byEmail = page.getByRole('button', { name: 'Sign in with email' });
  await byEmail.click();
  await typeEmailAndCode(page, engine, email);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openProfile(page);
  await page.getByRole('button', { name: 'Sign-in and devices' }).click();
  await expect(page.getByRole('dialog', { name: 'Sign-in and devices' })).toBeVisible();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Sign out or switch accounts' }).click();
  const accounts = page.getByRole('dialog', { name: 'Tolva accounts' });
  await accounts.getByRole('button', { name: 'Sign out' }).click();
  await accounts.getByRole('button', { name: 'Yes, log out' }).click();
  await expect(accounts).toBeHidden();
  // The sign-in page is loaded again, so the order is measured as a returning guest sees it.
  await page.reload();
  const [way, code] = await getStableBoxes(byEmail, page.getByLabel('Pairing code'));
  // Positions grow downwards, so the whole button has to end before the field for the pairing code
  // begins.
  expect(way.bottom).toBeLessThan(code.top);
});

test('the owner can continue on their own computer after the session of a guest expired', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  await expect(await switchAccount(page, engine)).toBeHidden();
  const profile = page.getByRole('button', { name: 'Open settings' });
  await expect(profile).toHaveText(/Anna/i);
  // The engine's time moves ahead by 91 days, which are 7,862,400,000 milliseconds, so the session
  // expires without any waiting. The page notices it after the reload.
  await engine.control({ do: 'advance', ms: 91 * 24 * 3600_000 });
  await page.reload();
  await expect(page.getByLabel('Pairing code')).toBeVisible();
  await page.getByRole('button', { name: 'Continue as the owner' }).click();
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  // The name of the guest must be gone, which shows that the owner did not continue in the guest's
  // account.
  await expect(profile).not.toHaveText(/Anna/i);
});

test('a window without passkeys opens the passkey settings in the browser', async ({
  page,
  engine,
}) => {
  // The address keeps its IP number here, unlike in the function open, and that is what makes
  // passkeys unavailable in this window.
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  const panel = await openPasskeys(page);
  await expect(panel).toContainText("Passkeys aren't available in this window");
  // The wait for the new window starts before the click that opens it, or the event could be
  // missed.
  const opened = page.waitForEvent('popup');
  await panel.locator('[data-passkey-open-browser-method]').click();
  const browser = await opened;
  await expect(browser.locator('#passkeys [data-passkey-add]')).toBeVisible();
  expect(new URL(browser.url()).hash).toBe('');
});

test('offers a passkey once, and adds and revokes one', async ({ page, engine }) => {
  // The authenticator has to exist before the page is opened and looks for one.
  await addAuthenticator(page);
  await open(page, engine);
  await switchAccount(page, engine);
  const offer = page.locator('[data-passkey-offer574]');
  await expect(offer).toBeVisible();
  const panel = await openPasskeys(page);
  await panel.locator('[data-passkey-add]').click();
  await panel.getByLabel('Device name').fill('My laptop');
  await panel.getByRole('button', { name: 'Create Passkey' }).click();
  const row = panel.locator('[data-passkey-id]');
  await expect(row).toContainText('My laptop');
  // The offer must disappear by itself once the account has a passkey, although nobody answered
  // it.
  await expect(offer).toBeHidden();

  // Adding another sign-in method requires a confirmation with the existing one.
  await panel.getByRole('button', { name: 'Set up' }).click();
  // The test enters nothing after the click, so the confirmation has to be completed with the
  // passkey alone.
  await expect(panel.locator('[data-totp-setup-panel]')).toBeVisible();

  await row.getByRole('button', { name: 'Revoke' }).click();
  await page.locator('[data-passkey-revoke-confirm]').click();
  await expect(row).toHaveCount(0);
  // Revoking takes the passkey out of the list of active ones, but its entry stays readable among
  // the revoked ones.
  await panel.getByText('Show revoked (1)').click();
  await expect(panel.getByText('My laptop')).toBeVisible();
  await page.reload();
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  expect(await page.evaluate(() => localStorage.getItem('tolva-574-passkey-offer'))).toBe(
    'enabled',
  );
});

test('a new sign-in method needs an existing one, and each passkey prompt needs its own click', async ({
  page,
  engine,
}) => {
  // The returned function is kept for the second passkey, which is created on another device than
  // the first.
  const takeAnotherDevice = await addAuthenticator(page);
  await allowOnePasskeyPromptPerClick(page);
  await open(page, engine);
  await switchAccount(page, engine);
  const panel = await openPasskeys(page);
  await panel.getByRole('button', { name: 'Set up' }).click();
  const app = URI.parse(await panel.locator('[data-totp-setup-panel] code').innerText());
  if (!('period' in app)) throw new Error('The link is not for time-based codes.');
  await panel.getByLabel('6-digit code').fill(app.generate());
  await panel.getByRole('button', { name: 'Verify' }).click();
  // Reading all texts does not wait for elements and would return an empty list too early, so the
  // test first waits until there are codes.
  await expect(panel.locator('[data-totp-backup-codes] code')).not.toHaveCount(0);
  const backupCodes = await panel.locator('[data-totp-backup-codes] code').allInnerTexts();

  const create = panel.getByRole('button', { name: 'Create Passkey' });
  await panel.locator('[data-passkey-add]').click();
  await panel.getByLabel('Device name').fill('Laptop');
  // A device name alone is not enough. As the account already has an authenticator app, the button
  // stays disabled until a code is entered.
  await expect(create).toBeDisabled();
  // The first backup code is used up here, so the removal of the app at the end takes the second
  // one.
  await panel.getByLabel('Code from your authenticator app').fill(String(backupCodes[0]));
  await create.click();
  const rows = panel.locator('[data-passkey-id]');
  await expect(rows).toHaveCount(1);

  await panel.locator('[data-passkey-add]').click();
  await panel.getByLabel('Device name').fill('Phone');
  // Now that a passkey exists, the first click prompts for it as confirmation. Creating the new
  // passkey is a second prompt, which needs a click of its own, and the device is changed between
  // the two.
  await create.click();
  await expect(panel.getByText('Press “Create Passkey” once more')).toBeVisible();
  await takeAnotherDevice();
  await create.click();
  await expect(rows).toHaveCount(2);

  await panel.getByRole('button', { name: 'Disconnect' }).click();
  const dialog = page.getByRole('dialog', { name: 'Authenticator app (TOTP)' });
  await dialog.getByLabel('Code from your authenticator app').fill(String(backupCodes[1]));
  await page.keyboard.press('Enter');
  await expect(dialog).toBeHidden();
  // “Set up” is offered again only when the app is no longer connected.
  await expect(panel.getByRole('button', { name: 'Set up' })).toBeVisible();
});
