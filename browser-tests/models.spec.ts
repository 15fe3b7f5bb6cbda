/*
 * Checks how the account, model and reasoning effort of a chat are chosen, kept and used, and how
 * backup models step in. The `model` fixture starts a model server and connects it to the engine
 * as two accounts before a test body runs. The tests then choose through the page, fill
 * `model.replies` before they ask, and read `model.requests` to see what the engine really asked
 * for. Both accounts lead to the same server, so requests from either one end up in the same list.
 */
import type { Page } from '@playwright/test';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { chooseInConversationMenu } from './conversationMenu';
import { test as base, expect } from './engine';
import { expectAccessible } from './expectAccessible';

/**
 * Two accounts on one model server. One of the models supports several levels of reasoning
 * effort.
 */
const test = base.extend<{ model: TestModel }>({
  engineEnv: { TOLVA_PACE: 'fast' },
  // Needs `engine`, so Playwright sets the engine up first and stops the model server before it
  // takes the engine down.
  model: async ({ engine }, use) => {
    const model = await TestModel.start();
    // The order matters: the first model of the first account is what existing threads are
    // expected to use.
    model.models = [{ id: 'gpt-oss:20b' }, { id: 'small' }, { id: 'large' }];
    // The accounts are added one after the other, so that 'OpenAI Work' is surely the first one.
    for (const displayName of ['OpenAI Work', 'OpenAI Home']) {
      const answer = await engine.fetch(`/api/instances/openai-compat`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ displayName, url: model.url, key: 'sesame' }),
      });
      expect(answer.status).toBe(201);
    }
    await use(model);
    await model.stop();
  },
});

/**
 * `answer` must be the text that was put into `model.replies` beforehand. Waiting for it also
 * ensures that `model.requests` has its entry when the caller reads it.
 */
async function ask(page: Page, text: string, answer: string): Promise<void> {
  await page.locator('#tolva-composer').fill(text);
  await page.locator('#tolva-composer').press('Enter');
  await expect(page.locator('.message--assistant').last()).toContainText(answer);
}

test('a thread keeps its chosen account, model and effort after a reload', async ({
  page,
  engine,
  model,
}) => {
  await page.goto(engine.url);
  const pill = page.getByRole('button', { name: /^Model: .* Change$/ });
  // Threads that used the practice bot now use the first model that the user connected.
  const first = 'OpenAI Work · gpt-oss:20b · Default';
  await expect(pill).toHaveText(first);
  await page.getByRole('button', { name: 'Conversation menu' }).click();
  // The choices below are made in a new thread, so that the main chat can show at the end that it
  // kept its own.
  await page.getByRole('menuitem', { name: 'Start fresh' }).click();
  await expect(page.locator('.chat-bot-pill__thread')).toHaveText('New thread');

  await pill.press('Enter');
  const chooser = page.getByRole('dialog', { name: 'Choose model: Tolva' });
  await expect(chooser.getByRole('radio', { name: 'OpenAI Work' }).first()).toBeFocused();
  // End moves to the last account, 'OpenAI Home', and Enter chooses it.
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await chooser.getByRole('radio', { name: 'gpt-oss:20b' }).click();
  await chooser.getByRole('radio', { name: 'High' }).click();
  await expect(chooser.getByRole('radio', { name: 'High' })).toBeChecked();
  await expectAccessible(page, '.model-popover');
  await page.keyboard.press('Escape');
  await expect(pill).toBeFocused();
  await expect(pill).toHaveText('OpenAI Home · gpt-oss:20b · High');

  model.replies = [{ text: 'Thought through.' }];
  await ask(page, 'Think', 'Thought through.');
  // The label 'High' reaches the model server as `high`. Nothing was asked before, so the question
  // is the first entry.
  expect(model.requests[0]).toMatchObject({ model: 'gpt-oss:20b', reasoning_effort: 'high' });
  await page.reload();
  await expect(pill).toHaveText('OpenAI Home · gpt-oss:20b · High');
  await page.locator('[data-r18-sb-row] button').first().click();
  await expect(page.locator('.chat-bot-pill__thread')).toHaveText('Main chat');
  // The main chat still has the default, so the choice belongs to the thread and not to the bot as
  // a whole.
  await expect(pill).toHaveText(first);
});

test('backups keep their order, and the first one answers when the primary model fails', async ({
  page,
  engine,
  model,
}) => {
  await page.goto(engine.url);
  const open = () => chooseInConversationMenu(page, 'Primary and backup models');
  const modal = page.getByRole('dialog', { name: 'Tolva' });
  await open();
  await modal.getByLabel('Primary model').selectOption('OpenAI Work · gpt-oss:20b');
  await modal.getByLabel('Backup 1').selectOption('OpenAI Work · small');
  await modal.getByLabel('Backup 2').selectOption('OpenAI Home · large');
  await modal.getByText('More backups').click();
  await modal.getByLabel('Backup 3').selectOption('OpenAI Home · small');
  // Leaves a gap in front of the other two backups. After saving, the gap must close and the order
  // must stay: `large`, then `small` of the other account.
  await modal.getByLabel('Backup 1').selectOption('None');
  await expectAccessible(page, '.app-modal');
  await modal.getByRole('button', { name: 'Save models' }).click();
  await expect(modal.getByText('Changes saved')).toBeVisible();
  await page.keyboard.press('Escape');

  await page.reload();
  await open();
  // Lists that are not visible are left out, so the comparison covers exactly the three models
  // shown, in order.
  const chosen = modal.locator('select:visible option:checked');
  await expect(chosen).toHaveText([
    'OpenAI Work · gpt-oss:20b',
    'OpenAI Home · large',
    'OpenAI Home · small',
  ]);
  await page.keyboard.press('Escape');
  // Replies are used in order: the primary model gets status 401, and the next request gets the
  // text. The exact list of requests also shows that the primary model was not tried twice and
  // that `small` was not asked.
  model.replies = [{ status: 401 }, { text: 'Here I am.' }];
  await ask(page, 'Anybody there?', 'Here I am.');
  expect(model.requests.map((asked) => asked.model)).toEqual(['gpt-oss:20b', 'large']);
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true });

  test('changing the account keeps the model and the effort', async ({ page, engine, model }) => {
    await page.goto(engine.url);
    await page.locator('[data-r20b-model-pill]').tap();
    const sheet = page.getByRole('dialog', { name: 'Model' });
    await sheet.getByRole('button', { name: /^AI \/ Subscription/ }).tap();
    await sheet.getByRole('radio', { name: /^OpenAI Work/ }).tap();
    await sheet.getByRole('radio', { name: 'Low' }).tap();
    await expect(sheet.getByRole('radio', { name: 'Low' })).toBeChecked();
    // The second account offers the same models, so the model and the effort can be carried over.
    await sheet.getByRole('button', { name: /^AI \/ Subscription/ }).tap();
    await sheet.getByRole('radio', { name: /^OpenAI Home/ }).tap();
    await expectAccessible(page, '.r18-sheet');
    await sheet.getByRole('button', { name: 'Done' }).tap();
    await expect(page.locator('[data-r20b-model-pill]')).toHaveText('OpenAI Home · gpt-oss:20b');
    model.replies = [{ text: 'Quick.' }];
    await ask(page, 'Quick', 'Quick.');
    // The pill on a phone shows no effort, so the request is what proves that 'Low' outlasted the
    // change of account.
    expect(model.requests[0]).toMatchObject({ model: 'gpt-oss:20b', reasoning_effort: 'low' });
  });
});
