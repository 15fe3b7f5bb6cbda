/*
 * Tests what happens when the same data is open in several windows: routines, spending limits, and
 * unsent messages in a chat or a room. The windows are pages of one browser context, so they share
 * its storage, and they talk to the same engine. Typically one window changes something and
 * another is checked for what it shows or saves; for routines and limits, the stored state is also
 * read from the engine. One test stays in a single window and checks that unfinished texts survive
 * closing and reloading.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/**
 * What is typed under this label is stored by the engine as the prompt of the routine.
 */
const taskField = 'What the bot should do';

/**
 * Loads the page anew on each call, so it also serves as a reload when the page is already open.
 */
async function openAutomations(page: Page, { url }: TestEngine) {
  await page.goto(url);
  await page.getByRole('button', { name: 'Automations' }).click();
}

/** Opens the editor of the only routine. */
async function editRoutine(page: Page) {
  await page.getByRole('button', { name: 'Show history' }).click();
  await page.getByRole('listitem').getByRole('button', { name: 'Edit' }).first().click();
  // A locator searches the page each time it is used. The returned one therefore still works after
  // the editor was closed and opened again.
  return page.getByRole('dialog', { name: 'Edit routine' });
}

test('two windows edit one routine, and neither undoes the changes of the other', async ({
  page,
  context,
  engine,
}) => {
  type Bots = { bots: { id: string }[] };
  const botId = (await engine.read<Bots>('/api/bots')).bots[0]?.id;
  const schedule = { type: 'daily', time: '09:00' };
  const routine = { name: 'News', prompt: 'Read the news', botId, enabled: true, schedule };
  await engine.send('POST', '/api/routines', routine);
  // Asks the engine, so the checks cover what is stored and not just what a window displays.
  const readRoutine = async () =>
    (await engine.read<{ routines: object[] }>('/api/routines')).routines[0];

  const other = await context.newPage();
  await openAutomations(page, engine);
  await openAutomations(other, engine);
  // Both editors are opened before either is saved, so both start from the name 'News' and the
  // prompt 'Read the news'.
  const editor = await editRoutine(page);
  const otherEditor = await editRoutine(other);
  // The windows change different fields: this one the name, the other one the prompt and the
  // switch.
  await editor.getByLabel('Name').fill('Morning news');
  await otherEditor.getByLabel(taskField).fill('Read the local news');
  await otherEditor.getByRole('switch', { name: 'Routine enabled' }).click();
  await otherEditor.getByRole('button', { name: 'Save routine' }).click();
  await expect(otherEditor).toBeHidden();
  // This editor still holds the old prompt and the old switch. Saving all of its fields as they
  // stand would undo what the other window has just stored.
  await editor.getByRole('button', { name: 'Save routine' }).click();
  await expect(editor).toBeHidden();
  // The name comes from the first window, the prompt and the disabled state from the second, and
  // the schedule that neither touched stays as it was.
  const merged = { name: 'Morning news', prompt: 'Read the local news', enabled: false, schedule };
  expect(await readRoutine()).toMatchObject(merged);

  // Both change the same text, so the second one has to choose.
  await page.getByRole('listitem').getByRole('button', { name: 'Edit' }).first().click();
  await other.getByRole('listitem').getByRole('button', { name: 'Edit' }).first().click();
  await editor.getByLabel(taskField).fill('Read the sports news');
  await otherEditor.getByLabel(taskField).fill('Read the weather');
  await otherEditor.getByRole('button', { name: 'Save routine' }).click();
  await expect(otherEditor).toBeHidden();
  await editor.getByRole('button', { name: 'Save routine' }).click();
  // In a conflict the editor stays open and shows the text that the other window has saved.
  await expect(editor.getByRole('region', { name: 'Server version' })).toContainText(
    'Read the weather',
  );
  // Until the user has chosen, the engine keeps the prompt that was saved first.
  expect(await readRoutine()).toMatchObject({ ...merged, prompt: 'Read the weather' });
  await editor.getByRole('button', { name: 'Save mine over it' }).click();
  await expect(editor).toBeHidden();
  // The choice replaces the prompt alone; the name, the switch and the schedule are still those of
  // the merge above.
  expect(await readRoutine()).toMatchObject({ ...merged, prompt: 'Read the sports news' });
});

