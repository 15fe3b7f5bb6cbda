/*
 * Checks in a real browser that views opened from the "More" menu show what the engine holds: a
 * team's delegated tasks, its export file, the skills list and published pages. Each test prepares
 * its data first, by a chat message or a direct request to the engine, and then reads the result
 * in the page. The phone tests repeat the path with touch and a narrow viewport, where the button
 * "Bots and threads" has to be tapped before the menu is used.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { expect, test } from './engine';

// A trace records the animated faces of the map, which takes longer than the test itself.
test.use({ engineEnv: { TOLVA_PACE: 'fast' }, trace: 'off' });

async function openView(page: Page, name: string) {
  // The exact match matters because Playwright otherwise accepts any button whose name contains
  // "more", in any case.
  await page.getByRole('button', { name: 'More', exact: true }).click();
  await page.getByRole('menuitem', { name }).click();
}

test('the team map shows delegated tasks, and the team can be exported as a file', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await field.fill('Ask the team');
  await field.press('Enter');
  await expect(page.locator('.message--assistant').last()).toContainText('the old orchard');

  await openView(page, 'Team map');
  const map = page.getByRole('dialog', { name: 'Team map' });
  await expect(map.getByText('Tolva → Mira: Find three good places')).toBeVisible();
  await map
    .getByRole('region', { name: 'Team diagram' })
    .getByRole('button', { name: 'Mira' })
    .click();
  // Choosing a bot in the diagram closes the map and leads to the chat with that bot.
  await expect(map).toHaveCount(0);
  await expect(page.getByRole('textbox', { name: 'Message for Mira' })).toBeVisible();

  await openView(page, 'Create a team');
  // The wait starts before the click, since a download that begins earlier than the listener would
  // be missed.
  const saving = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Export team' }).click();
  const download = await saving;
  expect(download.suggestedFilename()).toBe('tolva-team-backup.json');
  const team = JSON.parse(await readFile(await download.path(), 'utf8'));
  expect(team.bots.map(({ name }: { name: string }) => name)).toEqual(['Tolva', 'Mira', 'Otto']);
  await expect(page.getByText('Team export handed to the browser.')).toBeVisible();
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('shows the skills heading on one line, and opens a published page', async ({
    page,
    engine,
  }) => {
    const share = { title: 'Packing list', html: '<p>Socks</p>', ttl: '7d', brandMode: 'tolva' };
    await engine.send('POST', '/api/canvas/share', share);
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await openView(page, 'Skills');
    // The heading fits on one line, beside or above its buttons.
    const heading = page.getByRole('dialog').getByText('Ready-made scenarios');
    // The box is null until the heading is visible, so the height is polled instead of read once.
    await expect.poll(async () => (await heading.boundingBox())?.height).toBeLessThan(25);
    await page.goBack();

    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await openView(page, 'Published apps');
    const opening = page.waitForEvent('popup');
    await page.getByRole('link', { name: 'Packing list' }).click();
    await expect((await opening).frameLocator('iframe').getByText('Socks')).toBeVisible();
  });
});
