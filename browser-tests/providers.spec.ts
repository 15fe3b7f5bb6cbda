/*
 * Takes a user through connecting AI providers in the settings: by API key, by subscription
 * sign-in and by the address of a server. The fixtures start a model server first and pass its
 * address to the engine through the environment, so the provider requests of these tests end at
 * that server. Most steps go through the page, while direct requests to the engine prepare a state
 * or make a change that the page has to notice. A test usually ends with what the user sees, and
 * in some cases also with the key or message that reached the model server.
 */
import type { Locator, Page } from '@playwright/test';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { test as base, expect, type TestEngine } from './engine';
import { expectAccessible } from './expectAccessible';
import { holdRequests } from './holdRequests';

/** A model server that also replaces the servers of all model providers. */
const test = base.extend<{ model: TestModel }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  model: async ({}, use) => {
    // One server runs per test. The code after `use` runs when the test is over, so replies and
    // keys recorded by one test cannot leak into the next.
    const model = await TestModel.start();
    await use(model);
    await model.stop();
  },
  // Asking for `model` here makes Playwright start the model server before it computes the
  // engine's environment, which needs the server's address.
  engineEnv: async ({ model }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: model.url }),
});

/**
 * Returns the settings dialog with the "AI & Models" area open. With `isAdvanced`, it first
 * switches on the advanced mode in another area and then comes back, so callers start at the same
 * place either way.
 */
