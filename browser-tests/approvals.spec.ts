/*
 * Follows a change that a bot wants to make at an outside service, from the request in the chat to
 * a person's decision and its result. A local HTTP server stands in for the service: it keeps the
 * bodies it receives and can hold back its responses, so a test can look at the running state for
 * as long as it needs. Each test places a change through the engine, acts on its card in the
 * browser and then compares the card with what the server received. Delays must be set before the
 * confirmation, or the running state may pass unseen.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';
import { test as base, expect, type TestEngine } from './engine';
import { expectAccessible } from './expectAccessible';

/** An external service that records its requests and can delay its responses. */
class TestService {
  readonly received: string[] = [];
  /**
   * Starts as a resolved promise, so requests are answered at once until delayResponses() replaces
   * it.
   */
  private delay = Promise.resolve();
  private endDelay = () => {};
  private readonly server: Server = createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    // The body is recorded before the wait, so a test can see that a request has arrived while its
    // response is still held back.
    this.received.push(body);
    await this.delay;
    response.writeHead(201, { 'content-type': 'application/json' }).end('{"id":7}');
  });

  async start(): Promise<void> {
    // Port 0 lets the system pick a free port, so tests can run side by side. The url getter works
    // only after this, because a server that is not listening has no address.
    await new Promise<void>((resolve) => this.server.listen(0, '127.0.0.1', resolve));
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/tasks`;
  }

  delayResponses(): void {
    // A promise runs its callback at once, so endDelay is already set when this method returns.
    // The delay then holds until sendResponses(), and requests after that are answered without
    // waiting.
    this.delay = new Promise((resolve) => {
      this.endDelay = resolve;
    });
  }

  sendResponses(): void {
    this.endDelay();
  }

  stop(): void {
    // Cuts open connections first, because close() alone would wait for a response that is still
    // held back, as in the crash test.
    this.server.closeAllConnections();
    this.server.close();
  }
}

/**
 * The server starts only for tests that name the fixture. What follows use() runs after the test,
 * even a failed one.
 */
const test = base.extend<{ service: TestService }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  service: async ({}, use) => {
    const service = new TestService();
    await service.start();
    await use(service);
    service.stop();
  },
});
test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

const secret = 'k3yk3yk3yk3yk3yk3yk3yk3yk3yk3yk3yk3yk3y1';

/**
 * The card shows the address in url, but the request itself arrives at playedAt, the local server.
 */
async function requestChange(engine: TestEngine, playedAt: string): Promise<void> {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  await engine.control({
    do: 'ask-for-change',
    botId: bots[0]?.id,
    serviceId: 'todoist-readonly',
    serviceName: 'Todoist',
    endpointId: 'create_task',
    url: `https://api.todoist.com/${secret}/tasks?to=anna.ek@mail.example`,
    params: { content: 'Water the plants', access_token: 'sesame' },
    playedAt,
  });
}

const link = (page: Page) => page.getByRole('link', { name: 'See what will be sent' });
const card = (page: Page) => page.locator('[data-c9-card]');
const confirm = (page: Page) => page.getByRole('button', { name: 'Confirm action' });

test('a change at a service is reviewed, sent once and reported in the chat', async ({
  page,
  engine,
  service,
}) => {
  await page.goto(engine.url);
  await requestChange(engine, service.url);
  await link(page).click();
  await expect(card(page)).toContainText('Create task');
  await expect(page.locator('[data-c9-method]')).toHaveText('POST');
  // The key in the path becomes four dots. The mail address keeps its first two letters and its
  // domain.
  await expect(page.locator('[data-c9-url]')).toHaveText(
    'https://api.todoist.com/••••/tasks?to=an•••@mail.example',
  );
  await expect(card(page)).toContainText('Water the plants');
  expect(await page.locator('dialog').innerText()).not.toContain('sesame');

  await expectAccessible(page, '.c9-modal558');

  service.delayResponses();
  // Two quick clicks must lead to a single request; the last line of the test checks this.
  await confirm(page).dblclick();
  await expect(card(page)).toContainText('Confirmed — running…');
  service.sendResponses();
  await expect(card(page)).toContainText('Ran');
  await page.keyboard.press('Escape');
  await expect(page.locator('.message--assistant').last()).toContainText('accepted it');

  await link(page).click();
  await expect(card(page)).toContainText('Ran');
  await expect(page.locator('[data-c9-actions]')).toHaveCount(0);
  expect(service.received.map((body) => JSON.parse(body).content)).toEqual(['Water the plants']);
});

test('a change confirmed in two windows is sent once, and is unconfirmed after a crash', async ({
  context,
  engine,
  service,
}) => {
  const [page, second] = [await context.newPage(), await context.newPage()];
  await page.goto(engine.url);
  await requestChange(engine, service.url);
  const address = await link(page).getAttribute('href');
  // The link already has a query, so &keep=1 adds a foreign parameter. It must still be there
  // after the dialog closes.
  await page.goto(`${engine.url}${address}&keep=1`);
  await second.goto(`${engine.url}${address}`);
  // The second window must offer the button before the first one confirms, or there would be no
  // competing click.
  await expect(confirm(second)).toBeVisible();

  service.delayResponses();
  await confirm(page).click();
  await expect(card(page)).toContainText('Confirmed — running…');
  await confirm(second).click();
  await expect(card(second)).toContainText('already been handled');
  await expect(card(second)).toContainText('Confirmed — running…');
  // Waits until the request has arrived and only then kills the engine, which therefore never
  // learns the result.
  await expect.poll(() => service.received.length).toBe(1);
  await engine.kill();
  await engine.start();
  await expect(card(page)).toContainText('Result not confirmed');
  await expect(card(second)).toContainText('Result not confirmed');
  await page.keyboard.press('Escape');
  await expect(page).toHaveURL(`${engine.url}/?keep=1`);
  // The restarted engine must not send the change again, since the service may already have
  // carried it out.
  expect(service.received).toHaveLength(1);
});

test.describe('on a phone', () => {
  // tap() works only in a context with hasTouch.
  test.use({ viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true });

  test('opens a pending change from the inbox, and sends nothing after Deny', async ({
    page,
    engine,
    service,
  }) => {
    await requestChange(engine, service.url);
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await page.getByRole('button', { name: /^Inbox/ }).tap();
    await page.locator('[data-mobile-inbox-c9]').tap();
    await expect(confirm(page)).toBeInViewport();
    await page.getByRole('button', { name: 'Deny' }).tap();
    await expect(card(page)).toContainText('Nothing was sent.');
    expect(service.received).toEqual([]);
  });
});
