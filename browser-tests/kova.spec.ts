/*
 * Runs the move of bots from a simulated Kova folder into Tolva through the import pages. A
 * fixture writes the folder, starts an empty engine that points to it and signs the browser in;
 * the tests then change or delete the folder to imitate what happens on the Kova side. Results are
 * checked in the page and also through the engine's API, where routines and the vault can be read
 * directly. The numbers and names that the tests expect follow from the bots, chats and logins in
 * the fixture.
 */
import { rmSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { KovaFolder } from '../local-engine/importing/kova/testing/kovaFolder';
import { test as base, expect, type TestEngine } from './engine';
import { expectAccessible } from './expectAccessible';

/**
 * The logins and the key share this value, so one search at the end of the password test covers
 * them together.
 */
const password = 'correct horse 4711';

/** Simulates a Kova installation on this computer, whose bots have schedules and passwords. */
const test = base.extend<{ kova: KovaFolder }>({
  // The folder has to exist before the engine starts, because its path is passed as a setting.
  // What follows the call of use runs after the test.
  kova: async ({ context, engine }, use) => {
    const delegations = [{ from: 'nova', to: 'iris' }];
    const kova = new KovaFolder(
      {
        atlas: { name: 'Atlas', section: 'Sales', schedules: ['New leads'], said: ['Hello Atlas'] },
        iris: { name: 'Iris', section: 'Support', said: ['Hello Iris'] },
        nova: {
          name: 'Nova',
          section: 'Sales',
          schedules: ['Morning mail'],
          said: ['Which deals are open?', 'Three of them.'],
          memory: '- Anna likes short answers\n- The fair is in May',
        },
      },
      { delegations },
    );
    // The first login and the key belong to bots that the tests move, and the second login belongs
    // to Iris, who stays behind. The password test relies on this split.
    kova.fillVault(
      [
        { id: 'l1', site: 'shop.example', username: 'anna', bots: ['nova'], value: { password } },
        { id: 'l2', site: 'bank.example', username: 'anna', bots: ['iris'], value: { password } },
      ],
      [{ id: 's1', name: 'CRM', bots: ['nova', 'atlas'], value: password }],
    );
    await engine.startEmpty({ TOLVA_KOVA: kova.path });
    await context.addCookies(engine.ownerState.cookies);
    await use(kova);
    // One test deletes the folder itself, and the force option lets this second deletion pass.
    rmSync(kova.path, { recursive: true, force: true });
  },
});

const hub = (page: Page) => page.getByTestId('seq82-migration-hub');
const clickButton = (page: Page, name: string | RegExp) =>
  hub(page).getByRole('button', { name }).click();
const cutoverPanel = (page: Page, name: string) =>
  page.getByRole('region', { name: `${name} · switching to Tolva` });

interface Routines {
  routines: { name: string; enabled: boolean; nextRunAt: number | null }[];
  runs: { routineName: string }[];
}
const readRoutines = (engine: TestEngine) => engine.read<Routines>('/api/routines');

async function openImportPage(page: Page, url: string): Promise<void> {
  await page.goto(url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.keyboard.press('Control+,');
  const settings = page.getByRole('dialog', { name: 'Settings' });
  // The settings do not open on the list that holds the import row, so the way there leads through
  // the back button.
  await settings.locator('[data-r18-settings-back]').click();
  await settings.locator('[data-r18-row="import-bots"]').click();
}

/** Moves the bots Nova and Atlas through the interface. */
async function moveTwoBots(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^Move from Kova/ }).click();
  // The fixture has three bots, two in Sales and one in Support.
  await expect(hub(page)).toContainText('Found: 3 bots in 2 departments');
  await hub(page).getByRole('radio', { name: 'Selected bots' }).click();
  await hub(page).getByRole('checkbox', { name: /^Nova/ }).check();
  await hub(page)
    .getByRole('checkbox', { name: /^Atlas/ })
    .check();
  await clickButton(page, 'Show what will move');
  // This is the last line of Nova's memory, so the preview has to include the memory.
  await expect(hub(page)).toContainText('The fair is in May');
  await clickButton(page, 'Move: Atlas, Nova');
  // One message comes from Atlas and two from Nova. The one from Iris is not counted, as she was
  // not selected.
  await expect(hub(page)).toContainText('Messages in the archive: 3');
}

