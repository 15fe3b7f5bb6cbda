/*
 * Brings chats, memories, skills and connections of other assistants into the engine through the
 * import window of the client, then checks the result on the page and through the API. The exports
 * are small ZIP archives that are built in memory, or folders on disk. Most tests follow the same
 * path: they load the client, open the window for one platform, hand over a file, look at the
 * preview and confirm it. The preview has to appear before anything is confirmed, because the
 * memories are selected there.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { writeZip } from '../src/migration/testing/writeZip';
import { getCenter } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { holdRequests } from './holdRequests';

const toUpload = (buffer: Uint8Array) => ({
  name: 'export.zip',
  mimeType: 'application/zip',
  buffer: Buffer.from(buffer),
});
/**
 * Writes every content as JSON, whatever the file name says, so callers pass plain objects.
 */
const createZipUpload = (files: Record<string, unknown>) =>
  toUpload(
    writeZip(
      Object.entries(files).map(([name, content]) => ({ name, content: JSON.stringify(content) })),
    ),
  );

/** Creates an export of Claude with its memory and a chat of this many messages. */
const createClaudeExport = (
  messages: number,
  memory = '- Likes green tea\n- Has a cat called Miso',
) =>
  createZipUpload({
    'users.json': [{ uuid: 'u1' }],
    'memories.json': [{ conversations_memory: memory }],
    'conversations.json': [
      {
        uuid: 'c1',
        name: 'Whales',
        chat_messages: Array.from({ length: messages }, (_, index) => ({
          uuid: `m${index}`,
          sender: index % 2 ? 'assistant' : 'human',
          text: `Whale number ${index}`,
          created_at: '2026-03-01T10:00:00Z',
        })),
      },
    ],
  });

/**
 * This export keeps a chat as a tree: nodes refer to each other by `parent` and `children`, and
 * `current_node` names the end of the current branch. The root has no message of its own, so the
 * archive of this chat counts one message.
 */
const chatGptExport = createZipUpload({
  'chat.html': '',
  'conversations.json': [
    {
      id: 'c1',
      title: 'A flat in Lisbon',
      current_node: 'q',
      mapping: {
        root: { id: 'root', children: ['q'] },
        q: {
          id: 'q',
          parent: 'root',
          children: [],
          message: {
            id: 'q',
            author: { role: 'user' },
            create_time: 1_770_000_000,
            content: { parts: ['Remember that I prefer trams'] },
          },
        },
      },
    },
  ],
});

const importsPath = '/api/tolva-migration/imports';
const hub = (page: Page) => page.getByTestId('seq82-migration-hub');
const clickButton = (page: Page, name: string | RegExp) =>
  hub(page).getByRole('button', { name }).click();
/**
 * The text may be just a part of the card, and its case doesn't matter.
 */
const memoryCard = (page: Page, text: string) =>
  hub(page).getByRole('listitem').filter({ hasText: text });
const listBots = async (engine: TestEngine) =>
  (await engine.read<{ bots: { id: string; name: string }[] }>('/api/bots')).bots;

/**
 * The row of the import is reached through the back button of the settings, so that button is
 * pressed first.
 */
async function openImportPage(page: Page): Promise<void> {
  await page.keyboard.press('Control+,');
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.locator('[data-r18-settings-back]').click();
  await settings.locator('[data-r18-row="import"]').click();
}

/**
 * Opens the window by an event instead of the settings. The client must be running to hear it,
 * which is why the tests first wait until the composer is enabled.
 */
async function openHub(page: Page, platform: RegExp): Promise<void> {
  await page.evaluate(() => window.dispatchEvent(new CustomEvent('tolva:migration-hub')));
  await clickButton(page, platform);
}

const chooseFile = (page: Page, file: ReturnType<typeof createZipUpload>) =>
  hub(page).locator('input[type="file"]').setInputFiles(file);