test('a spending limit stays when another window sets one for a bot', async ({
  page,
  context,
  engine,
}) => {
  // Opens the limits in one window and returns a handle for it. Waiting for the 'Separate bot'
  // group makes sure that the form is there before a field is filled.
  const openSpending = async (window: Page) => {
    await window.goto(engine.url);
    await window.getByRole('button', { name: 'Open settings' }).click();
    const settings = window.getByRole('dialog', { name: 'Settings' });
    await settings.getByRole('button', { name: 'Spending and limits' }).click();
    await expect(settings.getByRole('group', { name: 'Separate bot' })).toBeVisible();
    return {
      // The group is needed because the label 'Dollars per day' occurs both for all of Tolva and
      // for a single bot.
      limit: (group: string, label: string) =>
        settings.getByRole('group', { name: group }).getByLabel(label),
      async save() {
        await settings.getByRole('button', { name: 'Save limits' }).click();
        // Without this wait the second window could save before the first limit is stored, and the
        // test would no longer check the intended order.
        await expect(settings.getByText('Limits saved by the engine.')).toBeVisible();
      },
    };
  };
  // Both windows load the form before anything is saved, so the second one opens without the 20
  // dollars that the first is about to set.
  const [first, second] = [await openSpending(page), await openSpending(await context.newPage())];
  await first.limit('All of Tolva', 'Dollars per month').fill('20');
  await first.save();
  await second.limit('All of Tolva', 'Dollars per day').fill('3');
  await second.limit('Separate bot', 'Dollars per day').fill('2');
  await second.save();
  // Nobody typed 20 into this window, so it must have taken the value over from the stored limits.
  await expect(second.limit('All of Tolva', 'Dollars per month')).toHaveValue('20');
  const { server, bots } = await engine.read<{ server: object; bots: object }>('/api/usage/caps');
  expect(server).toMatchObject({ dailyUsd: 3, monthlyUsd: 20 });
  // The bots are keyed by id, which the test does not need. toMatchObject also compares the length
  // of a list, so exactly one bot may have limits.
  expect(Object.values(bots)).toMatchObject([{ dailyUsd: 2 }]);
});

test('a new routine and edited instructions survive a closed window and a reload', async ({
  page,
  engine,
}) => {
  await openAutomations(page, engine);
  const create = page.getByRole('button', { name: 'Create routine' });
  const editor = page.getByRole('dialog', { name: 'Create routine' });
  await create.click();
  await editor.getByLabel('Name').fill('Evening plan');
  await editor.getByLabel(taskField).fill('Write a long plan');
  await editor.getByRole('radio', { name: 'Weekly' }).click();
  // Escape closes the editor without saving, and the draft has to be kept all the same.
  await page.keyboard.press('Escape');
  await expect(editor).toBeHidden();
  await create.click();
  await expect(editor.getByLabel(taskField)).toHaveValue('Write a long plan');
  // A new load clears the memory of the page, so the draft must come from somewhere that outlasts
  // it.
  await openAutomations(page, engine);
  await create.click();
  await expect(editor.getByLabel(taskField)).toHaveValue('Write a long plan');
  await expect(editor.getByRole('radio', { name: 'Weekly' })).toBeChecked();
  await editor.getByRole('button', { name: 'Save routine' }).click();
  await expect(editor).toBeHidden();
  await page.getByRole('button', { name: 'Create routine' }).click();
  // Saving has to clear the draft, or the next new routine would begin with the text of the last
  // one.
  await expect(editor.getByLabel(taskField)).toHaveValue('');

  // Goes the whole way from a fresh page to the field. The second call therefore drops anything
  // that was held in the memory of the page alone.
  const openInstructions = async () => {
    await page.goto(engine.url);
    await page
      .locator('[data-r18-sb-row]', { hasText: 'Mira' })
      .getByRole('button')
      .first()
      .click();
    await page.getByRole('button', { name: 'Open Mira profile' }).click();
    const sheet = page.getByRole('dialog', { name: 'Bot settings' });
    await sheet.getByRole('button', { name: 'Instructions' }).click();
    const skills = page.getByRole('dialog', { name: 'Skills' });
    await skills.getByRole('button', { name: 'Instructions' }).click();
  };
  const instructions = page.getByRole('textbox', { name: 'Instructions for Mira' });
  await openInstructions();
  // No button is pressed to save: the page is loaded again right after the typing, and the text
  // must still be there.
  await instructions.fill('Always name your sources.');
  await openInstructions();
  await expect(instructions).toHaveValue('Always name your sources.');
});

