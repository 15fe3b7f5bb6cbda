/*
 * Checks how an open page and its service worker behave when the client's files change, vanish or
 * can no longer be fetched. Each test works on its own copy of the built client and edits it to
 * imitate a release, while the engine serves that copy. The tests first wait until the service
 * worker controls the page and then publish a change, ask for an update or stop the engine. The
 * order matters, because a worker that is not yet in control can neither offer the new version nor
 * answer without a network.
 */
import { cpSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, test } from './engine';

test.use({ serviceWorkers: 'allow' });

/**
 * The process number keeps test workers that run in parallel out of each other's copy.
 */
const clientFolder = join(tmpdir(), `tolva-client-${process.pid}`);

// A copy of the client, which the test can replace.
test.use({ engineEnv: { TOLVA_CLIENT: clientFolder } });
// A fresh copy for each test, since the tests delete, rename and rewrite files in it.
test.beforeEach(() => cpSync('dist/client', clientFolder, { recursive: true }));
test.afterEach(() => rmSync(clientFolder, { recursive: true, force: true }));

const field = (page: Page) => page.locator('#tolva-composer');

const checkForUpdate = (page: Page) =>
  page.evaluate(async () => {
    // `ready` waits for an active worker, and `update` makes the browser fetch the worker's script
    // again and compare it.
    await (await navigator.serviceWorker.ready).update();
  });

async function openWithServiceWorker(page: Page, url: string): Promise<void> {
  await page.goto(url);
  await expect(field(page)).toBeEnabled();
  // On a first visit the page loads without a worker and comes under its control some time later.
  await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
  // The page checks for a new release now. A later check would join this one if it is still running,
  // and so miss a release that is published meanwhile.
  await checkForUpdate(page);
}

function change(file: string, from: string, to: string): void {
  const path = join(clientFolder, file);
  // The compressed copy would still hold the old text. With `force`, a file without such a copy is
  // no error.
  rmSync(`${path}.br`, { force: true });
  writeFileSync(path, readFileSync(path, 'utf8').replaceAll(from, to));
}

/** Gives the client another entry script, as each release does. */
async function publishNextRelease(page: Page): Promise<void> {
  const entry = (await page.locator('script[type=module][src]').getAttribute('src')) ?? '';
  // The source has a leading slash, which `join` accepts: "/assets/main.js" is found as
  // assets/main.js in the copy. The old script stays in place, so a page that is already open can
  // still load it.
  cpSync(join(clientFolder, entry), join(clientFolder, 'assets/next.js'));
  change('index.html', entry, '/assets/next.js');
}

test('offers a new version, and keeps the typed text after the reload', async ({
  page,
  engine,
}) => {
  await openWithServiceWorker(page, engine.url);
  await field(page).fill('Half a thought');

  await publishNextRelease(page);
  // Any changed byte makes the browser install the script as a new worker. A name such as
  // "tolva-static-1" becomes "tolva-static-x1", so the new worker also uses another cache.
  change('sw.js', 'tolva-static-', 'tolva-static-x');
  await checkForUpdate(page);
  await expect(page.getByText('A new version of Tolva is ready.')).toBeVisible();
  await expect(field(page)).toHaveValue('Half a thought');

  await page.getByRole('button', { name: 'Reload' }).click();
  await expect(page.getByText('A new version of Tolva is ready.')).toHaveCount(0);
  await expect(field(page)).toHaveValue('Half a thought');
});

