/*
 * Checks the ways into an engine that demands a sign-in: a link with a code, a passkey, and a
 * phone that approves a computer. A helper signs in the owner through the request fixture, outside
 * any page, and hands back a link that turns a fresh page into a signed-in device. An enabled
 * composer serves throughout as proof that the sign-in is complete. The tests with QR codes need
 * two sides: a computer that shows a code and waits, and a signed-in phone that approves it.
 */
import { writeFile } from 'node:fs/promises';
import type { APIRequestContext, Locator, Page } from '@playwright/test';
import { chromium } from 'playwright-core';
import { addAuthenticator, registerPasskey } from './authenticator';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { createCameraLaunchOptions } from './fakeMediaDevices';

test.use({ engineEnv: { TOLVA_SIGN_IN: '1', TOLVA_PACE: 'fast' } });

const phoneOptions = { viewport: { width: 390, height: 844 }, hasTouch: true };
/**
 * The message composer. The tests wait until it is enabled to know that a page is signed in.
 */
const field = (page: Page) => page.locator('#tolva-composer');
const codeField = (page: Page) => page.getByLabel('Pairing code');

/** Signs in the owner on another device and returns a sign-in link for a new one. */
async function createSignInLink(engine: TestEngine, request: APIRequestContext): Promise<string> {
  // All calls go through one request context, which keeps cookies. The pairing call carries no
  // credentials of its own and relies on the session from the verify call before it.
  const post = (path: string, data: object) => request.post(`${engine.url}/api/${path}`, { data });
  const email = 'anna@example.org';
  await post('auth/email/start', { email });
  // The code can be read only after the start call, which has it sent.
  await post('auth/email/verify', { email, code: await engine.readEmailedCode() });
  return (await (await post('auth/pairing', { scopes: ['admin', 'client'] })).json()).url;
}

test('a sign-in link opened while the engine is unavailable keeps its code for a retry', async ({
  browser,
  request,
  engine,
}) => {
  const link = await createSignInLink(engine, request);
  const page = await (await browser.newContext(phoneOptions)).newPage();
  const sent: string[] = [];
  // The listener is added before the page opens, so that no attempt to redeem the code is missed.
  page.on('request', (call) => call.url().endsWith('/api/auth/pair') && sent.push(call.url()));
  // The high number keeps the session check failing through both retries, until the reset below.
  await engine.control({ do: 'answer', path: '/api/auth/session', status: 503, times: 999 });
  await page.goto(link);
  const retry = page.getByRole('button', { name: 'Check connection' });
  await retry.click();
  await expect(page.getByRole('alert')).toContainText('still unavailable');
  await retry.click();
  await expect(retry).toBeEnabled();
  // The code must not have been sent at all while the engine could not answer, so that it is still
  // good for the later attempt.
  expect(sent).toHaveLength(0);

  // The reset removes the lasting 503. The next pairing call then fails once with 500, and the
  // page must put the code into the field instead of losing it.
  await engine.control({ do: 'reset' });
  await engine.control({ do: 'answer', path: '/api/auth/pair', status: 500, times: 1 });
  await retry.click();
  await expect(page.getByRole('alert')).toContainText('Try again later');
  // The code is encoded in the link, while the field shows it decoded.
  const code = decodeURIComponent(link.split('code=')[1] ?? '');
  await expect(codeField(page)).toHaveValue(code);

  // The session check after the sign-in fails. The page must not send the code again, because it
  // was already used.
  await engine.control({ do: 'answer', path: '/api/auth/session', status: 503, times: 1 });
  // This answer is prepared by the test, so the page takes the code as accepted although the
  // engine can still redeem it below.
  await engine.control({ do: 'answer', path: '/api/auth/pair', status: 200, body: {}, times: 1 });
  await page.getByRole('button', { name: 'Connect Tolva' }).click();
  // The failing session check was set for one time only, so this retry gets the engine's own
  // answer. No session exists yet, and the page must ask for a code.
  await retry.click();
  await expect(codeField(page)).toBeVisible();
  // One call was answered with 500 and one with 200. A third would mean that the retry had sent
  // the code again.
  expect(sent).toHaveLength(2);
  await codeField(page).fill(code);
  await codeField(page).press('Enter');
  await expect(field(page)).toBeEnabled();
  await page.context().close();
});

