/*
 * Tests pairing, signing in again, changing servers and live apps on a simulated phone, plus the
 * mobile overlay in a plain browser. The `phone` object shows which addresses were requested and
 * what secure storage holds, and it can go offline. `owner` is a second device that talks to the
 * same engine over HTTP: it offers pairing codes, signs the phone out and reads what the engine
 * has stored. A test can therefore compare what the page shows with what was sent and what
 * arrived. Pairing goes through the overlay, which must be open before a link is filled in.
 */
import { readFile } from 'node:fs/promises';
import type { APIRequestContext, Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine } from './engine';
import { expectAccessible } from './expectAccessible';
import { extendAppTimeout } from './extendAppTimeout';
import { expectNoBreach, hostilePage } from './hostilePage';
import { test as onPhone, PHONE_ORIGIN } from './phone';
import { OTHER_SERVER_URL, SERVER_URL } from './simulatedPhone';

const field = (page: Page) => page.locator('#tolva-composer');
const overlay = (page: Page) => page.getByRole('dialog', { name: /^Tolva Mobile/ });
const pixel =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

async function sendMessage(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
}

/** Signs in the owner on another device, which creates the pairing codes for new devices. */
async function signInElsewhere(engine: TestEngine, request: APIRequestContext) {
  // `post` and `read` share one request context. It keeps cookies, so the sign-in below also
  // counts for all later calls.
  const post = async (path: string, data: object = {}) =>
    (await request.post(`${engine.url}/api/${path}`, { data })).json();
  // The client sends this header with every request. Links cannot.
  const headers = { 'x-tolva-time-zone': 'UTC' };
  const read = async (path: string) =>
    (await request.get(`${engine.url}/api/${path}`, { headers })).json();
  const email = 'anna@example.org';
  // Has to come before `readEmailedCode`, since this request asks for the code that is then read.
  await post('auth/email/start', { email });
  await post('auth/email/verify', { email, code: await engine.readEmailedCode() });
  return {
    post,
    read,
    // Requests a code at each call, so a test can pair several times.
    offerCode: async () => (await post('auth/pairing', { scopes: ['admin', 'client'] })).code,
    // Takes the first device with "Mobile" in its label. The list is read at each call because
    // pairing anew may change the id. A phone must be signed in, or `phone` is undefined and this
    // throws.
    async signPhoneOut() {
      const { devices } = await read('tolva-devices');
      const phone = devices.find(({ label }: { label: string }) => label.includes('Mobile'));
      await post(`tolva-devices/${phone.id}/revoke`);
    },
    // Returns the user's texts in the thread of the first bot as the engine has them. Answers are
    // filtered out, and a message that still waits on the phone does not appear.
    async readWritten(): Promise<string[]> {
      const { bots } = await read('bots');
      const { messages } = await read(`threads/${bots[0].threadId}/messages`);
      const own = messages.filter(({ role }: { role: string }) => role === 'user');
      return own.map(({ text }: { text: string }) => text);
    },
  };
}

/**
 * Playwright sets this up just for tests that name `owner`, and the sign-in is complete before
 * their first line.
 */
const test = onPhone.extend<{ owner: Awaited<ReturnType<typeof signInElsewhere>> }>({
  owner: async ({ engine, request }, use) => use(await signInElsewhere(engine, request)),
});
test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

/**
 * Needs an open overlay. The button names the `host` of the server, which would include a port. On
 * return the text field is enabled, so the caller can write at once.
 */
async function pairByLink(page: Page, code: string, server = SERVER_URL): Promise<void> {
  const link = overlay(page).getByPlaceholder(/^Paste pairing link/);
  await link.fill(`${server}/pair#code=${code}`);
  const { host } = new URL(server);
  await overlay(page)
    .getByRole('button', { name: `Pair to ${host}` })
    .click();
  await expect(field(page)).toBeEnabled();
}

const openOverlay = (page: Page) => page.getByRole('button', { name: /^Tolva Mobile/ }).click();

/**
 * Switches to another server. The page then reloads, because it still shows the data of the
 * previous one.
 */
async function chooseServer(page: Page, origin: string): Promise<void> {
  // A test may have just typed a message, and the button that `openOverlay` clicks is not there
  // while the field has the focus.
  await field(page).blur();
  await openOverlay(page);
  await overlay(page)
    .getByRole('textbox', { name: /^Verified HTTPS/ })
    .fill(origin);
  await overlay(page)
    .getByRole('button', { name: /^Verify TLS/ })
    .click();
  // The new origin must be confirmed before the overlay closes, because closing it is what leads
  // to the reload.
  await expect(overlay(page).getByRole('status')).toContainText(origin);
  // Starts to wait before the click. A quick reload could otherwise be over before anyone listens.
  const opened = page.waitForEvent('load');
  await overlay(page).getByRole('button', { name: 'Close' }).click();
  await opened;
}

