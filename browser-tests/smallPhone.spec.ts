/*
 * Checks the layout of the chat on a touch screen 360 pixels wide, with the interface in Russian.
 * The tests compare measured boxes from getStableBoxes instead of screenshots: elements must share
 * a row, stay clear of each other or keep their place. Bots, routines and models are prepared over
 * the engine's API or its control channel, and the page is then used by taps. Where a layout may
 * still be moving, the measurement is repeated until it holds.
 */
import type { Locator } from '@playwright/test';
import { TestModel, toolCall } from '../local-engine/integrations/models/testModel';
import { getStableBoxes } from './boundingBoxes';
import { connectModel } from './connectModel';
import { expect, test } from './engine';

// Playwright allows tap() only in a context with hasTouch, so the tests here depend on it.
test.use({
  viewport: { width: 360, height: 640 },
  hasTouch: true,
  isMobile: true,
  engineEnv: { TOLVA_PACE: 'fast' },
});

// An init script runs before the scripts of the page on each load, so the language is already set
// at the first visit and is set again after a reload. The Russian names in the locators rely on
// this.
test.beforeEach(async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
});

/** Returns by how much the text of an element is wider than the element. */
const measureOverflow = (element: Locator) =>
  element.evaluate((box) => {
    // A range around the contents gives the width of the text itself, which the box of the element
    // would hide. Text of 210 pixels in a box of 200 gives 10, and text of 180 gives 0, because a
    // negative difference is raised to zero.
    const words = document.createRange();
    words.selectNodeContents(box);
    return Math.max(0, words.getBoundingClientRect().width - box.getBoundingClientRect().width);
  });

test('the message box keeps one row beside a long model name, and its menu fits below the header', async ({
  page,
  engine,
}) => {
  const model = await TestModel.start();
  const id = 'a-large-model-with-a-very-long-name';
  model.models = [{ id }];
  const server = { displayName: 'Сервер дома', url: model.url };
  await page.goto(engine.url);
  const pill = page.locator('[data-r20b-model-pill]');
  const plus = page.getByRole('button', { name: 'Добавить к сообщению' });
  const send = page.getByRole('button', { name: 'Отправить сообщение' });
  // Equal top edges mean that nothing has wrapped to a second row, and the pill must end before
  // the send button begins. It runs once with the short default name and once with the long one.
  const expectOneRow = async () => {
    await expect(page.getByRole('button', { name: /голосовой звонок$/ })).toBeVisible();
    const [first, name, last] = await getStableBoxes(plus, pill, send);
    expect([name.top, last.top]).toEqual([first.top, first.top]);
    expect(name.right).toBeLessThan(last.left);
  };
  await expect(pill).toHaveText('Учебная');
  await expectOneRow();
  // A scroll width equal to the client width means that the short name is shown in full and not
  // cut off.
  expect(await pill.locator('span').evaluate((name) => name.scrollWidth - name.clientWidth)).toBe(
    0,
  );

  await plus.tap();
  const entries = page.getByRole('menu', { name: 'Действия с сообщением' }).getByRole('menuitem');
  // With a ratio of 1 an entry must be visible completely. Checking the first and the last entry
  // covers both ends of the menu.
  for (const entry of [entries.first(), entries.last()]) {
    await expect(entry).toBeInViewport({ ratio: 1 });
  }
  const [menu, header] = await getStableBoxes(
    page.locator('.composer-plus__menu'),
    page.locator('.chat-heading'),
  );
  expect(menu.top).toBeGreaterThan(header.bottom);
  await page.keyboard.press('Escape');

  await pill.tap();
  const sheet = page.getByRole('dialog', { name: 'Модель' });
  await sheet.getByRole('button', { name: /^ИИ/ }).tap();
  expect(await measureOverflow(sheet.getByRole('button', { name: /^Подключить другого/ }))).toBe(0);
  await page.keyboard.press('Escape');

  // The long model name comes in only now, after the checks with the default model. The engine
  // returns the id of the new instance, the first bot is switched to it, and the reload lets the
  // page start with that choice.
  const { instanceId } = await engine.send<{ instanceId: string }>(
    'POST',
    '/api/instances/openai-compat',
    server,
  );
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const modelSelection = { instanceId, model: id };
  await engine.send('PATCH', `/api/bots/${bots[0]?.id}`, { modelSelection });
  await page.reload();
  // This reads the text content, which is complete even when the name is cut off on the screen.
  // The layout is therefore tested by expectOneRow and not here.
  await expect(pill).toContainText('very-long-name');
  await expectOneRow();
  await model.stop();
});

