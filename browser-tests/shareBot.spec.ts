/*
 * Checks how an owner lends a bot through the share sheet and what the guest then gets, up to the
 * end of the access. Owner and guest work in separate browser contexts against one engine, while
 * test models return prepared replies, so that spending can be calculated exactly. The model
 * fixture connects a model before the tests that ask for it, and the phone tests run without one.
 * Entries created in the sheet are checked again in the list of codes, so both views must agree.
 */
import type { Locator, Page } from '@playwright/test';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { getStableBoxes } from './boundingBoxes';
import { connectModel } from './connectModel';
import { test as base, expect } from './engine';
import { expectAccessible } from './expectAccessible';
import { GUEST_HOST, openAsGuest } from './guest';

const test = base.extend<{ model: TestModel }>({
  // Fixtures start only for tests that name them. The part after use() is the teardown and runs
  // even when the test has failed, so the model server does not outlive its test.
  model: async ({ engine }, use) => {
    const model = await connectModel(engine, 'Maker');
    await use(model);
    await model.stop();
  },
  engineEnv: { TOLVA_PACE: 'fast', TOLVA_HOSTS: GUEST_HOST },
  permissions: ['clipboard-read', 'clipboard-write'],
});

async function openShareSheet(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: 'Share thread' }).click();
  const sheet = page.getByRole('dialog', { name: 'Share bot Tolva' });
  // The four radios are the presets. Waiting for them makes sure that the sheet is filled before a
  // test chooses one.
  await expect(sheet.getByRole('radio')).toHaveCount(4);
  return sheet;
}

/** Opens the sheet with its event, because on a phone the button is inside a menu. */
async function openByEvent(page: Page, detail: object): Promise<Locator> {
  const sheet = page.getByRole('dialog', { name: 'Share bot Tolva' });
  // An event sent before the workspace listens would be lost without an error, so the enabled
  // composer serves as the sign that it is ready.
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.evaluate(
    (asked) => window.dispatchEvent(new CustomEvent('tolva:r19', { detail: asked })),
    detail,
  );
  await expect(sheet).toBeVisible();
  return sheet;
}

async function sendMessage(page: Page, text: string): Promise<void> {
  const field = page.locator('#tolva-composer');
  await field.fill(text);
  await field.press('Enter');
}