test('signs in with a passkey in a browser without stored data', async ({
  page,
  request,
  engine,
}) => {
  // Passkeys are bound to a domain name and do not work on an IP address, so the page has to use
  // localhost from the start.
  const link = (await createSignInLink(engine, request)).replace('127.0.0.1', 'localhost');
  await page.goto(link);
  await expect(field(page)).toBeEnabled();
  // Only devices that the owner has confirmed can add a passkey.
  const { devices } = await (await request.get(`${engine.url}/api/tolva-devices`)).json();
  // The page that has just used the link is the device still marked as new. The owner's first
  // session, held by the request fixture, confirms it.
  const { id } = devices.find((device: { isNew?: boolean }) => device.isNew);
  const data = { confirmed: true };
  await request.post(`${engine.url}/api/tolva-devices/${id}/confirm`, { data });
  await addAuthenticator(page);
  await registerPasskey(page);

  // Without cookies and local storage, the passkey is the only thing left that can sign this
  // browser in.
  await page.context().clearCookies();
  await page.evaluate(() => localStorage.clear());
  // Keeps the scheme, host and port of the link but drops its path and code, so the page cannot
  // sign in by the link again.
  await page.goto(new URL('/', link).href);
  await expect(codeField(page)).toBeVisible();
  await expectAccessible(page, '.pairing-screen');
  await page.getByRole('button', { name: 'Sign in with Passkey' }).click();
  await expect(field(page)).toBeEnabled();
});

/**
 * Expects a page that is not signed in. It returns only when the picture is visible, so callers
 * can photograph it at once.
 */
async function openQrCode(page: Page, engine: TestEngine): Promise<Locator> {
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Sign in from phone (QR)' }).click();
  const picture = page.getByRole('img', { name: 'Sign-in QR code' });
  await expect(picture).toBeVisible();
  return picture;
}

/**
 * Expects a page that is already signed in, since it goes through the menu to the device settings.
 */
async function openScanner(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: 'More', exact: true }).first().click();
  await page.getByRole('menuitem', { name: 'Sign-in and devices' }).click();
  await page.getByRole('button', { name: 'Authorize your computer' }).click();
  const dialog = page.getByRole('dialog', { name: 'Authorize your computer' });
  await expect(dialog).toBeVisible();
  return dialog;
}

