/*
 * Runs two browser tests against a simulated HTTP provider of speech and pictures. The `maker`
 * fixture starts that provider, and `engineEnv` depends on it, so its address is known before the
 * engine's settings are made. The tests enter keys on the settings pages, use the provider from
 * the chat, and then look into `maker.requests` to see what was asked of it.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { toWav } from '../local-engine/integrations/models/textToSpeech/wav';
import { drawLandscape } from '../local-engine/integrations/simulated/landscapeImage';
import { expect, type TestEngine, test as withEngine } from './engine';
import { expectAccessible } from './expectAccessible';

interface MediaProvider {
  url: string;
  /** The requests that the provider has received. */
  requests: Record<string, unknown>[];
}

/**
 * Simulates a provider of speech and pictures. Its files can be played and shown by the browser.
 */
const test = withEngine.extend<{ maker: MediaProvider }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  maker: async ({}, use) => {
    // The server callback fills this same array while the test runs, so a test sees what has
    // arrived up to that moment.
    const requests: MediaProvider['requests'] = [];
    const picture = Buffer.from(await drawLandscape(7)).toString('base64');
    const server: Server = createServer(async (request, response) => {
      let text = '';
      for await (const piece of request) text += piece;
      // Requests without a body, such as the one for the model list, are not recorded, because
      // `JSON.parse` would throw on an empty text. The others are recorded before they are
      // answered.
      if (text) requests.push(JSON.parse(text));
      if (request.url === '/audio/speech') {
        response.setHeader('content-type', 'audio/wav');
        // The sound is 320,000 zero bytes, so it is silent. It has to play long enough for the
        // tests to find and press the Stop button.
        return response.end(toWav(new Uint8Array(16_000 * 20), 8000));
      }
      // Any path other than the two named ones gets the picture. The model id here is the one that
      // the second test selects in the settings.
      const data = request.url === '/models' ? [{ id: 'gpt-image-2' }] : [{ b64_json: picture }];
      response.setHeader('content-type', 'application/json');
      response.end(JSON.stringify({ data }));
    });
    // Port 0 lets the system choose a free port, so tests that run in parallel do not collide. The
    // address can be read only once the server listens.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    await use({ url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests });
    // `close` alone leaves active connections open, and these would keep the server running after
    // the test.
    server.closeAllConnections();
    server.close();
  },
  engineEnv: async ({ maker }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: maker.url }),
});

/**
 * Also works when the settings were changed before, because `check` leaves a switch alone that is
 * already on. The returned locator is evaluated anew at each use.
 */