test('an owner lends a bot, sees its usage, pauses it and revokes the access', async ({
  browser,
  engine,
  model,
  page,
}) => {
  // A second model is connected from the start, so that the owner can move the guest to it later.
  // It is not a fixture, so the test has to stop it by itself.
  const other = await connectModel(engine, 'Second one');
  await page.goto(engine.url);
  const sheet = await openShareSheet(page);
  const create = sheet.getByRole('button', { name: 'Create and copy link' });
  await expect(create).toBeDisabled();
  await sheet.getByRole('radio', { name: /^Client/ }).click();
  await sheet.getByLabel('Subscription', { exact: true }).selectOption('Maker');
  await sheet.getByRole('button', { name: 'Check that this subscription answers' }).click();
  await expect(sheet.getByText('Works', { exact: true })).toBeVisible();
  await sheet.getByText('Custom', { exact: true }).click();
  // Zero is a valid number but no valid limit: it must show the message and keep the button
  // disabled.
  await sheet.getByLabel('Custom limit, million tokens').fill('0');
  await expect(sheet.getByText('Enter a number of millions greater than 0')).toBeVisible();
  await expect(create).toBeDisabled();
  // The comma is accepted as a decimal sign. 0,002 million are 2,000 tokens, which the sheet shows
  // as "2K" after the link is created.
  await sheet.getByLabel('Custom limit, million tokens').fill('0,002');
  await sheet.getByLabel('Your name for the guest').fill('Anna');
  await expectAccessible(page, '.r18-sheet');
  await create.click();
  await expect(sheet.getByText('Limit: 2K tokens')).toBeVisible();
  await expect(sheet.getByRole('button', { name: 'Copy again' })).toBeVisible();
  const readCopied = () => page.evaluate(() => navigator.clipboard.readText());
  // The clipboard is filled some time after the click, so it is polled until it holds an
  // invitation link.
  await expect.poll(readCopied).toContain('/i/');
  const link = await readCopied();

  const guest = await openAsGuest(browser, engine);
  // The guest opens the link under another host name, the one handed to the engine in TOLVA_HOSTS,
  // as somebody outside this computer would.
  await guest.goto(link.replace('127.0.0.1', GUEST_HOST));
  const invitation = guest.getByRole('dialog', { name: 'Invitation' });
  await expect(invitation).toContainText('Invited by Anna');
  await invitation.getByRole('button', { name: 'Add bot' }).click();
  await invitation.getByRole('button', { name: 'Open bot' }).click();
  await expect(invitation).toHaveCount(0);
  // The reply must be queued before the guest writes. Its usage is 900 + 100 = 1,000 tokens, so
  // the owner's list has to show "spent 1K / 2K tokens" further down.
  model.replies.push({
    text: 'Good to meet you.',
    usage: { prompt_tokens: 900, completion_tokens: 100 },
  });
  await sendMessage(guest, 'Hello');
  await expect(guest.getByRole('paragraph').filter({ hasText: 'Good to meet you.' })).toBeVisible();

  await sheet.getByRole('button', { name: 'Open “Codes & access”' }).click();
  const consoleSheet = page.getByRole('dialog', { name: 'Codes & access' });
  const row = consoleSheet.locator('[data-r19-code-row]');
  await expect(row).toContainText('spent 1K / 2K tokens');
  await row.getByRole('button', { name: 'Pause' }).click();
  await expect(row.getByRole('button', { name: 'Continue' })).toBeVisible();
  await expect(page.getByText('Access paused')).toBeVisible();
  await expect(row.getByText('Pause', { exact: true })).toBeVisible();
  // The guest has neither reloaded nor written anything, so the pause must reach the open page by
  // itself.
  await expect(guest.getByText(/paused/i).first()).toBeVisible();
  await row.getByRole('button', { name: 'Continue' }).click();
  await expect(guest.getByText('The bot answers again.')).toBeVisible();
  await expect(row.getByRole('button', { name: 'Pause' })).toBeVisible();

  await row.getByRole('button', { name: 'Change model' }).click();
  await expect(row.getByRole('radio', { name: 'Maker' })).toBeChecked();
  await row.getByRole('radio', { name: 'Second one' }).click();
  await expect(page.getByText('Model changed')).toBeVisible();
  // Only the second model has this reply, so its text in the guest's chat proves that the change
  // took effect for the existing access.
  other.replies.push({ text: 'Somebody else.' });
  await sendMessage(guest, 'Who are you now?');
  await expect(guest.getByText('Somebody else.').first()).toBeVisible();
  await other.stop();

  const until = /until \d\d\/\d\d/;
  // Keeps the old end as text, with its two pairs of digits. A date 30 days later never has the
  // same day and month, so the old text must vanish from the row.
  const before = until.exec(await row.innerText())?.[0] ?? '';
  await row.getByRole('button', { name: '+30d' }).click();
  await expect(page.getByText('Access extended by 30 days')).toBeVisible();
  await expect(row).not.toContainText(before);
  await expectAccessible(page, '.r18-sheet');

  await row.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Revoke access' }).click();
  // The menu entry alone does not revoke anything yet; the row asks for a second click.
  await row.getByRole('button', { name: 'Revoke', exact: true }).click();
  await expect(row).toContainText('Revoked');
  // Revoking is final: the row stays as a record, but offers no action to bring the access back.
  await expect(row.getByRole('button')).toHaveCount(0);
  await guest.context().close();
});

/** The text that the owner's list shows for each preset with its default settings. */
const expectedRows = {
  Family: ['Family', 'spent $0'],
  'Small office': ['Office', 'spent $0 / $20'],
  Client: ['Client', 'spent $0 / $10 · until'],
  'Public rental': ['Rental', 'spent $0 / $15 · until'],
};

