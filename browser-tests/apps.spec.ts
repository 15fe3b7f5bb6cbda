/*
 * Tests the window in which people connect outside services, using a local notes service in place
 * of the real ones. Page routes swap the service's address in the requests that the client sends
 * to the engine, and stand in for the provider's consent page. One test goes through a sign-in
 * that leaves the client and comes back, another uses a key from the vault, and the last one
 * checks the layout on a narrow screen. The routes must be in place before a connection is
 * started.
 */
import type { Page } from '@playwright/test';
import { NotesService } from '../local-engine/integrations/connectors/testing/notesService';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/** Replaces the address of a catalogue service with that of the local test service. */
async function redirectToTestService(page: Page, service: NotesService): Promise<void> {
  // Matches /api/mcp/servers and /api/mcp/servers/github, but not /api/mcp/servers/github/test, so
  // connection tests pass unchanged. Requests without a body, or with one that has no url, also
  // keep their content.
  await page.route(/\/api\/mcp\/servers(\/[\w-]+)?$/, async (route) => {
    const body = route.request().postDataJSON() as object | null;
    if (body && 'url' in body) body.url = service.url;
    await route.continue(body ? { postData: JSON.stringify(body) } : {});
  });
  // Simulates the consent page of the provider before it redirects back.
  await page.route(`${service.origin}/authorize?*`, async (route) => {
    const address = route.request().url();
    // The first visit gets a page with a link, and the link adds &allowed to the same address. The
    // second visit therefore ends in that word and goes through to the service; without this
    // check, the consent page would return forever.
    if (address.endsWith('&allowed')) return route.continue();
    // In an HTML attribute & must be written as &amp;. The browser turns it back, so the service
    // receives its original parameters.
    const link = `<a href="${address.replaceAll('&', '&amp;')}&amp;allowed">Allow</a>`;
    await route.fulfill({ contentType: 'text/html', body: link });
  });
}

async function openApps(page: Page, engine: TestEngine) {
  // An init script runs on each page load before the page's own scripts, so the setting also holds
  // after a reload or the return from a sign-in.
  await page.addInitScript(() => localStorage.setItem('tolva-r18-ui', 'classic'));
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Apps and MCP' }).click();
  return page.getByRole('dialog', { name: 'Apps and MCP' });
}

test('connects a service through its own sign-in and returns to the apps window', async ({
  page,
  engine,
}) => {
  const service = await NotesService.start({ lock: 'sign-in' });
  await redirectToTestService(page, service);
  const apps = await openApps(page, engine);
  const card = apps.locator('[data-connector-id="notion"]');
  await expect(card).toContainText('Not connected');
  await card.getByRole('button', { name: 'Connect OAuth' }).click();
  await page.getByRole('link', { name: 'Allow' }).click();

  await expect(card.locator('[data-seq64-status]')).toHaveText('Connected');
  // Without exact, 'On' would also match "Connected", because text is otherwise matched in part
  // and without regard to case.
  await expect(card.getByText('On', { exact: true })).toBeVisible();
  // The address must be bare again, with no parameters left over from the sign-in.
  expect(page.url()).toBe(`${engine.url}/`);
  const servers = apps.locator('.apps-section').filter({ hasText: 'Custom MCP servers' });
  const server = servers.getByRole('listitem').filter({ hasText: 'notion' });
  await expect(server).toContainText('On');

  await card.getByRole('button', { name: 'Turn off' }).click();
  await expect(apps.getByText('Service “Notion” is off (settings kept).')).toBeVisible();
  // The reload shows that the engine kept the service turned off, and not just the open window.
  await page.reload();
  await page.getByRole('button', { name: 'Apps and MCP' }).click();
  await expect(card.getByText('Off', { exact: true })).toBeVisible();
  await expect(card.getByRole('button', { name: 'Turn on' })).toBeEnabled();
  await service.stop();
});

test('connects a service with a key from the vault, but keeps it off while it has no tools', async ({
  page,
  engine,
}) => {
  const service = await NotesService.start({ lock: { key: 'read-only-4711' } });
  await redirectToTestService(page, service);
  const apps = await openApps(page, engine);
  // The fetch runs inside the page and so uses its session. The client did not save this key
  // through its own form, so the reload below makes it read the vault again.
  await page.evaluate(async () => {
    const body = JSON.stringify({ name: 'GitHub key', value: 'read-only-4711', bots: 'all' });
    const headers = { 'content-type': 'application/json' };
    await fetch('/api/vault/secrets', { method: 'POST', headers, body });
  });
  await page.reload();
  await page.getByRole('button', { name: 'Apps and MCP' }).click();
  await apps.getByRole('searchbox').fill('github');
  const card = apps.locator('[data-connector-id="github"]');
  await card.getByRole('button', { name: 'Use “GitHub key”' }).click();

  const path = '/api/mcp/servers/github/test';
  // Prepares one answer for the connection test. The first click gets this empty list of tools,
  // and the second reaches the service itself, as its recorded request shows.
  await engine.control({
    do: 'answer',
    path,
    status: 200,
    body: { ok: true, tools: [], total: 0 },
  });
  await card.getByRole('button', { name: 'Connect: GitHub' }).click();
  await expect(card).toContainText('the service returned 0 tools');
  await expect(card.getByText('Off', { exact: true })).toBeVisible();

  await card.getByRole('button', { name: 'Connect: GitHub' }).click();
  await expect(card).toContainText(/connected and turned on \(\d+ tools\)/);
  await expect(card.getByText('On', { exact: true })).toBeVisible();
  expect(service.requests.at(-1)?.headers.authorization).toBe('Bearer read-only-4711');
  // Looks through the whole document, attributes included, since the key must not be in the page
  // even where it is not visible.
  expect(await page.content()).not.toContain('read-only-4711');
  await service.stop();
});

test('the apps window fits a narrow screen without serious accessibility faults', async ({
  page,
  engine,
}) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await page.addInitScript(() => localStorage.setItem('tolva-r18-ui', 'classic'));
  await page.goto(engine.url);
  // An event sent before the client listens would be lost, so the test waits for the composer
  // first.
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.evaluate(() => window.dispatchEvent(new CustomEvent('tolva:open-apps-589')));
  const apps = page.getByRole('dialog', { name: 'Apps and MCP' });
  await apps.getByRole('searchbox').fill('oauth');
  await expect(apps.locator('[data-connector-id="slack-mcp"]')).toBeVisible();
  const body = apps.locator('.app-modal__body');
  // The difference is the width that does not fit: a row of 380 pixels in a body of 360 would give
  // 20.
  expect(await body.evaluate((element) => element.scrollWidth - element.clientWidth)).toBe(0);
  await expectAccessible(page, '.apps-modal');
});