test('moves bots from Kova, and runs their schedules only after they are paused there', async ({
  page,
  engine,
  kova,
}) => {
  await openImportPage(page, engine.url);
  await moveTwoBots(page);
  await expectAccessible(page, '[data-testid="seq82-migration-hub"] .seq84-sc');
  const nova = cutoverPanel(page, 'Nova');
  await expect(nova).toContainText('Kova still runs this bot');
  await expect(nova.getByRole('button', { name: 'Turn on work in Tolva' })).toBeDisabled();
  // Each of the two moved bots brings one schedule. Both must arrive switched off, or the same
  // work would run in Kova and in Tolva.
  expect((await readRoutines(engine)).routines.map(({ enabled }) => enabled)).toEqual([
    false,
    false,
  ]);

  // Only Nova is paused, so the panel of Atlas must keep its warning.
  kova.pause(false, { nova: { paused: true } });
  // The event imitates a user who returns to the window after pausing the bot in Kova.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect(nova).toContainText('Kova schedules are paused');
  await expect(cutoverPanel(page, 'Atlas')).toContainText('Kova still runs this bot');
  await nova.getByRole('button', { name: 'Turn on in Tolva' }).click();
  await expect(nova).toContainText('On in Tolva · schedules started: 1');

  const planned = (await readRoutines(engine)).routines.find(({ enabled }) => enabled);
  expect(planned?.name).toBe('Morning mail');
  // The distance is measured from the test's own clock, plus one second to pass the planned
  // moment: a run due in 60,000 ms needs an advance of 61,000.
  await engine.control({ do: 'advance', ms: (planned?.nextRunAt ?? 0) - Date.now() + 1000 });
  // The full list is compared, so a run of the schedule of Atlas, which is still off, would fail
  // here.
  await expect
    .poll(async () => (await readRoutines(engine)).runs.map(({ routineName }) => routineName))
    .toEqual(['Morning mail']);

  // The bot that was not selected can be moved later from this panel.
  await clickButton(page, 'Move teammate');
  // Iris is the one bot left, so she is already chosen.
  await expect(hub(page).getByRole('radio', { name: /^Iris/ })).toBeChecked();
  await expectAccessible(page, '.seq84-kv');
  await clickButton(page, 'Show what will move');
  await clickButton(page, 'Move: Iris');
  await expect(cutoverPanel(page, 'Iris')).toContainText('Bot is ready to use in Tolva');
});

test('brings new messages for all bots, and moves passwords without showing them to the page', async ({
  page,
  engine,
  kova,
}) => {
  // Collects what the page sends and receives. The listeners are attached before the first page
  // load so that early traffic is included.
  const seen: string[] = [];
  page.on('request', (request) => seen.push(request.postData() ?? ''));
  page.on('response', async (response) => {
    if (response.url().includes('/api/') && !response.url().includes('/events')) {
      // A body that can no longer be read counts as empty, so that it does not end the test with
      // an unhandled rejection.
      seen.push(await response.text().catch(() => ''));
    }
  });
  await openImportPage(page, engine.url);
  await moveTwoBots(page);
  await clickButton(page, 'Done');
  kova.writeChat('nova', ['Which deals are open?', 'Three of them.', 'And now?']);
  await page.getByRole('tab', { name: 'Switch centre' }).click();
  const centre = page.getByRole('tabpanel', { name: 'Single switch centre' });
  await centre.getByRole('button', { name: 'Bring new messages for all' }).click();
  // Atlas has one message and Nova now has three. Three of these four came with the move, so only
  // "And now?" is new.
  await expect(centre).toContainText('Done: new 1, updated 0, already here 3. 0 duplicates.');

  await centre.getByRole('button', { name: /^Transfer passwords/ }).click();
  await centre.getByRole('button', { name: 'Show what can be moved' }).click();
  // Entries of moved bots are selected in advance: shop.example through Nova, CRM through Nova and
  // Atlas. The bank login belongs to Iris alone, so it stays unselected.
  await expect(centre.getByRole('checkbox', { name: /shop\.example/ })).toBeChecked();
  await expect(centre.getByRole('checkbox', { name: /CRM/ })).toBeChecked();
  await expect(centre.getByRole('checkbox', { name: /bank\.example/ })).not.toBeChecked();
  await expectAccessible(page, '.seq86-centre');
  await centre.getByRole('button', { name: 'Transfer selected (2) to the Tolva vault' }).click();
  await expect(centre).toContainText(/Moved to the Tolva local vault: 1 logins?, 1 key,/);

  const vault = await engine.read<Record<'logins' | 'secrets', { name: string }[]>>('/api/vault');
  expect([vault.logins, vault.secrets]).toMatchObject([
    [{ name: 'shop.example' }],
    [{ name: 'CRM' }],
  ]);
  seen.push(await page.content());
  seen.push(await page.evaluate(() => JSON.stringify([localStorage, sessionStorage])));
  // Shows that the collection works. If it were empty, the next check would pass without having
  // examined anything.
  expect(seen.join('\n')).toContain('shop.example');
  expect(seen.join('\n')).not.toContain('correct horse');
});

test('without Kova: names the folder that was searched and lists no bots', async ({
  page,
  engine,
  kova,
}) => {
  // The engine already runs with this path, so it now points to a folder that is gone.
  rmSync(kova.path, { recursive: true });
  await openImportPage(page, engine.url);
  await page.getByRole('tab', { name: 'Switch centre' }).click();
  await expect(page.getByRole('tabpanel', { name: 'Single switch centre' })).toContainText(
    `Looked here: ${kova.path}`,
  );
  await page.getByRole('tab', { name: 'Platforms' }).click();
  await page.getByRole('button', { name: /^Move from Kova/ }).click();
  await expect(hub(page).getByRole('alert')).toContainText(kova.path);
  // The alert is awaited first, because an empty list would also be found before the search has
  // ended.
  await expect(hub(page).getByRole('listitem')).toHaveCount(0);
});