async function openPage(page: Page, { isAdvanced = false } = {}) {
  await page.getByRole('button', { name: 'Open settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  if (isAdvanced) {
    await settings.getByRole('button', { name: 'All settings' }).click();
    await settings.getByRole('switch', { name: 'Advanced mode' }).check();
  }
  await settings.getByRole('button', { name: 'AI & Models' }).click();
  return settings;
}

/**
 * Changes the engine's state without the page. The method and path label the assertion, so a
 * refused setup request is named in the report. The answer has to be JSON, even where the caller
 * ignores it.
 */
async function sendRequest(engine: TestEngine, method: string, path: string, body: object) {
  const headers = { 'content-type': 'application/json' };
  const init = { method, headers, body: JSON.stringify(body) };
  const answer = await engine.fetch(path, init);
  expect(answer.ok, `${method} ${path}`).toBe(true);
  return answer.json();
}

/** Opens the provider's sign-in page in a new tab and returns its text. */
async function readProviderPage(page: Page, dialog: Locator): Promise<string> {
  // The new tab belongs to the context and not to `page`, so the context is watched, and from
  // before the click, or a fast tab could be missed.
  const opening = page.context().waitForEvent('page');
  await dialog.getByRole('link', { name: 'Open sign-in page' }).click();
  const providerPage = await opening;
  const text = await providerPage.locator('body').innerText();
  await providerPage.close();
  return text;
}

test('connects a provider by an API key, and a bot without a model then answers with it', async ({
  page,
  engine,
  model,
}) => {
  await page.goto(engine.url);
  await page.locator('[data-r18-sb-row]', { hasText: 'Mira' }).click();
  await expect(page.getByLabel(/^Message for Mira/)).toBeEnabled();
  // Gives the first bot a model and then signs its server out. The bot is left with a selection
  // that it cannot use, which is the state that the new connection has to repair.
  const server = { displayName: 'Old server', url: model.url };
  const { instanceId } = await sendRequest(engine, 'POST', '/api/instances/openai-compat', server);
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const modelSelection = { instanceId, model: 'small' };
  await sendRequest(engine, 'PATCH', `/api/bots/${bots[0]?.id}`, { modelSelection });
  await sendRequest(engine, 'POST', `/api/instances/${instanceId}/auth/sign-out`, {});

  const settings = await openPage(page);
  // Reads the computed colour, so the comparison holds whichever style rule sets it.
  const getFill = (name: string) =>
    settings
      .getByRole('button', { name, exact: true })
      .evaluate((button) => getComputedStyle(button).backgroundColor);
  // The buttons in the list must not compete with the main one of the page.
  expect(await getFill('Connect: DeepSeek')).not.toBe(await getFill('Connect AI'));
  await settings.getByRole('button', { name: 'Connect: OpenAI' }).click();
  const dialog = page.getByRole('dialog', { name: 'OpenAI' });
  const key = dialog.getByLabel('API key');
  await expect(key).toBeFocused();
  await expectAccessible(page, '.provider-dialog');
  // Typing goes to the focused element, so this also depends on the dialog having put the focus in
  // the key field.
  await page.keyboard.type('sesame-4711');
  await dialog.getByRole('button', { name: 'Test key' }).click();
  await expect(dialog.getByText('The provider accepted the key.')).toBeVisible();
  await dialog.getByRole('button', { name: 'Save and connect' }).click();
  await expect(dialog).toHaveCount(0);
  await expect(page.getByText('OpenAI connected · bots switched to small')).toBeVisible();
  await expect(settings.getByRole('button', { name: 'Manage: OpenAI' })).toBeVisible();
  // The saved key must not remain in the page's markup.
  expect(await page.content()).not.toContain('sesame-4711');

  await page.keyboard.press('Escape');
  await page.locator('[data-r18-sb-row]', { hasText: 'Tolva' }).click();
  // The reply is set before the message is sent, because the model server may be asked at once.
  model.replies = [{ text: 'Good morning from the new model.' }];
  const field = page.locator('#tolva-composer');
  await field.fill('Good morning');
  await field.press('Enter');
  await expect(page.locator('.message--assistant').last()).toContainText('from the new model');
  // The last request carried the key typed in the dialog, so the answer came through the new
  // connection and not from the practice bot.
  expect(model.keys.at(-1)).toBe('Bearer sesame-4711');
});

test('an open page shows a model that was connected elsewhere', async ({ page, engine, model }) => {
  await page.goto(engine.url);
  const advice = page.getByText('A practice bot answers for now');
  await expect(advice).toBeVisible();
  const server = { displayName: 'Mine', url: model.url };
  // The page is already open and is not reloaded, so it has to learn of the new server while it
  // runs.
  await sendRequest(engine, 'POST', '/api/instances/openai-compat', server);
  await expect(page.getByRole('button', { name: /^Model: .* Change$/ })).toHaveText('small');
  await expect(advice).toHaveCount(0);
  await expect(page.getByText('is not available right now')).toHaveCount(0);
});

test('a page also shows a model that was connected before its event stream opened', async ({
  page,
  engine,
  model,
}) => {
  // Keeps the page's event stream waiting until `openStream` is called.
  const openStream = await holdRequests(page, '**/api/events?*');
  const loading = page.waitForResponse('**/api/instances');
  await page.goto(engine.url);
  // Waits for the whole body of the list, not just its headers. The order is the point of the
  // test: the page reads the list, then the server is added, and then the stream opens. A page
  // that relied on its first list would keep showing the practice bot.
  await (await loading).finished();
  const advice = page.getByText('A practice bot answers for now');
  await expect(advice).toBeVisible();
  const server = { displayName: 'Mine', url: model.url };
  await sendRequest(engine, 'POST', '/api/instances/openai-compat', server);
  openStream();
  await expect(page.getByRole('button', { name: /^Model: .* Change$/ })).toHaveText('small');
  await expect(advice).toHaveCount(0);
});

test('a subscription sign-in accepts the long code, but not the short one from the e-mail', async ({
  page,
  engine,
}) => {
  await engine.control({ do: 'agents' });
  await page.goto(engine.url);
  const settings = await openPage(page);
  await settings.getByRole('button', { name: 'Connect: Claude', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'Claude' });
  await dialog.getByRole('button', { name: 'Start sign-in' }).click();
  // The whole text of the provider's page is the code to paste.
  const code = await readProviderPage(page, dialog);
  const field = dialog.getByLabel('Confirmation code');
  const confirm = dialog.getByRole('button', { name: 'Confirm sign-in' });
  // Six digits look like the code from the e-mail, so the dialog explains the mistake and does not
  // let the user send it.
  await field.fill('482913');
  await expect(dialog.getByText('This looks like the emailed code')).toBeVisible();
  await expect(confirm).toBeDisabled();
  // This value has an acceptable form, so it can be sent, and the refusal comes after the
  // confirmation. The field is emptied then, and the right code has to be entered anew.
  await field.fill('a-wrong-code#state');
  await confirm.click();
  await expect(dialog.getByRole('alert')).toContainText('does not know this code');
  await expect(field).toHaveValue('');
  await field.fill(code);
  await confirm.click();
  await expect(dialog.getByText('Connection confirmed')).toBeVisible();
  await expect(dialog.getByText('Ready to work')).toBeVisible();
  // "Close" is enabled only when the bot has changed to its first model.
  await expect(dialog.getByRole('button', { name: 'Close' })).toBeEnabled();
  await page.keyboard.press('Escape');
  await expect(dialog).toHaveCount(0);
  await expect(settings.getByRole('button', { name: 'Manage: Claude' })).toBeVisible();
});

test('connects providers by code, terminal and return address, and adds a second account', async ({
  page,
  engine,
}) => {
  await engine.control({ do: 'agents', signIn: 'terminal' });
  await page.goto(engine.url);
  const settings = await openPage(page, { isAdvanced: true });
  // The exact button name keeps "Claude" from matching a longer provider name. The dialog is found
  // by a part of its name.
  const open = async (name: string) => {
    await settings.getByRole('button', { name: `Connect: ${name}`, exact: true }).click();
    return page.getByRole('dialog', { name });
  };
  // Finishes one sign-in before the next one starts. The click waits until "Close" is enabled.
  const closeWhenReady = async (dialog: Locator) => {
    await expect(dialog.getByText('Ready to work')).toBeVisible();
    await dialog.getByRole('button', { name: 'Close' }).click();
  };

  const byCode = await open('ChatGPT / Codex');
  await byCode.getByRole('button', { name: 'Start sign-in' }).click();
  await expect(byCode.getByText('Code for the provider page')).toBeVisible();
  // The returned text is not needed, as the code goes from the dialog to the provider here.
  // Opening the page is the step that counts.
  await readProviderPage(page, byCode);
  await closeWhenReady(byCode);

  const byTerminal = await open('Claude');
  await byTerminal.getByRole('button', { name: 'Open Terminal to sign in' }).click();
  await closeWhenReady(byTerminal);

  const byAddress = await open('Antigravity');
  await byAddress.getByRole('button', { name: 'Install Antigravity' }).click();
  // Matches any progress, such as "Downloaded 12 of 90 MB", since the amount at the time of the
  // look is not fixed.
  await expect(byAddress.getByText(/Downloaded \d+ of 90 MB/)).toBeVisible();
  await byAddress.getByRole('button', { name: 'Start sign-in' }).click();
  // This provider's page shows an address instead of a code, and the user carries it back to the
  // dialog.
  const address = await readProviderPage(page, byAddress);
  await byAddress.getByLabel('Return address after sign-in').fill(address);
  await byAddress.getByRole('button', { name: 'Confirm sign-in' }).click();
  await closeWhenReady(byAddress);

  await settings.getByRole('button', { name: 'Add account' }).click();
  const adding = page.getByRole('dialog', { name: 'Add account' });
  await adding.getByLabel('Provider').selectOption('ChatGPT / Codex');
  await adding.getByRole('button', { name: 'Create and sign in' }).click();
  // The number 2 follows from the ChatGPT account that was connected earlier in this test, so this
  // part depends on the first one.
  await expect(page.getByRole('dialog', { name: 'ChatGPT #2' })).toBeVisible();
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 700 }, isMobile: true, hasTouch: true });

  test('shows the error of an unreachable server above the buttons', async ({
    page,
    engine,
    model,
  }) => {
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Connect AI' }).tap();
    await page.getByRole('button', { name: 'Add server / API' }).tap();
    const dialog = page.getByRole('dialog', { name: 'Add a real endpoint' });
    const address = dialog.getByLabel('API address');
    await expectAccessible(page, '.provider-dialog');
    // Nothing is expected to listen on port 1 of the local machine, so the connection fails
    // without leaving it.
    await address.fill('http://127.0.0.1:1/v1');
    const add = dialog.getByRole('button', { name: 'Add server' });
    await add.tap();
    const reason = dialog.getByRole('alert');
    await expect(reason).toHaveText(/^Nothing answers at this address/);
    // The buttons cover the end of the form, so the error must scroll to a place above them.
    await expect
      .poll(async () => {
        // Compares the lower edge of the error with the upper edge of the button. An error at 400
        // with a height of 40 ends at 440, which passes for a button at 450 and fails for one at
        // 430. While either box is null the result is not `true`, and the poll goes on.
        const [above, below] = [await reason.boundingBox(), await add.boundingBox()];
        return above && below && above.y + above.height <= below.y;
      })
      .toBe(true);
    // The dialog stays open after the error, so correcting the address is enough to try again.
    await address.fill(model.url);
    await add.tap();
    await expect(page.getByText('Server added.')).toBeVisible();
    await expect(dialog).toHaveCount(0);
  });
});

