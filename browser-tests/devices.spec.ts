/*
 * Pairs a phone with the engine, once over Tailscale and once over Wi-Fi, and ends the connection
 * again, with separate browser contexts for the computer and the phone. The `engineEnv` fixture
 * creates a folder with a simulated Tailscale and puts it first in the engine's `PATH`. It also
 * sets the two variables below, so they can be used only while a test that uses the engine is
 * running. Through `simulateTailscaleState` a test changes what the engine finds, even after the
 * page is open.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from '@playwright/test';
import { chromium } from 'playwright-core';
import { findFreePort } from '../local-engine/base/http/testPort';
import { simulateTailscale } from '../local-engine/integrations/remoteAccess/testing/simulateTailscale';
import { findChromium, headlessSwitches } from '../scripts/browser.mjs';
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

const LAN_ADDRESS = '127.0.0.2';
let programFolder: string;
let simulateTailscaleState: (state?: object) => void;

test.use({
  // Playwright reads the names of needed fixtures from this pattern, so the first parameter has to
  // be destructured even though nothing in it is used.
  engineEnv: async ({ browserName: _ }, use) => {
    programFolder = mkdtempSync(join(tmpdir(), 'tolva-programs-'));
    simulateTailscaleState = simulateTailscale(programFolder);
    // The test runs while `use` is pending. The folder comes first in `PATH`, so its programs win
    // over installed ones of the same name.
    await use({
      PATH: [programFolder, process.env.PATH].join(delimiter),
      TOLVA_PACE: 'fast',
      TOLVA_HOME_ADDRESS: LAN_ADDRESS,
      TOLVA_TAILNET_PORT: String(await findFreePort()),
    });
    // Reached after the engine that depends on this fixture has been torn down, so the folder is
    // no longer needed.
    rmSync(programFolder, { recursive: true, force: true });
  },
});

const field = (page: Page) => page.locator('#tolva-composer');

async function openDevices(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Open settings', exact: true }).click();
  await page.getByRole('button', { name: /^Devices/ }).click();
  await expect(page.getByRole('tabpanel', { name: 'Devices', exact: true })).toBeVisible();
}

const phoneOptions = {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
  ignoreHTTPSErrors: true,
  userAgent: 'Mozilla/5.0 (Linux; Android 16) AppleWebKit/537.36 Chrome/145.0 Mobile Safari/537.36',
};

/**
 * `spawnSync` does not throw for a missing program but sets `error`.
 */
const hasQrReader = spawnSync('zbarimg', ['--version']).error === undefined;

/**
 * Reads the QR code with `zbarimg`, an independent reader. Without it, returns the text that was
 * encoded.
 */
async function scanQrCode(page: Page): Promise<string> {
  const code = page.locator('[data-pair-qr589]');
  await expect(code).toBeVisible();
  if (!hasQrReader) return (await code.getAttribute('data-pair-qr589')) ?? '';
  const picture = join(programFolder, 'code.png');
  // Animations are disabled so that the picture does not catch the code halfway through a
  // transition.
  writeFileSync(picture, await code.screenshot({ animations: 'disabled' }));
  return execFileSync('zbarimg', ['--quiet', '--raw', picture]).toString().trim();
}

