/*
 * Follows people who reach Tolva from outside, under a public host name, through sign-in, invites,
 * passkeys, account switching and pairing. Most steps go through the page, while invites and
 * e-mailed codes come from the engine, and some engine replies are replaced to hold a state long
 * enough to check it. Tests that create an invite for an address beforehand go straight from the
 * e-mail to the sign-in code; without one, the page asks for an invite code in between. Passkey
 * tests go through a local HTTPS proxy, others use plain HTTP on the engine's port.
 */
import type { Page } from '@playwright/test';
import { findChromium, headlessSwitches } from '../scripts/browser.mjs';
import { addAuthenticator } from './authenticator';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { createInvite } from './guest';
import { startHttpsProxy } from './httpsProxy';

const publicHost = 'home.tolva.test';
// The resolver rule leads the public name to this computer, so it needs no DNS entry, and the
// engine is given the same name as a host. Certificate errors are ignored for the pages that are
// opened through the local HTTPS proxy.
test.use({
  ignoreHTTPSErrors: true,
  engineEnv: { TOLVA_HOSTS: publicHost, TOLVA_OPEN_SIGN_UP: '', TOLVA_PACE: 'fast' },
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [...headlessSwitches, `--host-resolver-rules=MAP ${publicHost} 127.0.0.1`],
  },
});

const publicPage = (engine: TestEngine) => `http://${publicHost}:${engine.port}`;
const composer = (page: Page) => page.locator('#tolva-composer');

/** Requests a sign-in code and types it. `Enter` signs in. */
async function typeCode(page: Page, engine: TestEngine, email: string): Promise<void> {
  await sendAddress(page, email);
  const code = page.getByLabel('Sign-in code');
  // The focus shows that the page has reached the code step. Reading the code earlier could find
  // none, or an older one.
  await expect(code).toBeFocused();
  await code.fill(await engine.readEmailedCode());
}

async function sendAddress(page: Page, email: string): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Email').press('Enter');
}

test('a guest signs in with an invite code and an e-mail code, by keyboard alone', async ({
  page,
  engine,
}) => {
  await page.goto(publicPage(engine));
  await expectAccessible(page, '.landing574');
  // This address has no invite yet, which is why the page asks for an invite code next.
  await sendAddress(page, 'ada@example.org');
  await expect(page.getByRole('heading', { name: 'Invite code' })).toBeVisible();
  await expect(page.getByLabel('Invite code')).toBeFocused();

  // The invite was made for another address and is typed in lower case; both must be accepted. The
  // keys go to whatever has the focus, so the check above is needed first.
  await page.keyboard.type(createInvite(engine, 'somebody@example.org').toLowerCase());
  await page.keyboard.press('Enter');
  const code = page.getByLabel('Sign-in code');
  await expect(code).toBeFocused();
  // Without a mail server, the page says where to find the code.
  await expect(
    page.getByRole('status').filter({ hasText: "on the screen of this Tolva's owner" }),
  ).toBeVisible();
  await expectAccessible(page, '.landing574');
  await page.keyboard.type(await engine.readEmailedCode());
  await page.keyboard.press('Enter');
  await expect(composer(page)).toBeEnabled();
  // The sign-in has to survive a reload, so it cannot live in the page's memory alone.
  await page.reload();
  await expect(composer(page)).toBeEnabled();
});

const moreButton = (page: Page) => page.getByRole('button', { name: 'More', exact: true }).first();

test('over HTTPS: a guest signs in again with a passkey alone', async ({ page, engine }) => {
  createInvite(engine, 'ada@example.org');
  await addAuthenticator(page);
  // Browsers offer passkeys only in a secure context, and plain HTTP under a name other than
  // localhost is not one.
  const proxy = await startHttpsProxy(engine, publicHost);
  await page.goto(proxy.url);
  await typeCode(page, engine, 'ada@example.org');
  await page.keyboard.press('Enter');
  const offer = page.locator('[data-passkey-offer574]');
  await offer.getByRole('button', { name: 'Enable' }).click();
  // Logging out before this point could leave the passkey unfinished, and the later sign-in would
  // have nothing to use.
  await expect(offer).toContainText('Done');

  await moreButton(page).click();
  await page.getByRole('menuitem', { name: 'Sign-in and devices' }).click();
  await page.getByRole('button', { name: 'Log out' }).click();
  // No e-mail or code is typed this time, so the passkey alone has to identify Ada.
  await page.getByRole('button', { name: 'Sign in with Passkey' }).click();
  await expect(composer(page)).toBeEnabled();
  await expect(page.getByRole('button', { name: 'Open settings' })).toHaveText(/Ada/i);
  // The settings window in which Ada signed out must not be open after the new sign-in.
  await expect(page.getByRole('dialog', { name: 'Sign-in and devices' })).toHaveCount(0);
  proxy.close();
});