test('in a browser: the mobile overlay shows licences and refuses a wrong pairing code', async ({
  page,
  engine,
}) => {
  const requestedPaths: string[] = [];
  // Attached before `goto`, so that the first entry really is the first request for the bridge.
  page.on('request', (call) => {
    if (call.url().includes('mobile-bridge')) requestedPaths.push(new URL(call.url()).pathname);
  });
  await page.goto(engine.url);
  await expect(page.getByLabel('Pairing code')).toBeVisible();
  // The other files of the bridge load later.
  expect(requestedPaths[0]).toBe('/mobile-bridge/tolva-mobile-bridge.js');

  // On a phone, the floating button for the server is hidden while a text field has the focus.
  await page.getByLabel('Pairing code').blur();
  await openOverlay(page);
  await expect(overlay(page).getByText('Version 2.0, January 2004')).toBeVisible();
  await expectAccessible(page, '.tm1-modal');
  // Whether both names refer to the very same object can be decided only inside the page:
  // `evaluate` returns copies, which have no shared identity.
  const shared = await page.evaluate(() => {
    const { TolvaMobile: app, TolvaPlatformAdapters: adapters } = window as never as {
      TolvaMobile: { adapters: unknown };
      TolvaPlatformAdapters: { surface: string; isNative: boolean };
    };
    return [app.adapters === adapters, adapters.surface, adapters.isNative];
  });
  expect(shared).toEqual([true, 'web', false]);

  await overlay(page).getByRole('button', { name: 'Server & Pairing' }).click();
  await overlay(page)
    .getByRole('textbox', { name: /^Pair Device/ })
    .fill('ABCD-EFGH-JKLM');
  await overlay(page).getByRole('button', { name: 'Connect Device' }).click();
  await expect(overlay(page).getByRole('status')).toContainText('Pairing refused: ');
  await overlay(page).getByRole('button', { name: 'Close' }).click();
  await expect(overlay(page)).toBeHidden();
});

test('pairs a phone by a link, and keeps the credential out of the page', async ({
  page,
  phone,
  phoneFiles,
  owner,
}) => {
  await page.goto(phoneFiles);
  await expect(overlay(page)).toBeVisible();
  await expectAccessible(page, '.tm1-modal');
  // Opening the app and its overlay must not contact a server before the user has chosen one.
  expect(phone.requestedUrls).toEqual([]);
  await pairByLink(page, await owner.offerCode());

  await page.getByLabel('Attach files').setInputFiles({
    name: 'dot.png',
    mimeType: 'image/png',
    buffer: Buffer.from(pixel, 'base64'),
  });
  await expect(page.getByTitle('dot.png · File uploaded')).toBeVisible();
  // The button for the server floats over the page, but must never cover the text that the user
  // is writing.
  await field(page).fill('One line\n'.repeat(6));
  // Six repetitions with a line break each make seven lines, the last one empty, so the field is
  // tall when it is compared with the button. Giving up the focus brings the button back.
  await field(page).blur();
  const [pill, composer] = await getStableBoxes(
    page.getByRole('button', { name: /^Tolva Mobile/ }),
    page.locator('.composer'),
  );
  expect(pill.top).toBeGreaterThanOrEqual(composer.bottom);
  await sendMessage(page, 'Look at this');
  const picture = page.locator('.message--user img').last();
  // A picture that fails to load has a natural width of 0, so 1 proves that its data came back and
  // could be decoded.
  await expect(picture).toHaveJSProperty('naturalWidth', 1);
  await expect(page.getByText(/dot\.png arrived/).first()).toBeAttached();
  await picture.click();
  // The wait begins before the click, or a fast download could be missed.
  const saving = page.waitForEvent('download');
  const panel = page.locator('[data-side577]');
  await panel.getByRole('button', { name: 'Download dot.png' }).click();
  // Compares the saved file with the uploaded one byte for byte, both as base64.
  expect(await readFile(await (await saving).path(), 'base64')).toBe(pixel);

  // Secure storage belongs to the simulated phone and is read here in the test, outside the page.
  // The value is undefined if no key has this prefix.
  const credential = [...phone.secureStorage].find(([key]) =>
    key.startsWith('tolva.mobile.cred.'),
  )?.[1];
  // Collects what a script in the page could read: both storages, the cookies and the raw answers
  // about sessions. The parts are joined by line breaks, with the result of the `NativePlatform`
  // check on a line of its own.
  const readable = await page.evaluate(async () => {
    const answers = ['/api/auth/session', '/api/auth/sessions'].map(async (path) =>
      (await fetch(path)).text(),
    );
    const shown = JSON.stringify([{ ...localStorage }, { ...sessionStorage }, document.cookie]);
    return [shown, 'NativePlatform' in window, ...(await Promise.all(answers))].join('\n');
  });
  // Gives the absence checked below a meaning. A missing credential fails here, and a very short
  // one could turn up in the text by chance.
  expect(credential?.length).toBeGreaterThan(15);
  expect(readable).toContain('Tolva Mobile · Android');
  expect(readable).not.toContain(credential);
  // This is the line for `'NativePlatform' in window`: the page must not find that object.
  expect(readable).toContain('\nfalse\n');
});