test('imports an agent from its export with the memories that the user selected', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openImportPage(page);
  await page.getByRole('button', { name: 'Bring over an agent' }).click();
  await clickButton(page, /^Claude/);

  // A drop event needs a `DataTransfer` that was created inside the page. The archive therefore
  // travels there as a list of numbers and becomes a file again.
  const data = await page.evaluateHandle(
    (bytes) => {
      const transfer = new DataTransfer();
      transfer.items.add(new File([new Uint8Array(bytes)], 'export.zip'));
      return transfer;
    },
    [...createClaudeExport(4).buffer],
  );
  await hub(page).getByText('Drop the Claude export here').dispatchEvent('drop', {
    dataTransfer: data,
  });
  // The export has two memories. Switching this one off gives the "saved: 1 · switched off: 1" of
  // the report.
  await memoryCard(page, 'Has a cat').getByRole('switch').click();
  await clickButton(page, 'Bring over Claude');
  await expect(hub(page)).toContainText('Memory notes saved: 1 · switched off: 1');
  await expect(hub(page)).toContainText('Messages in the archive: 4');

  await clickButton(page, 'Open the agent');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page.locator('#tolva-composer')).toHaveAttribute('placeholder', /Claude/);
  const bot = (await listBots(engine)).find(({ name }) => name === 'Claude');
  const memory = await engine.read<{ text: string }>(`/api/bots/${bot?.id}/memory`);
  expect(memory.text).toContain('Likes green tea');
  expect(memory.text).not.toContain('Miso');

  await page.keyboard.press('Control+k');
  // The four messages are numbered from 0, so "number 3" finds the last one.
  await page.keyboard.type('number 3');
  await page.getByRole('dialog').getByText('Whale number 3').click();
  await expect(page.getByText('This chat was brought over from Claude')).toBeVisible();
  await expect(page.getByRole('button', { name: /^Copy message/ }).first()).toBeAttached();
  // An imported chat can be copied from but not continued or changed. The copy button is awaited
  // first, as a count of 0 would also hold before the messages appear.
  await expect(page.getByRole('button', { name: /^(Regenerate|Reply|Edit)/ })).toHaveCount(0);
});

test('search finds an imported project document among the skills of its bot', async ({
  page,
  engine,
}) => {
  const docs = [{ filename: 'Price list.md', content: 'Rye bread costs 4.20' }];
  const project = { uuid: 'p', name: 'Bakery', docs };
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openHub(page, /^Claude/);
  await chooseFile(
    page,
    createZipUpload({ 'users.json': [{ uuid: 'u' }], 'projects.json': [project] }),
  );
  await clickButton(page, /^Bring over/);
  await clickButton(page, 'Done');
  await page.keyboard.press('Control+k');
  await page.keyboard.type('rye bread');
  // The search result names the skill "price-list", whereas the list of skills shows the original
  // file name.
  await page.getByRole('option', { name: /price-list/ }).click();
  const skill = page.getByRole('listitem').filter({ hasText: 'Price list.md' });
  // The button offers to enable the skill, so an imported document starts switched off.
  await expect(skill.getByRole('button', { name: /^Enable/ })).toBeVisible();
});

test('recognises an unpacked export that is dropped on the settings as a folder', async ({
  page,
  context,
  engine,
}) => {
  const folder = mkdtempSync(join(tmpdir(), 'export-'));
  mkdirSync(join(folder, 'data'));
  const chat = {
    uuid: 'c',
    chat_messages: [{ uuid: 'm', sender: 'human', text: 'My name is Ada' }],
  };
  writeFileSync(join(folder, 'data/conversations.json'), JSON.stringify([chat]));
  // A file that is no chat must not keep the folder from being recognised.
  writeFileSync(join(folder, 'data/picture.png'), 'x');
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openImportPage(page);
  const at = await getCenter(page.locator('[data-seq82-entry]'));
  // A drop event made by a script in the page can't carry a folder from the disk. The DevTools
  // protocol takes its path and makes the browser itself perform the drag.
  const mouse = await context.newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files: [folder], dragOperationsMask: 1 };
    await mouse.send('Input.dispatchDragEvent', { type, ...at, data });
  }
  // The folder has no file with memories, so this card can come from the text of the chat alone.
  await expect(memoryCard(page, 'My name is Ada')).toBeVisible();
  await expect(hub(page)).toContainText('Recognised as an archive from Claude / Duet.');
  rmSync(folder, { recursive: true, force: true });
});

