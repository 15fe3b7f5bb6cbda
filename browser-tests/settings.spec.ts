/*
 * Checks that the settings can be opened, searched and left again, as a list of pages, in the
 * classic look with one window, and on a phone. Each test loads the workspace first and waits for
 * its composer, then opens the settings with a button or with the event that openPage sends. The
 * desktop walk and the first phone test share openEachRow, which starts on the list and ends
 * there, so more steps on the list can follow it. The locator helpers keep no state and look at
 * the page again on each use.
 */
import { devices, type Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';

/**
 * Playwright refuses defaultBrowserType inside a describe group, because another browser would
 * need a new worker. It is taken out here so that the rest can be spread into test.use below,
 * where the viewport is set by hand.
 */
const { viewport: _, defaultBrowserType: __, ...phone } = devices['iPhone 13'];

/**
 * The callback runs in the browser and can't see tab, so the detail is passed as an argument.
 * Without a tab the event carries no detail, and the tests then expect the list.
 */
const openPage = (page: Page, tab?: string) =>
  page.evaluate(
    (detail) => window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail })),
    tab ? { tab } : undefined,
  );

async function openWorkspace(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

const getSettingsHome = (page: Page) => page.locator('[data-settings-r18]');
const getSettingsRows = (page: Page) => getSettingsHome(page).locator('button[data-r18-row]');

/** Clicks each row of the first page, checks the title of the page that opens, and goes back. */
async function openEachRow(page: Page): Promise<void> {
  // evaluateAll does not wait for elements, so the list must be visible before its rows are read.
  await expect(getSettingsHome(page)).toBeVisible();
  const ids = await getSettingsRows(page).evaluateAll((rows) =>
    rows.map((row) => row.dataset.r18Row),
  );
  // An empty list would let the loop below pass without checking a single page.
  expect(ids).toContain('vault');
  // These rows open a window of their own instead of a settings page, so they are left out.
  const windows = ['connect-apps', 'catalog-v4', 'have-code-v4', 'memory-v4', 'updates'];
  for (const id of ids.filter((one) => !windows.includes(one ?? ''))) {
    const row = getSettingsHome(page).locator(`[data-r18-row="${id}"]`);
    // Only the first text node of the label is compared with the title, so further elements inside
    // the label do not count.
    const name = await row
      .locator('.r18-row__label')
      .evaluate((label) => label.firstChild?.nodeValue);
    await row.click();
    const detail = page.locator('[data-settings-r18-detail]');
    await expect(detail.locator('.r18-topbar__title')).toHaveText(name ?? '');
    // The content check below must not be satisfied by a loading indicator, so that has to go
    // first.
    await expect(detail.getByRole('status', { name: 'Loading…' })).toHaveCount(0);
    // The first element beside the top bar needs content. A page with nothing but its title fails
    // here.
    await expect(detail.locator('> :not(.r18-topbar)').first()).not.toBeEmpty();
    await detail.locator('[data-r18-settings-back]').click();
    // Back must return the focus to the row that was clicked, so that keyboard users keep their
    // place.
    await expect(row).toBeFocused();
  }
}

async function openApps(page: Page): Promise<void> {
  await getSettingsHome(page).locator('[data-r18-row="connect-apps"]').click();
  await expect(page.getByRole('dialog', { name: 'Connect apps' })).toBeVisible();
}

test('each row of the settings opens its page, and Back returns to the list', async ({
  page,
  engine,
}) => {
  await openWorkspace(page, engine);
  await page.getByRole('button', { name: 'Open settings' }).click();
  await openEachRow(page);
  await page.getByRole('searchbox', { name: 'Search settings' }).fill('vault');
  await expect(getSettingsRows(page)).toHaveCount(1);
  await page.getByRole('searchbox', { name: 'Search settings' }).fill('zzz');
  await expect(page.getByText('Section not found. Change the search.')).toBeVisible();
  // Opening the same page a second time must work too.
  for (const _ of ['first', 'second']) {
    await openPage(page, 'vault');
    await expect(page.locator('[data-settings-r18-detail="vault"]')).toBeVisible();
    await page.locator('[data-r18-settings-back]').click();
  }
  await getSettingsHome(page).locator('[data-r18-row="all"]').click();
  await expect(page.getByRole('searchbox', { name: 'Search settings' })).toBeInViewport();
  await page.locator('[data-r18-settings-back]').click();
  await openApps(page);
});

test('the classic look shows all settings pages in one window', async ({ page, engine }) => {
  await openWorkspace(page, engine);
  await openPage(page);
  await page.locator('[data-r18-row="appearance"]').click();
  await page.getByRole('switch', { name: 'Classic look' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  const sections = settings.getByRole('navigation', { name: 'Settings sections' });
  // all() takes the buttons that exist at that moment, so this waits for at least one. Otherwise
  // the loop could run zero times.
  await expect(sections.getByRole('button')).not.toHaveCount(0);
  for (const section of await sections.getByRole('button').all()) {
    await section.click();
    await expect(section).toHaveAttribute('aria-current', 'page');
  }
  // The click takes the focus away from the section button. No field is clicked before typing, so
  // the slash itself must lead to the search that receives "vau".
  await settings.getByRole('heading').first().click();
  await page.keyboard.press('/');
  await page.keyboard.type('vau');
  await expect(sections.getByRole('button')).toHaveText(['Vault']);

  // The classic look is on now. The same settings page must offer the switch that turns it off.
  await openWorkspace(page, engine);
  // The workspace has been loaded again, so the look must have outlived the page that set it.
  await openPage(page, 'appearance');
  await page.getByRole('switch', { name: 'Classic look' }).click();
  await expect(page.locator('[data-settings-r18-detail]')).toBeVisible();
  await expect(page.getByRole('switch', { name: 'Classic look' })).not.toBeChecked();
});

test.describe('on a phone', () => {
  test.use({ ...phone, viewport: { width: 390, height: 844 } });

  test('each row opens its page, and the vault offers the full version', async ({
    page,
    engine,
  }) => {
    await openWorkspace(page, engine);
    await openPage(page);
    await openEachRow(page);
    await page.getByRole('searchbox', { name: 'Search settings' }).fill('vault');
    // A click on a locator fails if it matches several elements, so this also proves that the
    // search left one row.
    await getSettingsRows(page).click();
    await page.getByRole('button', { name: 'Show full version (Desktop)' }).click();
    const settings = page.getByRole('dialog', { name: 'Settings' });
    const add = settings.getByRole('button', { name: 'Add', exact: true });
    await expect(add).toBeVisible();
    // Each step back closes one layer: the first ends the full version, the second the settings.
    // The composer must still be there afterwards, which shows that the history did not lead out
    // of the workspace.
    await page.goBack();
    await expect(add).toHaveCount(0);
    await page.goBack();
    await expect(settings).toHaveCount(0);
    await expect(page.locator('#tolva-composer')).toBeVisible();
  });

  test('the memory page names its bot and shows the Save button', async ({ page, engine }) => {
    await page.setViewportSize({ width: 360, height: 640 });
    await openWorkspace(page, engine);
    await openPage(page);
    await getSettingsHome(page).locator('[data-r18-row="memory-v4"]').click();
    const memory = page.getByRole('dialog', { name: 'Memory' });
    await expect(memory.getByRole('heading', { name: /What the bot \w+ remembers/ })).toBeVisible();
    // A ratio of 1 demands the whole button inside the window of 360 by 640, without scrolling by
    // the test.
    await expect(memory.getByRole('button', { name: 'Save' })).toBeInViewport({ ratio: 1 });
  });

  test('authorizing an app opens its card among those of all services', async ({
    page,
    engine,
  }) => {
    await openWorkspace(page, engine);
    await openPage(page);
    await openApps(page);
    await page.getByRole('button', { name: 'Authorize: Google Drive' }).click();
    const card = page.locator('[data-seq64-focus]');
    await expect(card).toBeFocused();
    await getStableBoxes(card);
    await expect(card.getByRole('heading')).toBeInViewport();
  });
});