test('adds a server with its key, changes, disconnects and reconnects it', async ({
  page,
  engine,
  model,
}) => {
  // From here the model server expects this key, which is why "sesame-1" is refused below. It has
  // to be set before the first attempt.
  model.key = 'sesame-4712';
  await page.goto(engine.url);
  const settings = await openPage(page);
  await settings.getByRole('button', { name: 'Add server / API' }).click();
  const adding = page.getByRole('dialog', { name: 'Add a real endpoint' });
  await adding.getByLabel('Server type').selectOption('OpenAI-compatible');
  await adding.getByLabel('API address').fill(model.url);
  await adding.getByLabel('API key').fill('sesame-1');
  await adding.getByRole('button', { name: 'Add server' }).click();
  await expect(adding.getByRole('alert')).toHaveText('The server does not accept this key.');
  await adding.getByLabel('API key').fill('sesame-4712');
  await adding.getByRole('button', { name: 'Add server' }).click();
  await expect(page.getByText('Server added.')).toBeVisible();

  // Opens the settings directly at the server list through the event that the client listens for
  // on `window`.
  await page.evaluate(() => {
    const detail = { tab: 'servers' };
    window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail }));
  });
  const servers = page.getByRole('tabpanel', { name: 'Your servers' });
  // Found by its attribute and not by its name, so the same locator still works after the server
  // is renamed to "Cellar".
  const card = servers.locator('[data-r19j-server]');
  await card.getByText('My server').click();
  await card.getByLabel('Name', { exact: true }).fill('Cellar');
  await card.getByRole('button', { name: 'Save name' }).click();
  await expect(card.getByText('Name saved.')).toBeVisible();
  await card.getByLabel('Send my own headers').check();
  await card.getByRole('button', { name: 'Add header' }).click();
  await card.getByLabel('Header name').fill('X-Team');
  await card.getByLabel('Secret').check();
  await card.getByLabel('Value').fill('blue-4713');
  await card.getByRole('button', { name: 'Save headers' }).click();
  await expect(card.getByText('Headers saved.')).toBeVisible();
  await expectAccessible(page, '[data-r19j-servers]');
  // The new list leaves out "small", the model in use, so saving it is refused with an alert.
  await card.getByLabel('Models (one per line)').fill('large');
  await card.getByRole('button', { name: 'Save models' }).click();
  await expect(card.getByRole('alert')).toContainText('the default model');
  // Looks for the ends of the API key and of the secret header value. The engine's answer may
  // contain neither of them.
  expect(JSON.stringify(await engine.read('/api/instances'))).not.toMatch(/4712|4713/);

  await card.getByRole('button', { name: 'Disconnect' }).click();
  await card.getByRole('button', { name: 'Yes, disconnect' }).click();
  await expect(card).toHaveCount(0);
  await page.keyboard.press('Escape');

  // The bot keeps its selection when the server is disconnected, so the page can name the missing
  // model and offer to reconnect it.
  await expect(page.getByText('“small” is not available right now')).toBeVisible();
  await page.getByRole('button', { name: 'Reconnect' }).click();
  const dialog = page.getByRole('dialog', { name: 'Cellar' });
  // Disconnecting gives up the key, so it is entered again, while the name "Cellar" has been kept.
  await dialog.getByLabel('API key').fill('sesame-4712');
  await dialog.getByRole('button', { name: 'Save and connect' }).click();
  await expect(dialog).toHaveCount(0);
  await page.keyboard.press('Escape');
  model.replies = [{ text: 'Back in the cellar.' }];
  await page.locator('#tolva-composer').fill('Are you there?');
  await page.locator('#tolva-composer').press('Enter');
  await expect(page.locator('.message--assistant').last()).toContainText('Back in the cellar.');
});
