/*
 * Checks how the chat copes when its model sets limits: a context that is nearly full, no model at
 * all, or a model that cannot be used. It also covers a new chat on a phone and typing at the
 * first possible moment. The model tests prepare their state through the engine, by replacing the
 * answer of `/api/instances` or by changing the bot, and open the page afterwards so that it loads
 * with that state.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

interface Message {
  role: string;
  kind: string;
  text: string;
}
interface BotList {
  bots: { id: string; threadId: string; tasks: { threadId: string; title: string }[] }[];
}
interface Instances {
  instances: { models: { options: { contextWindow: number }[] } }[];
}

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

const field = (page: Page) => page.locator('#tolva-composer');

const mockInstances = (engine: TestEngine, body: unknown) =>
  engine.control({ do: 'answer', path: '/api/instances', status: 200, body, times: 100 });

const readBot = async (engine: TestEngine) => {
  const [bot] = (await engine.read<BotList>('/api/bots')).bots;
  if (!bot) throw new Error('The workspace has no bot.');
  return bot;
};

/**
 * The limit of 100 leaves room for the 60 messages that the first test fills in and for those that
 * the summary adds.
 */
const readMessages = async (engine: TestEngine, threadId: string) =>
  (await engine.read<{ messages: Message[] }>(`/api/threads/${threadId}/messages?limit=100`))
    .messages;

test('continues a nearly full chat in a new one with a summary', async ({ page, engine }) => {
  const models = await engine.read<Instances>('/api/instances');
  for (const { options } of models.instances.map((one) => one.models)) {
    // Only the context window is altered in the engine's real list, so the rest keeps the shape
    // that the page expects. With a window of 500, the 60 messages below are enough to bring up
    // the warning.
    for (const option of options) option.contextWindow = 500;
  }
  await mockInstances(engine, models);
  const { id: botId, threadId } = await readBot(engine);
  await engine.control({ do: 'fill', botId, threadId, count: 60 });
  // Kept to show later that summarizing leaves the old messages as they were.
  const before = await readMessages(engine, threadId);

  await page.goto(engine.url);
  const meter = page.getByRole('button', { name: 'Context use' });
  await expect(meter).toHaveAttribute('title', /^Context is almost full/);
  await meter.click();
  const panel = page.getByRole('dialog', { name: 'Chat context' });
  await panel.getByRole('button', { name: 'Summarize & continue in fresh chat' }).click();
  const opening = page.locator('.message--user', { hasText: 'Context from the previous chat' });
  await expect(opening).toBeVisible();
  const old = await readMessages(engine, threadId);
  // The old chat may grow but not change: its first `before.length` messages must be equal, and
  // the summary is looked for only among those after them.
  expect(old.slice(0, before.length)).toEqual(before);
  // Entries of the bot without text are passed over.
  const summary = old.slice(before.length).find(({ role, text }) => role === 'bot' && text);
  const next = (await readBot(engine)).tasks.find(({ title }) => title.startsWith('Continued: '));
  const [first] = await readMessages(engine, next?.threadId ?? '');
  // The blank lines around the summary make sure that it stands as a paragraph of its own. Were no
  // summary found, the search would be for the word `undefined`, so the test would not pass
  // unnoticed.
  expect(first?.text).toContain(`\n\n${summary?.text.trim()}\n\n`);
});

test('without a model: says what is missing and keeps the typed message', async ({
  page,
  engine,
}) => {
  await mockInstances(engine, { instances: [] });
  await page.goto(engine.url);
  await expect(page.getByText('Connect AI to get a response')).toBeVisible();
  await page.keyboard.press('Control+Shift+K');
  await expect(page.getByRole('heading', { name: 'Connect your first model' })).toBeVisible();
  await field(page).fill('Plan a picnic');
  await field(page).press('Enter');
  await expect(page.getByText('Connect a model to send a message')).toBeVisible();
  await expect(field(page)).toHaveValue('Plan a picnic');

  // Drops the replaced answer, so after the reload the page finds the engine's own models.
  await engine.control({ do: 'reset' });
  await page.reload();
  // The draft has to outlast both the reload and the move to a new thread.
  await page.getByRole('button', { name: 'New thread' }).click();
  // Waits until a model is known. If Enter came earlier, the message could be refused as it was
  // above.
  await expect(page.locator('[data-r20b-model-pill]')).toHaveText('Practice');
  await expect(field(page)).toHaveValue('Plan a picnic');
  await field(page).press('Enter');
  await expect(page.locator('.message--user')).toHaveText(/Plan a picnic/);
});

test('replaces a retired model, and another one can be chosen', async ({ page, engine }) => {
  const { id } = await readBot(engine);
  // The instance stays valid and only the model name is unusable, so a replacement can be found in
  // the same instance.
  const modelSelection = { instanceId: 'practice', model: 'retired' };
  await engine.send('PATCH', `/api/bots/${id}`, { modelSelection });
  await page.goto(engine.url);
  await expect(page.getByText('Working model selected: Practice · Practice')).toBeVisible();
  const model = page.locator('[data-r20b-model-pill]');
  await model.click();
  const sheet = page.getByRole('dialog', { name: 'Model' });
  await sheet.getByRole('button', { name: /^Model/ }).click();
  await sheet.getByRole('radio', { name: 'Practice Quick' }).click();
  await sheet.getByRole('button', { name: 'Done' }).click();
  await expect(model).toHaveText('Practice Quick');
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('starts a new chat while the context meter is hidden', async ({ page, engine }) => {
    await page.goto(engine.url);
    await expect(page.locator('.context-trigger')).toBeHidden();
    // `toBeHidden` also passes for an element that does not exist, so this line shows that the
    // meter is there and merely not visible.
    await expect(page.locator('.context-trigger')).toBeAttached();
    await page.getByRole('button', { name: '+ New chat' }).tap();
    await expect(page.getByText('New chat created. Previous history is preserved.')).toBeVisible();
    await expect(page.locator('.message')).toHaveCount(0);
  });
});

test('Enter sends text typed at the moment when the text field appears', async ({
  page,
  engine,
}) => {
  // Runs before the page's own scripts, which lets the observer see the text field from its first
  // moment.
  await page.addInitScript(() => {
    const write = (to: HTMLTextAreaElement) => {
      // Frameworks such as React can shadow `value` on the element to track changes. The
      // prototype's setter goes past that, so the following input event counts as a real change.
      const { set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value') ?? {};
      // Two inputs and Enter follow each other without a pause, so the page gets no time to render
      // in between. The sent message must hold the second text, 'Good morning', and not the older
      // 'Good'.
      for (const text of ['Good', 'Good morning']) {
        set?.call(to, text);
        to.dispatchEvent(new InputEvent('input', { bubbles: true }));
      }
      to.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }),
      );
    };
    const observer = new MutationObserver(() => {
      const found = document.querySelector<HTMLTextAreaElement>('#tolva-composer:enabled');
      if (!found) return;
      // Disconnects before typing, because the typing itself changes the page and could otherwise
      // start a second round.
      observer.disconnect();
      // Types in a task of its own, after the page has finished the change that brought up the
      // field.
      setTimeout(() => write(found));
    });
    // Attributes are watched too, because an existing field can become enabled without any node
    // being added.
    observer.observe(document, { childList: true, subtree: true, attributes: true });
  });
  await page.goto(engine.url);
  await expect(page.locator('.message--user', { hasText: 'Good morning' })).toBeVisible();
  await expect(field(page)).toHaveValue('');
});
