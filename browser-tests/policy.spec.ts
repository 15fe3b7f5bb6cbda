/*
 * Tests the borders of the page in both directions. A second server on this computer plays a
 * foreign site: it serves `foreignHtml` and notes in `requestedPaths` what reaches it. The first
 * test tries to get out of the app's page, the second tries to get in from the foreign one, and
 * the last looks for secrets left behind after signing in. The server is shared by the tests, so
 * each sets the page or clears the list just before it needs them.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { APIRequestContext } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/** The server of a foreign website, which runs on this computer and records its requests. */
let foreignServer: Server;
/**
 * Read anew for each request, so a test must set it before it opens the foreign page.
 */
let foreignHtml = '';
let requestedPaths: string[] = [];
test.beforeAll(async () => {
  foreignServer = createServer((request, answer) => {
    requestedPaths.push(request.url ?? '');
    // Lets any origin read the answers. If the app's page still cannot call this server, the cause
    // is its own policy and not a missing header here.
    answer.writeHead(200, { 'content-type': 'text/html', 'access-control-allow-origin': '*' });
    answer.end(foreignHtml);
  });
  await new Promise<void>((done) => foreignServer.listen(0, '127.0.0.1', done));
});
test.afterAll(() => foreignServer.close());
/**
 * A function, because the port is unknown until `beforeAll` has run.
 */
const siteUrl = () => `http://127.0.0.1:${(foreignServer.address() as AddressInfo).port}`;

test('the page runs only its own scripts and sends no request to another site', async ({
  page,
  engine,
}) => {
  const source = await (await page.request.get(engine.url)).text();
  const policy =
    /<meta charset="utf-8" ?\/?>\s*<meta http-equiv="content-security-policy" content="([^"]*)"/i;
  // The policy has to follow the charset directly. A policy in a meta element does not cover what
  // stands before it, so a script further up would escape it.
  expect(source).toMatch(policy);
  // Looks only as far as the next semicolon, so `'unsafe-inline'` for styles, for example, would
  // not count.
  expect(policy.exec(source)?.[1]).not.toMatch(/script-src[^;]*'unsafe-/);

  // Runs before the page's own scripts, so violations during loading are noted as well.
  await page.addInitScript(() => {
    const refused: string[] = [];
    document.addEventListener('securitypolicyviolation', (event) =>
      refused.push(`${event.effectiveDirective} ${event.blockedURI}`),
    );
    Object.assign(window, { refused });
  });
  const readRefused = () =>
    page.evaluate(() => (window as unknown as { refused: string[] }).refused);
  await page.goto(engine.url);
  await page.locator('#tolva-composer').fill('code, math and a diagram');
  await page.keyboard.press('Enter');
  await expect(page.locator('.message--assistant .katex').first()).toBeVisible();
  await expect(
    page.locator('.message--assistant [data-mermaid-seq65="ready"]').first(),
  ).toBeVisible();
  // Formulas and diagrams have been drawn by now, so an empty list shows that the policy does not
  // hinder the app itself.
  expect(await readRefused()).toEqual([]);

  requestedPaths = [];
  // Makes four attempts: an inline script, a foreign image, an inline error handler and a call.
  // The address "x:" cannot load, so its handler would run if the policy let it.
  const results = await page.evaluate(async (there) => {
    const script = document.createElement('script');
    script.textContent = 'window.hasRun = true';
    const image = new Image();
    image.src = `${there}/image`;
    document.body.append(script, image);
    document.body.insertAdjacentHTML('beforeend', '<img src="x:" onerror="window.hasRun = true">');
    const isCalled = await fetch(`${there}/call`).then(
      () => true,
      () => false,
    );
    return { isCalled, hasRun: 'hasRun' in window };
  }, siteUrl());
  expect(results).toEqual({ isCalled: false, hasRun: false });
  // One report for each of the four attempts is the least to expect. They arrive as events, hence
  // the polling.
  await expect.poll(async () => (await readRefused()).length).toBeGreaterThanOrEqual(4);
  expect(requestedPaths).toEqual([]);
});