test('after an update that could not load its files, the page still opens without a network', async ({
  page,
  engine,
}) => {
  await openWithServiceWorker(page, engine.url);
  await publishNextRelease(page);
  // The page names this script but it is gone, so the new worker cannot finish its installation.
  rmSync(join(clientFolder, 'assets/next.js'));
  change('sw.js', 'tolva-static-', 'tolva-static-x');
  // Listens for the new worker before asking for the update, or its start could be missed. The
  // first change of state decides: "installed" after a success, "redundant" after a failure.
  const states = page.evaluate(async () => {
    const registration = await navigator.serviceWorker.ready;
    const update = new Promise<string>((resolve) => {
      registration.addEventListener('updatefound', () => {
        const worker = registration.installing;
        worker?.addEventListener('statechange', () => resolve(worker.state));
      });
    });
    await registration.update();
    return update;
  });
  // The worker of the earlier release stays.
  expect(await states).toBe('redundant');
  await engine.kill();
  await page.reload();
  await expect(field(page)).toBeEnabled();
});

test('a wrong address shows a page in the language and theme of the device', async ({
  page,
  engine,
}) => {
  // Runs before the page's own scripts at each navigation, so the wrong address also finds these
  // settings.
  await page.addInitScript(() => {
    localStorage.setItem('tolva.ui.lang', 'ru');
    localStorage.setItem('tolva-2a-ui-theme', 'light');
  });
  await openWithServiceWorker(page, engine.url);
  await page.goto(`${engine.url}/nothing`);
  await expect(page.getByRole('heading')).toHaveText('По этому адресу ничего нет');
  await expect(page.locator('body')).toHaveCSS('background-color', 'rgb(251, 249, 245)');
  await page.getByRole('link', { name: 'Открыть Tolva' }).click();
  await expect(field(page)).toBeEnabled();
});

test('a page whose files were deleted by an update offers the new version', async ({
  page,
  engine,
}) => {
  // Without this list, the service worker does not cache the dialogs.
  rmSync(join(clientFolder, 'shell-files.json'));
  await openWithServiceWorker(page, engine.url);
  await publishNextRelease(page);
  const assets = join(clientFolder, 'assets');
  // Hides the old and the new scripts together. The settings were never opened, so the shortcut
  // below needs a file that cannot be loaded.
  renameSync(assets, `${assets}-next`);
  await page.keyboard.press('Control+,');
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  // At least one is enough, as the message may appear in more than one place.
  await expect(page.getByText('A new version of Tolva is ready.')).not.toHaveCount(0);
  await expect(page.getByText('Check the connection')).toHaveCount(0);

  // With the files back, "Retry" has to load the new release, which the script next.js proves.
  renameSync(`${assets}-next`, assets);
  await retry.click();
  await expect(page.locator('script[src="/assets/next.js"]')).toBeAttached();
});

test('opens the settings for the first time while the engine is down', async ({ page, engine }) => {
  await openWithServiceWorker(page, engine.url);
  const files = JSON.parse(readFileSync(join(clientFolder, 'shell-files.json'), 'utf8'));
  const countStored = () =>
    page.evaluate(async (paths: string[]) => {
      // Looks in every cache of the origin. The listed paths have no leading slash, so it is added
      // here.
      const found = await Promise.all(paths.map((path) => caches.match(`/${path}`)));
      return found.filter(Boolean).length;
    }, files);
  await expect.poll(countStored).toBe(files.length);

  // All scripts that an idle page loads are named in the page and come in a few large files. If
  // this fails, the page loads the script of a whole area: add the module that it needs to
  // `everyday` in scripts/build/chunks.json.
  const unnamed = await page.evaluate(() => {
    const links = document.querySelectorAll<HTMLLinkElement>('link[href]');
    // Both properties give absolute addresses, the same form as the names of the resource entries
    // below, so they can be compared directly.
    const named = new Set(
      [...links, ...document.scripts].map((one) => ('href' in one ? one.href : one.src)),
    );
    const loaded = performance.getEntriesByType('resource').map(({ name }) => name);
    return loaded.filter((name) => /assets\/.*\.js$/.test(name) && !named.has(name));
  });
  expect(unnamed).toEqual([]);

  // From here the dialog's script can come from the cache alone, which is why the test waited
  // until each listed file was stored.
  await engine.kill();
  await page.keyboard.press('Control+,');
  await expect(page.getByRole('dialog', { name: 'Settings' })).toBeVisible();
});
