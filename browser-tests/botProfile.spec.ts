/*
 * Works through the profile of the bot Mira: her instructions, a duplicate, new names, the files
 * in her library and a notification about her answer. Each test enters by openMira. The helpers
 * openSettings and sendMessage find their elements by her name, so they work only while she is
 * called Mira; after a rename the tests press buttons that carry the new name.
 */
import type { Page } from '@playwright/test';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/**
 * Matches part of the text, so "Mira" also finds "Mira Lund copy". Ask for the longer name once
 * there are several such rows.
 */
const rowOf = (page: Page, name: string) => page.locator('[data-r18-sb-row]', { hasText: name });

async function openMira(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await rowOf(page, 'Mira').getByRole('button').first().click();
  // The field carries the bot's name, so seeing it means that her chat has replaced the one open
  // before.
  await expect(page.getByRole('textbox', { name: 'Message for Mira' })).toBeVisible();
}

const openSettings = async (page: Page) => {
  await page.getByRole('button', { name: 'Open Mira profile' }).click();
  // Returns the locator without waiting; the caller's next action waits for the dialog.
  return page.getByRole('dialog', { name: 'Bot settings' });
};

async function sendMessage(page: Page, text: string): Promise<void> {
  const field = page.getByRole('textbox', { name: 'Message for Mira' });
  await field.fill(text);
  await field.press('Enter');
}

test('saves the edited instructions of a bot, and a duplicate gets them and the same face', async ({
  page,
  engine,
}) => {
  await openMira(page, engine);
  const skills = page.getByRole('dialog', { name: 'Skills' });
  // Uses sheet, which is declared further down, so call this only after that line has run. The way
  // leads through two buttons of the same name, first in the settings and then in the skills
  // window.
  const openInstructions = async () => {
    await sheet.getByRole('button', { name: 'Instructions' }).click();
    await skills.getByRole('button', { name: 'Instructions' }).click();
  };
  const sheet = await openSettings(page);
  await openInstructions();
  const instructions = page.getByRole('textbox', { name: 'Instructions for Mira' });
  await instructions.fill('Always name your sources.');
  // Closing the dialog by mistake must keep the changes.
  await page.keyboard.press('Escape');
  await openSettings(page);
  await openInstructions();
  await expect(instructions).toHaveValue('Always name your sources.');
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Mira Lund');
  // One Save must store both the new name and the instructions typed before the dialog was closed.
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(rowOf(page, 'Mira Lund')).toBeVisible();
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Open Mira Lund profile' }).click();
  await sheet.getByRole('button', { name: 'All bot settings' }).click();
  await page.getByRole('button', { name: 'Bot settings' }).click();
  await page.getByRole('button', { name: 'Duplicate bot' }).click();
  const copy = rowOf(page, 'Mira Lund copy');
  await expect(copy).toBeVisible();
  // Reads the face of each row from top to bottom. The check below counts on Mira being second and
  // the copy last: faces a, b, c, b would pass.
  const looks = await page
    .locator('[data-r18-sb-row] .r18-mascot')
    .evaluateAll((faces) => faces.map((face) => face.getAttribute('data-r18-mascot')));
  expect(looks.at(-1)).toBe(looks[1]);
  await page.keyboard.press('Escape');

  await copy.getByRole('button').first().click();
  await page.getByRole('button', { name: 'Open Mira Lund copy profile' }).click();
  // Works for the copy as well, because the dialogs are found by their titles and not by the bot.
  await openInstructions();
  // The label now ends in the name of the copy, so only its beginning is compared.
  await expect(page.getByRole('textbox', { name: /^Instructions for/ })).toHaveValue(
    'Always name your sources.',
  );
});

test('a bot can be renamed in each view that shows its name as a heading', async ({
  page,
  engine,
}) => {
  await openMira(page, engine);
  // Renames in whichever view is open, and succeeds only when the field has closed and both the
  // heading and the row in the list show the new name.
  const rename = async (from: string, to: string) => {
    await page.getByRole('button', { name: `${from} Rename` }).click();
    const field = page.getByRole('textbox', { name: 'Name', exact: true });
    // The new name is typed without clicking the field, so the focus has to be there already.
    await expect(field).toBeFocused();
    await page.keyboard.type(to);
    await page.keyboard.press('Enter');
    await expect(field).toHaveCount(0);
    await expect(page.getByRole('button', { name: `${to} Rename` })).toBeVisible();
    await expect(rowOf(page, to)).toBeVisible();
  };
  const sheet = page.getByRole('dialog', { name: 'Bot settings' });
  await page.getByRole('button', { name: 'Mira settings' }).click();
  await expect(sheet).toBeVisible();
  // Each rename starts from the name that the one before it gave, Mira to Mila to Nora to Vera, so
  // the steps can't be reordered.
  await rename('Mira', 'Mila');
  await sheet.getByRole('button', { name: 'All bot settings' }).click();
  await rename('Mila', 'Nora');
  await page.keyboard.press('Escape');
  // The line below the bot's name opens the same page as the entry in the menu.
  await page.getByRole('button', { name: 'Model and settings: Nora' }).click();
  await rename('Nora', 'Vera');
  await page.keyboard.press('Escape');
  await chooseInConversationMenu(page, 'Primary and backup models');
  await expect(page.getByRole('button', { name: 'Vera Rename' })).toBeVisible();
});