test('a foreign page in the same browser can neither load data nor send messages', async ({
  page,
  engine,
}) => {
  const { bots } = await engine.read<{ bots: { id: string; threadId: string }[] }>('/api/bots');
  const { id, threadId } = bots[0] ?? { id: '', threadId: '' };
  const readTexts = async () => {
    const path = `/api/threads/${threadId}/messages`;
    const { messages } = await engine.read<{ messages: { text: string }[] }>(path);
    return messages.map(({ text }) => text);
  };
  const before = await readTexts();
  const body = JSON.stringify({ text: 'Forged', threadId, sendId: 'forged' });
  // Subdomains of localhost resolve to this computer. A foreign domain can do the same through
  // DNS rebinding.
  const led = `http://evil.localhost:${engine.port}`;
  // The title is set once both loads and both messages have ended. It stays "Loaded: " only if
  // script and picture fail, and would otherwise gain "script" or "img". With `no-cors`, a refused
  // message still counts as ended, because the page may not see its status.
  foreignHtml = `<script>
    const send = (to) => fetch(to + '/api/bots/${id}/messages', {
      method: 'POST', mode: 'no-cors', credentials: 'include', body: ${JSON.stringify(body)},
    });
    const load = (tag, src) => new Promise((done) => {
      const element = Object.assign(document.createElement(tag), { src });
      element.onload = () => done(tag);
      element.onerror = () => done('');
      document.documentElement.append(element);
    });
    Promise.all([
      load('script', '${engine.url}/api/bots'), load('img', '${engine.url}/icons/icon-32.png'),
      send('${engine.url}'), send('${led}'),
    ]).then(([script, image]) => { document.title = 'Loaded: ' + script + image; });
    load('iframe', '${engine.url}/');
  </script>`;
  // The statuses are noted from outside, since the foreign page cannot read them.
  const sent: number[] = [];
  page.on('response', (answer) => {
    if (answer.request().method() === 'POST') sent.push(answer.status());
  });
  await page.goto(siteUrl());
  await expect(page).toHaveTitle('Loaded: ');
  await expect.poll(() => sent).toEqual([403, 403]);
  // The app must not appear inside a frame of a foreign page.
  await expect(page.frameLocator('iframe').locator('#root')).toHaveCount(0);
  expect(await readTexts()).toEqual(before);

  // Now the app is opened directly under the foreign name, without any page around it.
  await page.goto(led);
  await expect(page.locator('#root')).toHaveCount(0);
});

test.describe('with an account', () => {
  test.use({ engineEnv: { TOLVA_SIGN_IN: '1', TOLVA_PACE: 'fast' } });

  // Signs in through `request`, whose cookies are separate from those of the page. The page thus
  // starts without a session and gets one only by the code.
  async function offerCode(engine: TestEngine, request: APIRequestContext) {
    const post = (path: string, data: object) =>
      request.post(`${engine.url}/api/${path}`, { data });
    const email = 'anna@example.org';
    await post('auth/email/start', { email });
    await post('auth/email/verify', { email, code: await engine.readEmailedCode() });
    return (await (await post('auth/pairing', { scopes: ['client'] })).json()).code as string;
  }

  test('signing in leaves no secret in the page, its storage or an address', async ({
    page,
    context,
    request,
    engine,
  }) => {
    const addresses: string[] = [];
    // Listens before the first `goto`, so that no address is missed.
    page.on('request', (call) => addresses.push(call.url()));
    const code = await offerCode(engine, request);
    await page.goto(`${engine.url}/pair`);
    await page.getByLabel('Pairing code').fill(code.toLowerCase());
    await page.keyboard.press('Enter');
    await expect(page.locator('#tolva-composer')).toBeEnabled();
    await page.locator('#tolva-composer').fill('thanks');
    await page.keyboard.press('Enter');
    await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();

    const [session] = await context.cookies();
    expect(session).toMatchObject({ httpOnly: true, sameSite: 'Lax' });
    // Covers local storage and IndexedDB. Session storage is not part of it and is read in the
    // page below. The cookies of this state are left out, since the session rightly lives there.
    const { origins } = await context.storageState({ indexedDB: true });
    const inPage = await page.evaluate(() => [
      { ...sessionStorage },
      document.cookie,
      document.documentElement.outerHTML,
    ]);
    // All in lower case, because the code was typed that way and would otherwise escape the
    // search.
    const kept = JSON.stringify([origins, inPage, addresses]).toLowerCase();
    // Proves that something was collected: in an empty text, no secret could be found either.
    expect(kept).toContain('tolva');
    for (const secret of [code, session?.value ?? code]) {
      expect(kept).not.toContain(secret.toLowerCase());
    }
  });
});