test('pairs a phone over Tailscale by QR code, and disconnects it from the notice in the chat', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  await openDevices(page);
  // From here on Tailscale is present but nobody is signed in, which the page has to report once
  // access is switched on.
  simulateTailscaleState({ BackendState: 'NeedsLogin' });
  const card = page.locator('[data-pairing566]');
  await expect(card.getByRole('radio', { name: 'Tailscale HTTPS' })).toBeChecked();
  await card.getByRole('button', { name: 'Create pairing code' }).click();
  // Remote access is still off, so the card leads to its setting.
  await card.getByRole('button', { name: 'Turn on access' }).click();
  const tailscale = page.getByRole('switch', { name: 'Tailscale', exact: true });
  await expect(tailscale).toBeInViewport();
  await tailscale.click();
  await expect(page.locator('[data-dev590-share]')).toContainText('В Tailscale никто не вошёл');
  // Without an argument, the simulated program goes back to its usual state. The page learns of it
  // through the button below.
  simulateTailscaleState();
  await page.getByRole('button', { name: 'Check again' }).click();
  await expect(page.locator('[data-dev590-share]')).toContainText('HTTPS');
  await expectAccessible(page, '.devices-468');

  // Mapping host names is a switch of the whole browser and not of a context, so the phone needs a
  // browser of its own. The rule leads names under `ts.net` to this machine.
  const phones = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: [...headlessSwitches, '--host-resolver-rules=MAP *.ts.net 127.0.0.1'],
  });
  const phone = await (await phones.newContext(phoneOptions)).newPage();
  await phone.goto(await scanQrCode(page));
  await phone.getByRole('button', { name: 'Continue in browser' }).click();
  await expect(field(phone)).toBeEnabled();
  await expect(page.locator('[data-pair-waiting-r17]')).toHaveText('Phone connected');
  // The new phone is not asked whether its own sign-in is genuine.
  await expect(phone.getByText('was this you?')).toHaveCount(0);
  // Closes the settings, because the notice to be tested is the one in the chat.
  await page.keyboard.press('Escape');
  const question = page.locator('[data-new-device-slot566="chat"]');
  await expect(question).toContainText('was this you?');
  await question.getByRole('button', { name: 'Disconnect now' }).click();
  // The phone has to leave the chat by itself, without a reload.
  await expect(phone.getByRole('heading', { name: 'Welcome to Tolva' })).toBeVisible();
  await expect(question).toHaveCount(0);
  // This browser was launched by hand, so Playwright's fixtures do not close it.
  await phones.close();
});

test('pairs a phone over Wi-Fi, signs it out, and is unreachable once Wi-Fi access is off', async ({
  page,
  browser,
  engine,
}) => {
  await page.goto(engine.url);
  await openDevices(page);
  await page.getByRole('button', { name: 'Turn on access' }).click();
  const wifi = page.getByRole('switch', { name: /Same Wi/ });
  await wifi.click();
  await page.getByRole('button', { name: 'Create pairing code' }).click();
  const link = await scanQrCode(page);
  // The link must use the home address, since a phone could not reach the computer through
  // `localhost`. The code follows the `#`, a part that browsers do not send to the server.
  expect(link).toContain(`http://${LAN_ADDRESS}:${engine.port}/pair#code=`);
  const phone = await (await browser.newContext(phoneOptions)).newPage();
  await phone.goto(link);
  await expect(field(phone)).toBeEnabled();
  await page.getByRole('button', { name: 'Yes, this was me' }).click();
  await expect(page.getByRole('button', { name: 'Yes, this was me' })).toHaveCount(0);
  await expect(page.getByText('has no encryption')).toBeVisible();
  await expect(wifi).toBeChecked();
  await expect(page.locator('[data-dev590-devices="1"]')).toContainText('Tolva');

  // Opens the right tab directly through the page's own event instead of going through the phone's
  // menus.
  await phone.evaluate(() => {
    const detail = { tab: 'devices' };
    window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail }));
  });
  await phone.getByRole('button', { name: /^Sign-in sessions/ }).click();
  await expectAccessible(phone, '.devices-468');
  // Playwright refuses to click if several elements match, so this also requires that exactly one
  // device is listed.
  await phone.locator('[data-device-row-r13]').click();
  await phone.getByRole('button', { name: 'Disconnect device' }).click();
  await phone.locator('[data-device-revoke-confirm-r13]').click();
  await expect(phone.getByLabel('Pairing code')).toBeVisible();
  // The count on the computer has to fall from 1 to 0 after the phone has signed itself out.
  await expect(page.locator('[data-dev590-devices="0"]')).toBeVisible();
  await wifi.click();
  await expect(wifi).not.toBeChecked();
  // `reload` rejects if no server answers, whereas an error status from the engine would still
  // resolve. The rejection therefore shows that the address is closed and not merely forbidden.
  await expect(phone.reload()).rejects.toThrow();
  await phone.context().close();
});