async function openPage(page: Page, name: string) {
  await page.getByRole('button', { name: 'Open settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.getByRole('button', { name: 'All settings' }).click();
  await settings.getByRole('switch', { name: 'Advanced mode' }).check();
  await settings.getByRole('button', { name }).click();
  return page.getByRole('tabpanel');
}

async function open(page: Page, { url }: TestEngine) {
  await page.goto(url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

async function sendMessage(page: Page, text: string) {
  await page.locator('#tolva-composer').fill(text);
  await page.locator('#tolva-composer').press('Enter');
}

test('connects a voice service, plays a sample and reads answers aloud', async ({
  page,
  engine,
  maker,
}) => {
  await open(page, engine);
  let voice = await openPage(page, 'Voice and calls');
  await voice.getByLabel('Provider').selectOption('OpenAI');
  const key = voice.getByLabel('OpenAI API key');
  await key.fill('sk-voice-4711');
  await voice.getByRole('checkbox', { name: 'Speak every response' }).check();
  await voice.getByRole('button', { name: 'Save voice' }).click();
  await expect(voice.getByText('OpenAI key saved.')).toBeVisible();
  await expect(key).toHaveValue('');
  await voice.getByRole('button', { name: 'Listen' }).click();
  await expect(voice.getByRole('button', { name: 'Stop' })).toBeVisible();
  expect(maker.requests.at(-1)).toMatchObject({
    input: 'Hi! This is how my voice sounds.',
    voice: 'marin',
  });
  await voice.getByRole('button', { name: 'Stop' }).click();
  // `check` would fail if the box did not change at once. A click followed by the repeated check
  // below also allows a later change.
  await voice.getByRole('checkbox', { name: "Read the bot's replies aloud" }).click();
  await expect(voice.getByRole('checkbox', { name: "Read the bot's replies" })).toBeChecked();
  await expectAccessible(page, '.settings-panel');
  // The serialized page has attributes and texts but not what is typed into a field, which is why
  // the emptied field is checked separately above.
  expect(await page.content()).not.toContain('sk-voice-4711');

  await page.reload();
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  // Answers are read aloud only if they arrive after this element has loaded.
  await page.locator('[aria-live][data-find590-skip]').waitFor({ state: 'attached' });
  await sendMessage(page, 'A lighthouse');
  // Nobody has pressed Listen here, so this button proves that reading began by itself. `exact`
  // keeps it apart from "Stop: voice-note.wav".
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  const answer = page.locator('.message--assistant').last();
  await answer.getByRole('button', { name: 'Listen: voice-note.wav' }).click();
  await answer.getByRole('button', { name: 'Stop: voice-note.wav' }).click();

  voice = await openPage(page, 'Voice and calls');
  // The option was selected by its label, "OpenAI", while this compares its value, "openai". After
  // the reload it can no longer come from the earlier form.
  await expect(voice.getByLabel('Provider')).toHaveValue('openai');
  await expect(key).toHaveAttribute('placeholder', /^Key saved/);
});

test('a bot draws a picture with a connected model only after approval', async ({
  page,
  engine,
  maker,
}) => {
  const model = await TestModel.start();
  const send = async (method: string, path: string, body: object) => {
    const headers = { 'content-type': 'application/json' };
    const answer = await engine.fetch(path, { method, headers, body: JSON.stringify(body) });
    return answer.json();
  };
  const server = { displayName: 'Gateway', url: model.url };
  const { instanceId } = await send('POST', '/api/instances/openai-compat', server);
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const modelSelection = { instanceId, model: 'small' };
  // The bot has to use the scripted model before the chat starts, because `model.replies` decides
  // below when it asks for a picture.
  await send('PATCH', `/api/bots/${bots[0]?.id}`, { modelSelection });

  await open(page, engine);
  const helpers = await openPage(page, 'Helpers and images');
  await helpers.getByLabel('Separate OpenAI key for images').fill('sk-image-4711');
  await helpers.getByRole('button', { name: 'Save key' }).first().click();
  // This option is built from the provider's model list, so `selectOption` may have to wait until
  // the page has received it.
  await helpers.getByLabel('Primary model').selectOption('OpenAI · gpt-image-2');
  await helpers.getByRole('button', { name: 'Save selection' }).click();
  await helpers.getByRole('button', { name: 'Check', exact: true }).first().click();
  await expect(helpers.getByText('Images work.')).toBeVisible();
  await expectAccessible(page, '.settings-panel');
  await page.reload();

  const prompt = 'Hills at sunrise';
  const call = { name: 'generate_image', arguments: JSON.stringify({ prompt }) };
  // The first reply makes the bot call the tool. The second one is its text after the tool has
  // returned.
  model.replies = [{ calls: [call] }, { text: 'There they are.' }];
  await sendMessage(page, 'Draw me some hills');
  await expect(page.getByText('Create a picture with gpt-image-2?')).toBeVisible();
  // The question is already visible here, so an empty list shows that the provider was not asked
  // before the approval. Filtering by the prompt leaves out requests that the settings page
  // caused.
  expect(maker.requests.filter((one) => one.prompt === prompt)).toEqual([]);
  await page
    .getByRole('button', { name: /^Allow/ })
    .first()
    .click();
  await expect(page.locator('.message--assistant').last()).toContainText('There they are.');
  await expect(page.getByRole('img', { name: 'picture.png' })).toBeVisible();
  expect(maker.requests.filter((one) => one.prompt === prompt)).toHaveLength(1);
  await model.stop();
});