test('the library previews and downloads a page that a bot created', async ({ page, engine }) => {
  await openMira(page, engine);
  // These bytes are no picture, so the library has to explain that it can't show the file.
  const photo = { name: 'IMG_1.heic', mimeType: 'image/heic', buffer: Buffer.from('no picture') };
  await page.locator('input[type=file]').first().setInputFiles(photo);
  await expect(page.getByTitle('IMG_1.heic · File uploaded')).toBeVisible();
  await sendMessage(page, 'page');
  await expect(page.getByText('Packing list').first()).toBeVisible();
  await (await openSettings(page)).getByRole('button', { name: 'All bot settings' }).click();
  await page.getByRole('tab', { name: 'Library' }).click();
  await page.getByRole('button', { name: 'Preview Packing list' }).click();
  const preview = page.getByRole('dialog', { name: 'Packing list' });
  // The preview is a live app in a nested frame, or a static copy if the computer is too busy.
  const frame = preview.frameLocator('iframe');
  const headings = [frame, frame.frameLocator('iframe')].map((one) => one.getByRole('heading'));
  // Counts the headings at both depths. Either [1, 0] or [0, 1] contains a 1, so both forms of the
  // preview pass.
  const countShown = async () => Promise.all(headings.map((heading) => heading.count()));
  await expect.poll(countShown).toContain(1);
  // Starts listening before the click and is awaited after it; otherwise the download could begin
  // unnoticed.
  const saving = page.waitForEvent('download');
  await preview.getByRole('button', { name: 'Download', exact: true }).click();
  expect((await saving).suggestedFilename()).toBe('Packing list.html');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^IMG_1\.heic/ }).click();
  await expect(
    page.getByRole('dialog', { name: 'IMG_1.heic' }).getByText(/can't show this HEIC file/),
  ).toBeVisible();
  await page.keyboard.press('Escape');

  await page.getByRole('tab', { name: 'Activity' }).click();
  await page.getByRole('button', { name: 'Plan my day' }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  const field = page.getByRole('textbox', { name: 'Message for Mira' });
  // The entry is only put into the field, ready to be sent, and all dialogs make way for it.
  await expect(field).toHaveValue('Plan my day');
  await expect(field).toBeFocused();
});

test('sends a notification about a finished answer while the page is hidden', async ({
  page,
  engine,
}) => {
  await page.context().grantPermissions(['notifications']);
  // Must be added before openMira loads the page, so that the app finds this class from the start.
  await page.addInitScript(() => {
    const notifications: string[] = [];
    // Takes the place of the browser's Notification and notes each one as a line of title, text
    // and tag. Code that looks up the permission on the class finds it granted.
    class Notice {
      static permission = 'granted';
      constructor(title: string, { body, tag }: NotificationOptions) {
        notifications.push([title, body, tag].join(' | '));
      }
    }
    // The list hangs on window, because the test can only read it by evaluating code in the page.
    Object.assign(window, { told: notifications, Notification: Notice });
  });
  await openMira(page, engine);
  const sheet = await openSettings(page);
  await sheet.getByRole('switch', { name: 'Notifications' }).click();
  await page.keyboard.press('Escape');
  // Set after the settings are done and before the message goes out, so the answer ends while the
  // page counts as hidden. The property on document itself covers the built-in one.
  await page.evaluate(() => Object.defineProperty(document, 'hidden', { get: () => true }));
  await sendMessage(page, 'table');
  const readNotifications = () =>
    page.evaluate(() => (window as unknown as { told: string[] }).told);
  // Compares the whole list, so a second notification about the same answer would fail. Only the
  // beginning of the tag is fixed.
  await expect
    .poll(readNotifications)
    .toEqual([
      expect.stringMatching(/^Mira \| Done — open the chat to see the reply\. \| tolva-r18-/),
    ]);
});