test('closing a photo or getting a new bot screen does not move the layout', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  const surface = page.locator('.surface-picker__trigger');
  await expect(surface).toBeVisible();
  // Kept until the end of the test, where the same element must have the same box after the bot
  // has sent a screen.
  const before = await getStableBoxes(surface);

  // A screenshot of the page serves as a real PNG image, so no sample file is needed.
  const buffer = await page.screenshot();
  await page
    .getByLabel('Прикрепить файлы')
    .setInputFiles({ name: 'view.png', mimeType: 'image/png', buffer });
  // The attachment must be ready before the message is sent.
  await expect(page.locator('.composer-chip.is-ready')).toBeVisible();
  await page.locator('#tolva-composer').fill('Что здесь?');
  await page.getByRole('button', { name: 'Отправить сообщение' }).tap();
  const message = page.locator('.message--user').last();
  const photo = message.locator('[data-attachment-open577]');
  const answer = page.locator('.message--assistant.is-newest');
  await expect(answer).toContainText('view.png');
  // The reply suggestions appear last and reduce the height of the chat.
  await expect(page.getByRole('group', { name: 'Варианты ответа' })).toBeVisible();
  // The buttons below the answer also appear only when the turn has ended.
  await expect(answer.locator('[data-bookmark-seq69]')).toBeAttached();
  // The order of the boxes matters: index 0 is the photo and index 1 is the text of the message.
  const measurePositions = () => getStableBoxes(photo, message.locator('.message-text'), answer);
  // Scrolls the photo to a place where it can be tapped. Otherwise the real tap would do this, and
  // it would look as if the layout had moved. Shortly after a message was sent, the chat returns to
  // its end, so this repeats until nothing moves.
  let positions = await measurePositions();
  // Each attempt compares with the positions of the attempt before, so it passes only when two
  // measurements in a row agree. A trial tap does the checks and the scrolling of a real tap
  // without tapping. The last positions are kept for the comparison after the photo is closed.
  await expect(async () => {
    const previous = positions;
    await photo.tap({ trial: true });
    positions = await measurePositions();
    expect(positions).toEqual(previous);
  }).toPass();
  expect(positions[0].right).toBe(positions[1].right);
  await photo.tap();
  const panel = page.locator('[data-side577]');
  await panel.locator('[data-side577-close]').tap();
  await expect(panel).toHaveCount(0);
  expect(await measurePositions()).toEqual(positions);

  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const postMessage = (words: object) =>
    engine.control({ do: 'say', botId: bots[0]?.id, message: words });
  await postMessage({ kind: 'screen' });
  await expect(page.locator('[data-live-badge577]')).toBeVisible();
  expect(await getStableBoxes(surface)).toEqual(before);
});

test('no notice or error is covered or covers the text field, and search finds the bookmarks', async ({
  page,
  engine,
}) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const schedule = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };
  const routine = { name: 'Сводка', prompt: 'table', botId: bots[0]?.id, enabled: true, schedule };
  await engine.send('POST', '/api/routines', routine);
  await page.goto(engine.url);
  const menu = page.getByRole('button', { name: 'Боты и диалоги' });
  await menu.tap();
  await page.getByRole('button', { name: 'Автоматизации' }).last().tap();
  await page.getByRole('button', { name: 'Создать рутину' }).tap();
  const editor = page.getByRole('dialog', { name: 'Создать рутину' });
  // Nothing has been filled in, so saving brings up the error. It has to end above the row of
  // buttons.
  await editor.getByRole('button', { name: 'Сохранить рутину' }).tap();
  const [error, buttons] = await getStableBoxes(
    editor.getByRole('alert'),
    editor.locator('.dialog-actions'),
  );
  expect(error.bottom).toBeLessThanOrEqual(buttons.top);
  await page.keyboard.press('Escape');

  await page.getByRole('switch').first().tap();
  const notice = page.locator('.app-toast');
  await expect(notice).toBeVisible();
  // The notice stays until the user closes it, so it is still visible after going back to the
  // chat.
  await page.evaluate(() => history.back());
  const composer = page.locator('form.composer');
  await expect(composer).toBeVisible();
  // Two boxes do not overlap when one ends before the other begins. A notice from 100 to 150 and a
  // composer from 560 to 640 pass, because 150 is at most 560. The attempt is repeated because the
  // boxes may still change after the way back.
  await expect(async () => {
    const [text, field] = await getStableBoxes(notice, composer);
    expect(text.bottom <= field.top || text.top >= field.bottom).toBe(true);
  }).toPass();
  await notice.getByRole('button').tap();

  // On a phone this button is hidden, and the menu of the answer triggers it.
  await page.locator('[data-bookmark-seq69]').first().dispatchEvent('click');
  // The bookmark shows a different kind of notice, which has to keep clear of the text field in
  // the same way.
  const [saved, field] = await getStableBoxes(page.locator('.r20a-toast'), composer);
  expect(saved.bottom <= field.top || saved.top >= field.bottom).toBe(true);

  await menu.tap();
  await page.getByRole('textbox', { name: 'Поиск' }).fill('закладки');
  await page.getByRole('button', { name: /^Искать «закладки»/ }).tap();
  await page.getByRole('option', { name: /^Полка находок/ }).tap();
  await expect(page.getByRole('dialog', { name: 'Полка находок' })).toBeInViewport();
});

test('a question that comes while the keyboard is open shows its text field', async ({
  page,
  engine,
}) => {
  const model = await connectModel(engine, 'Maker');
  await page.goto(engine.url);
  await page.locator('#tolva-composer').tap();
  // No real keyboard opens in the test browser, so a viewport that is 270 pixels shorter takes its
  // place. The text field was tapped first, as a user would do.
  await page.setViewportSize({ width: 360, height: 370 });
  // The doubled sentence makes the question long enough to take up much of the short screen.
  const question =
    'Какой поезд взять: ранний с пересадкой, прямой или ночной, который дешевле? '.repeat(2);
  // The reply is prepared before the message is sent. With an empty list of options the question
  // has to be answered in a text field.
  model.replies = [{ calls: [toolCall('show_widget', { question, options: [] })] }];
  await page.locator('#tolva-composer').fill('Спроси меня');
  await page.getByRole('button', { name: 'Отправить сообщение' }).tap();
  // The tap fails if something covers the field.
  await page.getByPlaceholder('Ваш ответ…').tap();
  await model.stop();
});