test('creates a bot from the answer of another assistant to the copied prompt', async ({
  page,
  context,
  engine,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openHub(page, /^ChatGPT/);
  await clickButton(page, 'Copy the prompt');
  await expect(hub(page).getByRole('button', { name: 'Copied' })).toBeVisible();
  const prompt = await page.evaluate(() => navigator.clipboard.readText());
  // The prompt contains an example of the expected answer. It is cut out from the first to the
  // last brace and filled in, so the test follows the format of the prompt instead of repeating
  // it.
  const expectedFormat = JSON.parse(prompt.slice(prompt.indexOf('{'), prompt.lastIndexOf('}') + 1));
  expectedFormat.bots[0] = {
    ...expectedFormat.bots[0],
    name: 'Iris',
    memories: ['Likes green tea'],
  };

  // An answer without any JSON is refused with an alert, and the text box stays usable for the
  // next try.
  await hub(page).getByRole('textbox').fill('I would rather stay.');
  await clickButton(page, 'Check');
  await expect(hub(page).getByRole('alert')).toBeVisible();
  // Assistants tend to add sentences around the JSON, and these must not get in the way.
  await hub(page)
    .getByRole('textbox')
    .fill(`Of course! ${JSON.stringify(expectedFormat)} Good luck.`);
  await clickButton(page, 'Check');
  await expect(memoryCard(page, 'Likes green tea')).toBeVisible();
  // Going back returns to the step with the text box. The answer must still be there, as it is
  // checked again without being typed again.
  await page.goBack();
  await clickButton(page, 'Check');
  await expect(memoryCard(page, 'Likes green tea')).toBeVisible();
  await clickButton(page, 'Bring over Iris');
  await clickButton(page, 'Done');
  await expect(page.getByRole('button', { name: /Iris/ }).first()).toBeVisible();
});

test('on a phone: shows a progress bar while an export is read', async ({ page, engine }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  // The hold must be in place before the file is chosen. Otherwise the preview could arrive at
  // once and the progress bar would be gone before it is checked.
  const release = await holdRequests(page, '**/api/tolva-migration/preview');
  await openHub(page, /^ChatGPT/);
  await chooseFile(page, chatGptExport);
  await expect(hub(page).getByRole('progressbar')).toBeInViewport();
  release();
  await expect(memoryCard(page, 'I prefer trams')).toBeVisible();
});

test('without the import service: keeps the chats on the device and uploads them later', async ({
  page,
  context,
  engine,
}) => {
  // With the service answering 404, the browser has to read the export itself.
  await context.route('**/api/tolva-migration/**', (route) => route.fulfill({ status: 404 }));
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openHub(page, /^Claude/);
  // The file comes from ChatGPT although the window was opened for Claude: the content decides,
  // not the chosen platform.
  await chooseFile(page, chatGptExport);
  await expect(hub(page)).toContainText('Recognised as an archive from ChatGPT / Dots.');
  await expect(hub(page).locator('[data-seq82-via="browser"]')).toBeVisible();
  await clickButton(page, 'Bring over ChatGPT');
  await expect(hub(page)).toContainText('For now the history is kept on this device.');
  expect((await listBots(engine)).map(({ name }) => name)).toContain('ChatGPT');
  const imports = async () =>
    (await engine.read<{ imports: { messages_in_archive: number }[] }>(importsPath)).imports;
  // The bot exists already, but the engine has no archive for it yet.
  expect(await imports()).toEqual([]);
  await context.unroute('**/api/tolva-migration/**');
  await page.reload();
  // The upload starts by itself some time after the page has loaded, so the list is read
  // repeatedly until the archive is there.
  await expect.poll(imports).toMatchObject([{ bot_name: 'ChatGPT', messages_in_archive: 1 }]);
});

test('importing the same export again adds nothing, and a newer one adds only what is new', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  // Imports one file from start to end. `look` runs while the preview is open, the one moment at
  // which the memory cards can be checked.
  const importFile = async (file: ReturnType<typeof createZipUpload>, look = async () => {}) => {
    await openHub(page, /^Claude/);
    await chooseFile(page, file);
    await expect(hub(page).locator('[data-seq82-passport]')).toBeVisible();
    await look();
    await clickButton(page, 'Bring over Claude');
    await clickButton(page, 'Done');
  };
  const readImports = () =>
    engine.read<{ imports: { messages_in_archive: number }[] }>(importsPath);
  await importFile(createClaudeExport(4));
  const before = await listBots(engine);

  await importFile(createClaudeExport(4), async () => {
    const tea = memoryCard(page, 'Likes green tea');
    await expect(tea).toContainText('Already there');
    // A memory that the bot already has is not selected, so confirming the preview unchanged
    // doesn't save it twice.
    await expect(tea.getByRole('switch')).not.toBeChecked();
  });
  expect((await readImports()).imports).toMatchObject([{ messages_in_archive: 4 }]);

  // The newer export repeats messages m0 to m3 and adds m4 and m5. The archive must therefore grow
  // from 4 to 6 messages, not to 10, and remain a single import.
  await importFile(
    createClaudeExport(6, '- Likes green tea\n- Has a cat called Miso\n- Plays the cello'),
    async () => {
      await expect(memoryCard(page, 'Plays the cello').getByRole('switch')).toBeChecked();
    },
  );
  expect((await readImports()).imports).toMatchObject([{ messages_in_archive: 6 }]);
  // Equal ids in equal order show that the repeated imports went to the existing bot.
  expect((await listBots(engine)).map(({ id }) => id)).toEqual(before.map(({ id }) => id));
});