test('a phone signs in a computer by camera, photo or typed code', async ({
  browser,
  request,
  engine,
}, testInfo) => {
  // Each computer gets a separate context, so that signing in one does not sign in the others.
  const newComputer = async () => (await browser.newContext()).newPage();
  const cameraFile = testInfo.outputPath('camera.mjpeg');
  // The camera of this browser plays the given file. Writing another picture to the file changes
  // what the phone sees.
  const cameraBrowser = await chromium.launch(createCameraLaunchOptions(cameraFile));
  const page = await (await cameraBrowser.newContext()).newPage();
  await page.goto(await createSignInLink(engine, request));
  await expect(field(page)).toBeEnabled();
  const approve = page.getByRole('button', { name: 'Sign in on this Mac' });

  const filmedComputer = await newComputer();
  await filmedComputer.setViewportSize({ width: 640, height: 480 });
  // The screenshot covers only the visible part of the page, so the QR code must be scrolled into
  // view first.
  await (await openQrCode(filmedComputer, engine)).scrollIntoViewIfNeeded();
  // The picture has to be in place before the scanner opens the camera.
  await writeFile(cameraFile, await filmedComputer.screenshot({ type: 'jpeg', quality: 90 }));
  await openScanner(page);
  await expect(approve).toBeVisible();
  await expectAccessible(page, 'dialog');
  // The code is read while the computer still shows it. It is typed again later, to prove that a
  // used code is refused on that way too.
  const usedCode = await filmedComputer.locator('.cloudqr-r15 code').innerText();
  await approve.click();
  await expect(field(filmedComputer)).toBeEnabled();

  // The camera still shows the code that was already used.
  await page.getByRole('button', { name: 'Authorize your computer' }).click();
  await approve.click();
  await expect(page.getByRole('alert')).toContainText('This QR code has expired');
  await writeFile(
    cameraFile,
    await page.screenshot({ type: 'jpeg', clip: { x: 0, y: 0, width: 640, height: 480 } }),
  );
  // The camera file was overwritten just before, in the same size of 640 × 480, so that the used
  // code is no longer filmed while codes are typed.
  await page.getByRole('button', { name: 'Cancel' }).click();
  const typed = page.getByLabel('Or type the sign-in code');
  // A code that belongs to no waiting computer is refused at once, whereas a used one gets as far
  // as the approval and fails there.
  await typed.fill('ABCD-1234');
  await typed.press('Enter');
  await expect(page.getByRole('alert')).toContainText('signing in on a new device');
  await typed.fill(usedCode);
  await typed.press('Enter');
  await approve.click();
  await expect(page.getByRole('alert')).toContainText('This QR code has expired');
  await page.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling must leave the typed text in the field.
  await expect(typed).toHaveValue(usedCode);

  const typedComputer = await newComputer();
  await openQrCode(typedComputer, engine);
  const code = await typedComputer.locator('.cloudqr-r15 code').innerText();
  // People type codes loosely: "ABCD-1234" would become "abcd 1234" here and must still be
  // accepted.
  await typed.fill(code.replaceAll('-', ' ').toLowerCase());
  await typed.press('Enter');
  await approve.click();
  await expect(field(typedComputer)).toBeEnabled();

  const photographedComputer = await newComputer();
  // Only the picture element is captured, not the page around it.
  const photo = await (await openQrCode(photographedComputer, engine)).screenshot();
  await page.getByRole('button', { name: 'Authorize your computer' }).click();
  const files = { name: 'photo.png', mimeType: 'image/png', buffer: photo };
  await page.locator('.qr-scan-r13 input[type=file]').setInputFiles(files);
  await approve.click();
  await expect(field(photographedComputer)).toBeEnabled();
  // The test launched this browser itself, so no fixture closes it. The same goes for the three
  // contexts below.
  await cameraBrowser.close();
  for (const one of [filmedComputer, typedComputer, photographedComputer])
    await one.context().close();
});

test('a phone that opens the QR link of a computer signs in first, then authorises it', async ({
  page,
  browser,
  request,
  engine,
}) => {
  await openQrCode(page, engine);
  // The link is read from the page in place of a scan by the phone's camera.
  const link = await page.locator('.cloudqr-r15__picture').getAttribute('data-cloudqr-link-r15');
  const other = await (await browser.newContext(phoneOptions)).newPage();
  await other.goto(link ?? '');
  await expect(other.getByText('right after that we’ll ask')).toBeVisible();
  // This code signs in the phone itself. It is separate from the QR link, which stands for the
  // waiting computer.
  const code = (await createSignInLink(engine, request)).split('code=')[1] ?? '';
  await codeField(other).fill(decodeURIComponent(code));
  await codeField(other).press('Enter');
  const dialog = other.getByRole('dialog', { name: 'Authorize this computer?' });
  await expect(dialog).toBeVisible();
  await expectAccessible(other, 'dialog');
  await dialog.getByRole('button', { name: 'Sign in on this Mac' }).click();
  await expect(dialog).toContainText('Computer connected!');
  // Nothing is clicked on the computer: it must notice the approval by itself.
  await expect(field(page)).toBeEnabled();
  await dialog.getByRole('button', { name: 'All set' }).click();
  await expect(field(other)).toBeEnabled();
  await other.context().close();
});