test('a draft that another window has sent is gone, and a text typed in a window stays', async ({
  page,
  context,
  engine,
}) => {
  const field = (window: Page) => window.locator('#tolva-composer');
  const file = (window: Page) => window.locator('.composer').getByText('plan.txt');
  const openChat = async (window: Page) => {
    await window.goto(engine.url);
    await expect(field(window)).toBeEnabled();
  };
  const text = 'Thanks for the plan';
  const sent = (window: Page) => window.locator('.message--user').filter({ hasText: text });
  // Four windows take part: page sends the draft, open stays loaded, reloaded loads again after
  // the sending, and typing holds a text of its own. The last one is opened before the draft
  // exists.
  const typing = await context.newPage();
  await openChat(typing);
  await openChat(page);
  await field(page).fill(text);
  const plan = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Rest') };
  await page.locator('input[type=file]').first().setInputFiles(plan);
  // These two are opened after the text and the file were entered, so they have to pick up both
  // from the kept draft.
  const [open, reloaded] = [await context.newPage(), await context.newPage()];
  for (const window of [open, reloaded]) {
    await openChat(window);
    await expect(field(window)).toHaveValue(text);
    await expect(file(window)).toBeVisible();
  }
  // These are the same words as in the draft, but typed in this window. Clearing each field whose
  // text equals the sent message would wrongly empty this one.
  await field(typing).fill(text);

  // The message waits on the device until the engine can be reached again.
  await engine.control({ do: 'answer', path: '/api/bots/*/messages', status: 0, times: 2 });
  // The failing answers have to be arranged before this key press, or the message could go
  // straight through.
  await field(page).press('Enter');
  // Once the message shows up here, the sending is known in this window, and an empty field
  // becomes a meaningful check.
  await expect(sent(open)).toBeVisible();
  await expect(field(open)).toHaveValue('');
  await expect(file(open)).toHaveCount(0);
  await openChat(reloaded);
  await expect(sent(reloaded)).toBeVisible();
  await expect(field(reloaded)).toHaveValue('');
  await expect(sent(typing)).toBeVisible();
  await expect(field(typing)).toHaveValue(text);
});

test('a draft that was continued and sent in another window leaves the first one', async ({
  page,
  context,
  engine,
}) => {
  const field = (window: Page) => window.locator('#tolva-composer');
  await page.goto(engine.url);
  await field(page).fill('Thanks');
  const plan = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Rest') };
  await page.locator('input[type=file]').first().setInputFiles(plan);
  const file = (window: Page) => window.locator('.composer').getByText('plan.txt');
  const other = await context.newPage();
  await other.goto(engine.url);
  await expect(field(other)).toHaveValue('Thanks');
  await expect(file(other)).toBeVisible();
  // The sent text now differs from the 'Thanks' in the first window. Comparing that field with the
  // sent message would not find a match, yet the old draft must go.
  await field(other).fill('Thanks for everything');
  await field(other).press('Enter');
  await expect(field(page)).toHaveValue('');
  await expect(file(page)).toHaveCount(0);
});

test('a room draft that another window has sent is gone', async ({ page, context, engine }) => {
  const field = (window: Page) => window.locator('[data-r20a-input]');
  const text = 'Who brings the tent?';
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'New Project Group' }).click();
  await page.getByLabel('Room name').fill('Summer fair');
  await page.getByRole('button', { name: 'Create group' }).click();
  await field(page).fill(text);
  const other = await context.newPage();
  // Serves as the first opening of the room and later as a reload.
  const openRoom = async () => {
    await other.goto(engine.url);
    await other.locator('[data-r20a-group]').click();
  };
  await openRoom();
  await expect(field(other)).toHaveValue(text);
  await field(page).press('Enter');
  // Waits for the message to arrive, so that the field is checked after the sending and not
  // before.
  await expect(other.locator('[data-r20a-msg].is-mine')).toContainText(text);
  await expect(field(other)).toHaveValue('');
  // The open window has emptied its field. Loading it again shows that the draft does not come
  // back from where it was kept.
  await openRoom();
  await expect(field(other)).toHaveValue('');
});