// The model is requested only so that its fixture connects it; without that, no subscription could
// be chosen. The test never calls it, hence the underscore.
test('saves each lending preset as chosen, for a subscription and for the shared pool', async ({
  engine,
  model: _,
  page,
}) => {
  await engine.control({ do: 'starter', allowance: { limits: {} } });
  // "Protect my subscription" stops the guest at a share of the owner's cap, so the owner needs a
  // cap.
  const caps = { stops: 'unattended', server: { monthlyTokens: 9_000_000 }, bots: {} };
  // The cap has to be in place before the workspace loads and the slider for the owner's share is
  // expected.
  await page.request.put(`${engine.url}/api/usage/caps`, { data: caps });
  await page.goto(engine.url);
  const sheet = await openShareSheet(page);
  await sheet.getByRole('radio', { name: /^Family/ }).click();
  await expect(sheet.getByRole('slider', { name: 'Protect my subscription' })).toBeVisible();
  await sheet.getByRole('button', { name: 'Advanced' }).click();
  await sheet.getByRole('switch', { name: 'Apps & tools' }).click();
  await expectAccessible(page, '.r18-sheet');
  for (const route of ['My subscription', 'Tolva shared pool']) {
    for (const preset of Object.keys(expectedRows)) {
      // The name of a radio goes on after the preset's title, so only its beginning is matched.
      await sheet.getByRole('radio', { name: new RegExp(`^${preset}`) }).click();
      // The route is chosen after the preset in each round, so the route named by the loop is the
      // one in force when the link is created.
      await sheet.getByText(route, { exact: true }).click();
      await sheet.getByRole('button', { name: 'Create and copy link' }).click();
      await expect(sheet.getByRole('button', { name: 'Copy again' })).toBeVisible();
    }
  }
  await sheet.getByRole('button', { name: 'Open “Codes & access”' }).click();
  const rows = page.locator('[data-r19-code-row]');
  // Two routes with four presets each make eight entries. The shared pool was used last and
  // therefore fills rows 0 to 3, and the subscription rows 4 to 7.
  await expect(rows).toHaveCount(8);
  // The newest entry comes first.
  const expected = Object.values(expectedRows).reverse();
  // One pass checks both routes of a preset. Reversed, the order is Rental, Office's neighbour
  // Client, Office, Family: Client has index 1, so its dollar amount is in row 1 and its token
  // limit in row 5.
  for (const [index, [badge = '', dollars = '']] of expected.entries()) {
    await expect(rows.nth(index)).toContainText(badge);
    await expect(rows.nth(index)).toContainText(dollars);
    const onSubscription = rows.nth(index + 4);
    await expect(onSubscription).toContainText(badge);
    // On a subscription the presets share one default of 5M tokens, whereas their amounts in the
    // shared pool differ.
    await expect(onSubscription).toContainText(
      'spent 0 / 5M tokens · per month · stop at 70% of quota',
    );
  }
});

test.describe('on a phone', () => {
  // tap() throws an error unless the context has touch, so hasTouch is required here.
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('without a model: shows the reason beside the button until a model is connected', async ({
    page,
    engine,
  }) => {
    await page.goto(engine.url);
    const sheet = await openByEvent(page, { view: 'share' });
    await sheet.getByRole('radio', { name: /^Client/ }).tap();
    const create = sheet.getByRole('button', { name: 'Create and copy link' });
    const reason = sheet.getByRole('status').filter({ hasText: 'Connect a model first' });
    // The reason must be visible without scrolling, as the disabled button alone would not explain
    // itself.
    await expect(reason).toBeInViewport();
    await sheet.getByRole('button', { name: 'AI & Models' }).tap();

    const settings = page.getByRole('dialog', { name: 'Settings' });
    await settings.getByRole('button', { name: 'Add server / API' }).tap();
    // The model is started only now, because the first half of the test depends on there being
    // none.
    const model = await TestModel.start();
    const adding = page.getByRole('dialog', { name: 'Add a real endpoint' });
    await adding.getByLabel('API address').fill(model.url);
    await adding.getByRole('button', { name: 'Add server', exact: true }).tap();
    await expect(adding).toHaveCount(0);
    await settings.getByRole('button', { name: 'Close' }).last().tap();
    await expect(settings).toHaveCount(0);
    // The detour through the settings must not reset the sheet: the preset is still chosen, and
    // the button becomes usable without a reload.
    await expect(sheet.getByRole('radio', { name: /^Client/ })).toBeChecked();
    await expect(reason).toHaveCount(0);
    await expect(create).toBeEnabled();
    await model.stop();
  });

  test('the notice about a copied link does not cover the button', async ({ page, engine }) => {
    await page.goto(engine.url);
    const sheet = await openByEvent(page, { view: 'share', chatUrl: engine.url });
    const copy = sheet.getByRole('button', { name: 'Copy chat link' });
    await copy.tap();
    // Both boxes are taken in one call, so that they describe the same layout.
    const [toast, button] = await getStableBoxes(page.locator('[data-r19-toast]'), copy);
    // The two may touch but not overlap in height. A notice from 700 to 740 above a button that
    // begins at 760 passes, since 740 <= 760; one that ends at 770 fails unless it begins below
    // the button.
    expect(toast.bottom <= button.top || toast.top >= button.bottom).toBe(true);
  });
});
