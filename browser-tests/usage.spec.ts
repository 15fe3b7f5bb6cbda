/*
 * Tests the usage figures, the spending limits and the limits card, with a local model server that
 * gives scripted replies. Before each test that server is started, registered with the engine as
 * an instance and selected for the first bot, so messages from the chat end up there. The tests
 * work through the settings dialog, and use a reload or a restart of the engine to tell stored
 * values from those that are merely displayed.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/**
 * The hooks and the tests share this variable. That works because the tests in one worker run one
 * after another, and each gets a new server.
 */
let model: TestModel;
test.beforeEach(async ({ engine }) => {
  model = await TestModel.start();
  // Returns the parsed answer, because the id of the new instance is needed for the next request.
  const send = async (method: string, path: string, body: object) => {
    const headers = { 'content-type': 'application/json' };
    const answer = await engine.fetch(path, { method, headers, body: JSON.stringify(body) });
    return answer.json();
  };
  const server = { displayName: 'Gateway', url: model.url };
  const { instanceId } = await send('POST', '/api/instances/openai-compat', server);
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  // The instance must be created first: the selection refers to it by the id that the engine has
  // given it.
  const modelSelection = { instanceId, model: 'small' };
  await send('PATCH', `/api/bots/${bots[0]?.id}`, { modelSelection });
});
test.afterEach(() => model.stop());

async function open(page: Page, { url }: TestEngine) {
  await page.goto(url);
  // The enabled text field is the sign that the page is ready, so ask can type right away.
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

async function openSpending(page: Page) {
  await page.getByRole('button', { name: 'Open settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.getByRole('button', { name: 'Spending and limits' }).click();
  return settings;
}

async function ask(page: Page, text: string) {
  await page.locator('#tolva-composer').fill(text);
  await page.locator('#tolva-composer').press('Enter');
}

test('shows and exports the usage of a bot, and stops its answers at the limit', async ({
  page,
  engine,
}) => {
  // The page gets the time that the engine returns, so both agree on the day to which the usage
  // belongs.
  await page.clock.setSystemTime(await engine.advanceToNoon());
  // The replies are used in order, one for each request. The refused question must not use one up,
  // or the retry at the end would not get the second text.
  model.replies = [{ text: 'Good morning!' }, { text: 'Here I am again.' }];
  await open(page, engine);
  await ask(page, 'Hello');
  const answers = page.locator('.message--assistant');
  await expect(answers.last()).toContainText('Good morning!');

  let settings = await openSpending(page);
  await expect(settings.getByRole('row', { name: 'Tolva 120 1 $0.00' })).toBeVisible();
  await settings.getByRole('button', { name: 'By source' }).click();
  await expect(settings.getByRole('row', { name: 'small · Gateway 120 1 $0.00' })).toBeVisible();
  // The waiting starts before the click, because a quick download could otherwise be missed.
  const saving = page.waitForEvent('download');
  await settings.getByRole('button', { name: 'CSV' }).click();
  const file = await saving;
  expect(file.suggestedFilename()).toMatch(/^tolva-usage-\d{4}-\d\d-\d\d-\d{4}-\d\d-\d\d\.csv$/);
  // The file must begin with a byte order mark, which reading as utf8 keeps, and use semicolons
  // and CRLF line ends. Its row repeats the 120 tokens from the table.
  expect(await readFile(await file.path(), 'utf8')).toMatch(
    /^\ufeff"Period";.*\r\n"[\d-]+ — [\d-]+";"small · Gateway";"120";"1";"0";"Subscription/,
  );

  await settings.getByLabel('What to stop').selectOption('everything');
  const all = settings.getByRole('group', { name: 'All of Tolva' });
  // This is less than the 120 tokens already used, so the limit is exceeded as soon as it is
  // saved: 120 of 100 is the 120% expected after the reload.
  await all.getByLabel('Tokens per day').fill('100');
  const single = settings.getByRole('group', { name: 'Separate bot' });
  await single.getByLabel('Assistant').selectOption('Mira');
  await single.getByLabel('Dollars per month').fill('7.5');
  await settings.getByRole('button', { name: 'Save limits' }).click();
  await expect(settings.getByText('Limits saved by the engine.')).toBeVisible();
  await expectAccessible(page, '.settings-panel');

  await page.reload();
  settings = await openSpending(page);
  // all and single were created before the reload, but locators search again at each use, so they
  // find the new dialog.
  await expect(all.getByLabel('Tokens per day')).toHaveValue('100');
  await single.getByLabel('Assistant').selectOption('Mira');
  await expect(single.getByLabel('Dollars per month')).toHaveValue('7.5');
  await expect(settings.getByRole('listitem').filter({ hasText: 'Day · 100' })).toContainText(
    '120%',
  );
  await page.keyboard.press('Escape');

  await ask(page, 'Are you there?');
  await expect(answers.last()).toContainText('All of Tolva has used up its 100 tokens for today');
  // The one request is still that of 'Hello': the limit took effect before the model was asked.
  expect(model.requests).toHaveLength(1);
  await answers.last().getByRole('button', { name: 'Spending and limits' }).click();
  // With 120 of 1000 tokens used there is room again, so the same question can be retried.
  await all.getByLabel('Tokens per day').fill('1000');
  await settings.getByRole('button', { name: 'Save limits' }).click();
  await expect(settings.getByText('Limits saved by the engine.')).toBeVisible();
  await page.keyboard.press('Escape');
  await answers.last().getByRole('button', { name: 'Retry' }).click();
  await expect(answers.last()).toContainText('Here I am again.');
});

test('changed limits are kept after a restart of the engine', async ({ page, engine }) => {
  const openLimits = async () => {
    await open(page, engine);
    await page.getByRole('button', { name: 'Open settings' }).click();
    const settings = page.getByRole('dialog', { name: 'Settings' });
    await settings.getByRole('button', { name: 'All settings' }).click();
    // Without exact, a longer name that contains the word, such as 'Spending and limits', would
    // match too.
    await settings.getByRole('button', { name: 'Limits', exact: true }).click();
  };
  await openLimits();
  await page.getByLabel('Maximum sections').fill('1');
  await page.getByRole('button', { name: 'Save limits' }).click();
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  await expectAccessible(page, '.limits-card');
  // The engine is killed as soon as the page says 'Saved', so the value must already be stored in
  // a way that outlasts the process.
  await engine.kill();
  await engine.start();
  await openLimits();
  await expect(page.getByLabel('Maximum sections')).toHaveValue('1');
});