test('pairs a phone by a server address and a code', async ({ page, phone, phoneFiles, owner }) => {
  await page.goto(phoneFiles);
  const address = overlay(page).getByRole('textbox', { name: /^Verified HTTPS/ });
  const code = overlay(page).getByPlaceholder(/^Paste pairing link/);
  const connect = overlay(page).getByRole('button', { name: 'Connect Device' });
  const overlayStatus = overlay(page).getByRole('status');
  await code.fill(await owner.offerCode());
  // The code is filled in while the address is still empty, so this click must lead to a hint
  // instead of a request.
  await connect.click();
  await expect(overlayStatus).toHaveText('Enter the address of your server above, then the code.');
  await address.fill('https://nobody.example.org');
  await connect.click();
  await expect(overlayStatus).toContainText('https://nobody.example.org');
  // No pairing request has gone out yet, neither without an address nor with one that does not
  // answer. The code is therefore unused and can stay in its field for the attempt with the right
  // server.
  expect(phone.requestedUrls.filter((url) => url.includes('/auth/pair'))).toEqual([]);
  await address.fill(SERVER_URL);
  await connect.click();
  await expect(field(page)).toBeEnabled();
});

test('a phone signed out elsewhere signs in again and keeps the typed text', async ({
  page,
  phone,
  phoneFiles,
  owner,
  engine,
}) => {
  await page.goto(phoneFiles);
  await pairByLink(page, await owner.offerCode());
  const pairAnew = async () => {
    await page.getByRole('button', { name: /Connect your phone/ }).click();
    await pairByLink(page, await owner.offerCode());
  };
  const signInByEmail = async () => {
    await page.getByLabel('Email').fill('anna@example.org');
    await page.keyboard.press('Enter');
    const code = page.getByLabel('Sign-in code');
    await expect(code).toBeVisible();
    await code.fill(await engine.readEmailedCode());
    await code.press('Enter');
  };
  // Both ways run in turn on the same page, so the second round starts from the session that the
  // first one restored. The function's name goes into the text, as in "Written before pairAnew",
  // so a message from the first round cannot satisfy the second.
  for (const signInAgain of [pairAnew, signInByEmail]) {
    const text = `Written before ${signInAgain.name}`;
    await field(page).fill(text);
    // Comes after the typing, so that the session ends while there is unsent text to lose.
    await owner.signPhoneOut();
    // If the page has already noticed that it was signed out, the text stays in the field.
    await page.keyboard.press('Enter');
    await signInAgain();
    await expect(field(page)).toBeEnabled();
    // The text may have reached the engine or may still stand in the field, and both are fine.
    // Only its loss fails the test. Polling allows for a message that is sent some time after the
    // sign-in.
    await expect
      .poll(async () => [...(await owner.readWritten()), await field(page).inputValue()])
      .toContain(text);
  }
  await page.reload();
  await expect(field(page)).toBeEnabled();
  // The slash at the end matters: without it, a longer host name that merely begins like the
  // server's would pass too.
  expect(phone.requestedUrls.every((url) => url.startsWith(`${SERVER_URL}/`))).toBe(true);
});