test('on a phone: no banner or offer covers the messages that a new guest reads', async ({
  page,
  engine,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  createInvite(engine, 'ada@example.org');
  await addAuthenticator(page);
  const proxy = await startHttpsProxy(engine, publicHost);
  await page.goto(proxy.url);
  await typeCode(page, engine, 'ada@example.org');
  await page.keyboard.press('Enter');

  const banner = page.locator('.provider-onboarding');
  await expect(banner).toBeVisible();
  await page.locator('.chat-feed').evaluate((feed) => feed.scrollTo(0, 0));
  const [firstLine, offer] = await getStableBoxes(
    page.locator('.message-list > :first-child'),
    banner,
  );
  // Coordinates grow downwards. If the banner ends at 120, the first message may start at 120 but
  // not at 119.
  expect(firstLine.top).toBeGreaterThanOrEqual(offer.bottom);

  // A phone that is held sideways has no space for both offers above the text field.
  await page.locator('[data-passkey-offer574]').waitFor({ state: 'attached' });
  await page.setViewportSize({ width: 740, height: 360 });
  const [send] = await getStableBoxes(page.getByRole('button', { name: 'Send message' }));
  // The window is now 360 pixels high, so a larger value would put part of the button below its
  // edge.
  expect(send.bottom).toBeLessThanOrEqual(360);
  await page.setViewportSize({ width: 390, height: 844 });

  // Only one offer is visible at a time, because there is no room for two.
  await banner.getByRole('button', { name: 'Later' }).click();
  await expect(page.locator('[data-passkey-offer574]')).toBeVisible();
  await page.locator('.chat-feed').evaluate((feed) => feed.scrollTo(0, feed.scrollHeight));
  const [lastLine, nextOffer] = await getStableBoxes(
    page.locator('.message.is-newest'),
    page.locator('[data-passkey-offer574]'),
  );
  // This offer lies below the messages, so the comparison is reversed: the newest message must end
  // where the offer begins, or above it.
  expect(lastLine.bottom).toBeLessThanOrEqual(nextOffer.top);
  proxy.close();
});

test('switching the account in one tab switches it in all tabs and clears their drafts', async ({
  page,
  engine,
}) => {
  for (const name of ['ada', 'bob']) createInvite(engine, `${name}@example.org`);
  await page.goto(publicPage(engine));
  await typeCode(page, engine, 'ada@example.org');
  await page.keyboard.press('Enter');
  await expect(composer(page)).toBeEnabled();
  // A page of the same context shares cookies and local storage, like a second tab, so Ada is
  // signed in there without a code.
  const other = await page.context().newPage();
  await other.goto(publicPage(engine));
  await expect(other.getByRole('button', { name: 'Open settings' })).toHaveText(/Ada/i);
  await composer(other).fill('Only for Ada');

  await page.bringToFront();
  await moreButton(page).click();
  await page.getByRole('menuitem', { name: 'Profile' }).click();
  await page.getByRole('button', { name: 'Sign out or switch accounts' }).click();
  const accounts = page.getByRole('dialog', { name: 'Tolva accounts' });
  await sendAddress(page, 'bob@example.org');
  await expect(accounts.getByLabel('Sign-in code')).toBeFocused();
  await page.keyboard.type(await engine.readEmailedCode());
  await page.keyboard.press('Enter');
  await expect(accounts).toBeHidden();
  // Nobody touches this tab after the draft was typed, so it has to learn of the switch by itself.
  // Bob must not find Ada's text in the field.
  await expect(other.getByRole('button', { name: 'Open settings' })).toHaveText(/Bob/i);
  await expect(composer(other)).toHaveValue('');
});

test('keeps an invite to a bot until the sign-in, also in another tab', async ({
  page,
  engine,
}) => {
  createInvite(engine, 'ada@example.org');
  // The invite is valid until the sign-in.
  const check = { path: '/api/cloud-auth/invite', status: 200, body: { ok: true }, times: 999 };
  // The high count keeps the reply in place for the checks after the reload and in the second tab.
  await engine.control({ do: 'answer', ...check });
  await page.goto(`${publicPage(engine)}/i/SomeToken1`);
  const banner = page.getByText("You're invited to a bot in Tolva");
  await expect(banner).toBeVisible();
  // The token has left the address, so after the reload the banner can only come from something
  // the page has stored.
  await expect(page).toHaveURL(`${publicPage(engine)}/`);
  await page.reload();
  await expect(banner).toBeVisible();

  const next = await page.context().newPage();
  await page.close();
  // The new tab opens the plain address after the first one was closed. Session storage belongs to
  // a single tab, so the invite has to be kept where both can find it.
  await next.goto(publicPage(engine));
  await expect(next.getByText("You're invited to a bot in Tolva")).toBeVisible();
  await typeCode(next, engine, 'ada@example.org');
  await next.keyboard.press('Enter');
  const dialog = next.getByRole('dialog').filter({ hasText: 'paste the invite link' });
  await expect(dialog.getByRole('textbox')).toHaveValue('SomeToken1');
});

test('opens a workspace by itself once it is ready, also after failed status checks', async ({
  page,
  engine,
}) => {
  createInvite(engine, 'ada@example.org');
  await page.goto(publicPage(engine));
  await typeCode(page, engine, 'ada@example.org');
  const session = { do: 'answer', path: '/api/auth/session', times: 999 };
  const body = { kind: 'cloud_account', id: 'ada', tenantStatus: 'provisioning' };
  // The reply is set before Enter, so that the first session check after the sign-in already
  // reports a workspace in preparation.
  await engine.control({ ...session, status: 200, body });
  await page.keyboard.press('Enter');
  const cabinet = page.getByRole('heading', { name: 'Preparing your personal cloud Tolva' });
  await expect(cabinet).toBeVisible();
  await expectAccessible(page, '.cabinet576');

  await engine.control({ do: 'reset' });
  await engine.control({ ...session, status: 503 });
  // The first failure shows that the page is checking, the second that it goes on checking after
  // an error.
  await page.waitForResponse((answer) => answer.status() === 503);
  await page.waitForResponse((answer) => answer.status() === 503);
  await expect(cabinet).toBeVisible();
  // The engine's own replies return, and the page must open the chat without a click or a reload.
  await engine.control({ do: 'reset' });
  await expect(composer(page)).toBeEnabled();
});

test('a phone pairs with a typed code at the address that is already open', async ({
  page,
  request,
  engine,
}) => {
  const proxy = await startHttpsProxy(engine, publicHost);
  await page.goto(proxy.url);
  // The code is requested at the engine's own address, as on the owner's computer, and then typed
  // at the public one.
  const offer = await request.post(`${engine.url}/api/auth/pairing`, { data: {} });
  const { code } = await offer.json();
  await page.getByRole('button', { name: 'Already have Tolva installed?' }).click();
  await page.getByLabel('One-time code').fill(code);
  await page.getByLabel('One-time code').press('Enter');
  await page.getByRole('button', { name: 'Yes, go' }).click();
  // The same code is entered a second time, because confirming leads to a pairing form with its
  // own field.
  await page.getByLabel('Pairing code').fill(code);
  await page.getByLabel('Pairing code').press('Enter');
  await expect(composer(page)).toBeEnabled();
  proxy.close();
});

test('on a small phone: the page fits the width in Russian', async ({ page, engine }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  // An init script runs before the scripts of the page, so the language is already set at the
  // first rendering.
  await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
  await page.goto(publicPage(engine));
  await expect(page.getByRole('heading', { name: 'Добро пожаловать в Tolva' })).toBeVisible();
  const edges = await page
    .locator('.landing574__main *')
    .evaluateAll((parts) => parts.map((part) => part.getBoundingClientRect().right));
  // Takes the element that reaches furthest to the right: an edge at 360 still fits the window,
  // one at 361 does not.
  expect(Math.max(...edges)).toBeLessThanOrEqual(360);
});

test('opens the pairing page of a computer after its address was typed and confirmed', async ({
  page,
  engine,
}) => {
  await page.goto(publicPage(engine));
  const toConnect = page.getByRole('button', { name: 'Already have Tolva installed?' });
  await toConnect.click();
  const address = page.getByLabel('Link or computer address');
  await expect(address).toBeFocused();
  // Going back must return to the start page, because the same button is used again from there.
  await page.goBack();
  await toConnect.click();
  // This plain HTTP address must produce an alert and no confirmation.
  await address.fill('http://192.168.1.5/pair');
  await address.press('Enter');
  await expect(page.getByRole('alert')).toBeVisible();
  await address.fill('https://my-mac.tailnet.ts.net/pair#code=ABCD-EFGH');
  await address.press('Enter');
  // Waiting for the request is enough, so the computer at this address need not exist. The wait
  // starts before the click so that the request is not missed.
  const opened = page.waitForRequest('https://my-mac.tailnet.ts.net/**');
  await page.getByRole('button', { name: 'Yes, go' }).click();
  // Browsers do not send the part after the hash to a server, so the code is absent from the
  // requested address.
  expect((await opened).url()).toBe('https://my-mac.tailnet.ts.net/pair');
});
