/*
 * Creates bots through the real interface and follows each one into its chat. The first test works
 * with mouse and keyboard and needs a picture, so createPhoto makes one in the page and the test
 * hands it to the file input. The second runs on a touch screen of phone size and starts from a
 * preset instead. Both wait for the new chat, where one checks that the photo outlives a reload
 * and the other that the bot speaks first and then answers.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './engine';

/**
 * The browser encodes the JPEG, so the tests need no image file on disk. toDataURL returns a
 * header, a comma and the Base64 data, of which only the last part is decoded. The bytes leave the
 * page as a string because Buffer belongs to Node.
 */
async function createPhoto(page: Page) {
  const data = await page.evaluate(() => {
    const canvas = document.createElement('canvas');
    canvas.width = canvas.height = 300;
    canvas.getContext('2d')?.fillRect(0, 0, 300, 150);
    return canvas.toDataURL('image/jpeg').split(',')[1] ?? '';
  });
  return { name: 'me.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(data, 'base64') };
}

test('creates a bot with a photo, opens its chat and keeps the photo after a reload', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'New Bot' }).click();
  const sheet = page.getByRole('dialog', { name: 'New Bot' });
  await expect(sheet.locator('[data-r18-create-name]')).toBeFocused();
  await page.keyboard.type('No');
  // A click beside the form neither closes it nor takes the focus.
  await page.mouse.click(5, 300);
  // The name becomes “Nora” only if these letters follow the “No” typed before the click. The
  // later search for a row with “Nora” depends on it.
  await page.keyboard.type('ra');
  await sheet.locator('[data-r18-create-role]').fill('Plans my trips');
  await sheet.getByRole('tab', { name: 'Photo / Twin' }).click();
  await sheet.locator('[data-r18-photo-input]').setInputFiles(await createPhoto(page));
  const preview = sheet.getByTestId('create-preview-r18');
  // The file is read asynchronously, so the preview has to show the photo before Create is
  // pressed.
  await expect(preview).toHaveAttribute('data-r18-custom', 'photo');
  await sheet.getByRole('button', { name: 'Create', exact: true }).click();

  await expect(sheet).toHaveCount(0);
  await expect(page.locator('#tolva-composer')).toBeFocused();
  const row = page.locator('[data-r18-sb-row]', { hasText: 'Nora' });
  await expect(row).toContainText('Plans my trips');
  const face = page.getByRole('button', { name: 'Open Nora profile' }).locator('.r18-mascot');
  await expect(face).toHaveAttribute('data-r18-custom', 'photo');
  await page.reload();
  // Locators search anew at each use, so face and row also work on the reloaded page, which can
  // show only what was stored.
  await expect(face).toHaveAttribute('data-r18-custom', 'photo');
  await expect(row.locator('.r18-mascot')).toHaveAttribute('data-r18-custom', 'photo');
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('a bot created from a starter preset sends the first message, and answers', async ({
    page,
    engine,
  }) => {
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await page.getByRole('button', { name: 'New Bot', exact: true }).tap();
    const sheet = page.getByRole('dialog', { name: 'New Bot' });
    await sheet.locator('[data-r18-create-name]').fill('Nora');
    // The preset field lies under this heading, which has to be opened first.
    await sheet.getByText('More settings').tap();
    await sheet.getByRole('combobox', { name: 'Starter preset' }).selectOption('planner');
    await expect(sheet).toContainText('Sorts what is on your mind');
    await sheet.getByRole('button', { name: 'Create', exact: true }).tap();

    const answers = page.locator('.message--assistant');
    // A list with one pattern demands exactly one answer, so a second greeting would fail here.
    // Nothing has been typed into the chat yet.
    await expect(answers).toHaveText([/I am Nora\. Tell me what is on your mind/]);
    await page.locator('#tolva-composer').fill('Thank you');
    await page.locator('#tolva-composer').press('Enter');
    await expect(answers.last()).toContainText('You are welcome');
  });
});