test('another device signs in the phone, and the phone signs in a computer by its QR link', async ({
  page,
  phone,
  phoneFiles,
  owner,
}) => {
  // Stored before the page loads, so the app already knows its server and can offer the QR sign-in
  // without the overlay.
  phone.secureStorage.set('tolva.mobile.server_origin.v1', SERVER_URL);
  await page.goto(phoneFiles);
  await page.getByRole('button', { name: 'Sign in from phone (QR)' }).click();
  const picture = page.locator('[data-cloudqr-link-r15]');
  // Without the attribute, the empty string makes `new URL` throw, so a missing link fails right
  // here.
  const link = new URL((await picture.getAttribute('data-cloudqr-link-r15')) ?? '');
  expect(link.origin).toBe(SERVER_URL);
  // The token stands in the fragment: "#qr=abc" becomes "abc".
  await owner.post('cloud-auth/qr/approve', { token: link.hash.replace('#qr=', '') });
  await expect(field(page)).toBeEnabled();

  // The roles now change: `owner` acts as the computer that wants to sign in, and the phone
  // approves it. The token goes into the link for the phone, while the id serves to ask for the
  // status.
  const computer = await owner.post('cloud-auth/qr/start');
  await page.keyboard.press('Control+,');
  await page.getByRole('button', { name: 'Sign-in and devices' }).click();
  await page.getByRole('button', { name: 'Authorize your computer' }).click();
  const scanner = page.getByRole('dialog', { name: 'Authorize your computer' });
  await scanner.getByRole('textbox').fill(`${SERVER_URL}/pair#qr=${computer.token}`);
  await scanner.getByRole('button', { name: 'Connect', exact: true }).click();
  await page.getByRole('button', { name: /^Sign in on this/ }).click();
  const readStatus = () => owner.read(`cloud-auth/qr/status?id=${computer.id}`);
  await expect.poll(readStatus).toMatchObject({ status: 'approved' });
});

test('an unknown pairing link asks first, and a queued message goes only to its own server', async ({
  page,
  phone,
  phoneFiles,
  owner,
}) => {
  await page.goto(phoneFiles);
  await pairByLink(page, await owner.offerCode());
  const link = 'tolva://pair?origin=https%3A%2F%2Fevil.example.com&code=stranger';
  await page.evaluate((detail) => {
    window.dispatchEvent(new CustomEvent('phone-link', { detail }));
  }, link);
  await expect(
    overlay(page).getByRole('button', { name: 'Pair to evil.example.com' }),
  ).toBeVisible();
  await overlay(page).getByRole('button', { name: 'Close' }).click();

  // Must be set before sending, so that the message is queued instead of delivered.
  phone.isOnline = false;
  await sendMessage(page, 'Only for the desk');
  await expect(page.locator('.message--queued')).toHaveCount(1);
  await chooseServer(page, OTHER_SERVER_URL);
  // The connection returns only after the switch, so the queue gets its first chance to leave
  // while the wrong server is selected.
  phone.isOnline = true;
  await openOverlay(page);
  await pairByLink(page, await owner.offerCode(), OTHER_SERVER_URL);
  await sendMessage(page, 'thanks');
  // Waiting for an answer to the later message gives the queued one time to go out wrongly.
  // Checked at once, its absence would prove little.
  await expect(page.getByText('You are welcome').last()).toBeVisible();
  expect(await owner.readWritten()).not.toContain('Only for the desk');

  await chooseServer(page, SERVER_URL);
  // No new pairing happens here: the phone must still have its credential for the first server,
  // and the queue must empty by itself.
  await expect.poll(owner.readWritten).toContain('Only for the desk');
  expect(phone.requestedUrls.filter((url) => url.includes('evil'))).toEqual([]);
});

test.describe('on the phone of the owner', () => {
  // Replaces the whole `engineEnv` of the phone fixtures, so `TOLVA_SIGN_IN` is not set here.
  test.use({ engineEnv: { TOLVA_PACE: 'fast', TOLVA_PHONE_PAGES: PHONE_ORIGIN } });

  test('live apps use the libraries bundled with the phone app and reach nothing else', async ({
    page,
    phone,
    phoneFiles,
    engine,
  }) => {
    await extendAppTimeout(page);
    // The first app loads no library itself: `katex` and `Chart` must already be there. Its
    // elements are reached through their ids, which browsers offer as globals. If the font is
    // missing, it writes "Font: undefined" instead of "Font: loaded".
    const [first, second] = [
      `<div id="formula"></div><canvas id="chart"></canvas><script>
      katex.render('x^2', formula);
      new Chart(chart, { type: 'bar', data: { labels: ['a'], datasets: [{ data: [1] }] } });
      document.fonts.load('20px KaTeX_Main').then(([font]) => {
        document.body.append('Font: ' + font?.status);
      });
    </script>`,
      hostilePage(phoneFiles),
    ];
    const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
    // The keys serve as titles, by which `run` finds the cards later.
    for (const [title, html] of Object.entries({ Chart: first, Trip: second })) {
      const message = { text: title, html: { html, title } };
      await engine.control({ do: 'say', botId: bots[0]?.id, message });
    }
    await phone.pair();
    await page.goto(phoneFiles);
    // The app lies two frames deep, so the returned locator first enters the sandbox frame and
    // then the iframe inside it.
    const run = async (title: string) => {
      const card = page.getByRole('region', { name: title });
      await card.getByRole('button', { name: 'Run' }).click();
      return card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
    };
    await expect((await run('Chart')).getByText('Font: loaded')).toBeVisible();
    await expectNoBreach(await run('Trip'));
  });
});