test('importing again after the bot was deleted creates it with all its memories', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  // Expects both memories to be saved on each run. If something of the deleted bot were still
  // taken into account, the second run would report memories as switched off.
  const importClaude = async () => {
    await openHub(page, /^Claude/);
    await chooseFile(page, createClaudeExport(2));
    await clickButton(page, 'Bring over Claude');
    await expect(hub(page)).toContainText('Memory notes saved: 2 · switched off: 0');
    await clickButton(page, 'Done');
    return (await listBots(engine)).find(({ name }) => name === 'Claude')?.id;
  };
  const first = await importClaude();
  const send = (path: string, method: string, body: object) =>
    page.request.fetch(`${engine.url}/api/${path}`, {
      method,
      headers: { 'x-tolva-delete-confirm': '2-step' },
      data: body,
    });
  await send(`bots/${first}`, 'PATCH', { hidden: true });
  const confirmed = { confirmName: 'Claude', acknowledgedIrreversible: true };
  // The deletion has to succeed, or the second import would find the old bot and the last check
  // would fail for a misleading reason.
  expect((await send(`tolva-bots/${first}/delete-permanently`, 'POST', confirmed)).ok()).toBe(true);
  expect(await importClaude()).not.toBe(first);
});

test('finds skills and MCP servers of other assistants, and imports only what is selected', async ({
  page,
  engine,
}) => {
  // A temporary home folder with one skill and one MCP server replaces the real one, so the counts
  // below don't depend on the computer that runs the test.
  const home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  mkdirSync(join(home, '.claude/skills/tea'), { recursive: true });
  writeFileSync(join(home, '.claude/skills/tea/SKILL.md'), 'Boil water.');
  writeFileSync(
    join(home, '.claude.json'),
    '{"mcpServers":{"docs":{"url":"https://docs.example"}}}',
  );
  await engine.startEmpty({ TOLVA_HOME: home });
  // The cookies are set after the start and before the page loads, so that it opens with the owner
  // signed in.
  await page.context().addCookies(engine.ownerState.cookies);
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openImportPage(page);
  const pressIn = (name: string) => page.getByRole('button', { name }).click();
  await pressIn('Find on this computer');
  await page.getByRole('checkbox', { name: /^Import discovered skills/ }).uncheck();
  await pressIn('Import selected');
  await expect(page.getByText('MCP: 1 added, 0 already present, 0 skipped.')).toBeVisible();
  // The imported server is no longer offered, while the skill that was not selected stays in the
  // list.
  await expect(page.getByText('No new MCP tools found.')).toBeVisible();
  await expect(page.getByRole('listitem').filter({ hasText: 'tea' })).toContainText('Claude Code');
  rmSync(home, { recursive: true, force: true });
});

test('explains why a file cannot be imported, and creates nothing', async ({ page, engine }) => {
  const before = await listBots(engine);
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openHub(page, /^Claude/);
  const name = 'conversations.json';
  // Pairs each sentence with a file that causes it. The first archive is cut after 60 bytes and so
  // loses the directory at its end. The second merely claims a size of 4,000,000,000 bytes, so the
  // limit is tested without a file that large.
  const refused: [RegExp, Uint8Array][] = [
    [/looks damaged/, writeZip([{ name, content: '[]' }]).subarray(0, 60)],
    [/larger than 128 MB/, writeZip([{ name, claims: 4_000_000_000 }])],
    [/files pointing outside it/, writeZip([{ name: '../../evil.json' }])],
    [/has a password/, writeZip([{ name, isLocked: true }])],
    [/No Claude chats/, writeZip([{ name: 'holiday.jpg', content: 'x' }])],
  ];
  for (const [sentence, bytes] of refused) {
    // The files are chosen in the same open window, so each alert has to replace the previous one.
    await chooseFile(page, toUpload(bytes));
    await expect(hub(page).getByRole('alert')).toHaveText(sentence);
  }
  expect(await listBots(engine)).toHaveLength(before.length);
});

test('opens the app setup from the import report, which stays open', async ({ page, engine }) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openHub(page, /^Muse/);
  // The agent refers to its connection by the id "k", which another file of the export resolves to
  // Slack. That is why the setup has to lead to the Slack connector.
  await chooseFile(
    page,
    createZipUpload({
      'manifest.json': { app: 'muse' },
      'agents.json': [{ id: 'a', name: 'Ada', connections: ['k'] }],
      'connections.json': [{ id: 'k', name: 'Slack' }],
      'chats/all.json': [],
    }),
  );
  const window = '[data-testid="seq82-migration-hub"]';
  await expectAccessible(page, `${window} .seq82-cov`);
  await clickButton(page, 'Bring over Ada');
  await expectAccessible(page, `${window} .seq82-done`);
  await clickButton(page, 'Set up in Apps');
  const apps = page.getByRole('dialog', { name: 'Apps and MCP' });
  await expect(apps.locator('[data-connector-id="slack-mcp"]')).toBeInViewport();
  // Escape must close just the window of the apps. The report below it stays and now tells where
  // to go on.
  await page.keyboard.press('Escape');
  await expect(hub(page).getByText('Opened in Apps: finish the setup there.')).toBeInViewport();
});
