/*
 * Sets up automations in the browser and then triggers them from outside the page. One test calls
 * a webhook over HTTP with and without the right secret, the other lets a message arrive at a
 * local mail server. Both then check that a bot has done the task, in the chat or in the engine's
 * list of runs.
 */
import { TestMailServer } from '../local-engine/integrations/mail/testMailServer';
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('a webhook starts a bot only if it is on and is called with its secret', async ({
  page,
  engine,
}) => {
  // The script runs before those of the page at each load, so the mode is already set when the
  // page starts.
  await page.addInitScript(() => localStorage.setItem('tolva-2b-navigation-mode', 'advanced'));
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.getByRole('button', { name: 'Automations', exact: true }).first().click();

  const webhooks = page.locator('[data-auto590-webhooks]');
  await webhooks.getByRole('button', { name: 'New' }).click();
  // The text goes to whichever element has the focus, so the form must focus its name field when
  // it opens.
  await page.keyboard.type('Shop orders');
  await webhooks.getByLabel('What to do when an event arrives').fill('Make a table');
  await webhooks.getByRole('button', { name: 'Create' }).click();
  await webhooks.getByRole('button', { name: 'Show' }).click();
  const shownSecret = await webhooks.locator('[data-auto590-secret] pre').innerText();
  // Takes the run of characters without spaces after each label. The two may stand on separate
  // lines, as `\s+` also matches a line break.
  const [, url = '', secret = ''] = /url: (\S+)\s+secret: (\S+)/.exec(shownSecret) ?? [];
  await expectAccessible(page, '[data-auto590-webhooks]');
  await webhooks.getByRole('button', { name: 'Hide' }).click();
  // Hiding must remove the secret from the document, not merely make it invisible.
  expect(await page.content()).not.toContain(secret);

  // This `fetch` runs in the test process, not in the page, so the call carries no cookies of the
  // browser.
  const call = async (authorization: string) =>
    (await fetch(url, { method: 'POST', headers: { authorization }, body: 'Beans' })).status;
  // The secret is right but the webhook is still off, hence 403 and not 401. This has to be
  // checked before Enable is pressed.
  expect(await call(`Bearer ${secret}`)).toBe(403);
  await webhooks.getByRole('button', { name: 'Enable' }).click();
  await expect(webhooks.getByText('Webhook on')).toBeVisible();
  expect(await call('Bearer guessed')).toBe(401);
  expect(await call(`Bearer ${secret}`)).toBe(202);

  const navigator = page.getByRole('complementary', { name: 'Threads for bot Tolva' });
  // The count of 1 shows that the two refused calls have started no thread.
  await navigator.getByRole('button', { name: /^Automations\s*1$/ }).click();
  await navigator.getByRole('button', { name: 'Shop orders' }).click();
  await expect(page.locator('.message--user')).toContainText('Make a table');
  await expect(page.locator('.message--assistant').last()).toContainText('bakery');
});

test('a new e-mail starts a bot once the mailbox is connected', async ({ page, engine }) => {
  const mail = new TestMailServer('open sesame');
  await mail.start();
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Automations' }).click();
  const events = page.locator('[data-auto590-apptriggers]');
  await events.getByRole('button', { name: 'New' }).click();
  // The task is entered before the mailbox is connected and not again before Create, so the form
  // must keep it in the meantime.
  await events.getByLabel('What to do when the event happens').fill('Make a table');
  await expect(events.getByText('Not connected: Email, GitHub')).toBeVisible();

  await page.getByRole('button', { name: 'Apps' }).click();
  const row = page.locator('[data-r18-app="other-email"]');
  await row.getByRole('button', { name: /^Connect/ }).click();
  await row.getByRole('textbox', { name: 'Email' }).fill('anna@example.org');
  await row.getByLabel('App password').fill('open sesame');
  await row.getByText('Advanced').click();
  for (const kind of ['IMAP', 'SMTP'] as const) {
    await row.getByLabel(`${kind} host`).fill('127.0.0.1');
    const port = mail.ports[kind === 'IMAP' ? 'imap' : 'smtp'];
    await row.getByLabel(`Port ${kind}`).fill(String(port));
  }
  // `exact` is needed because the name would otherwise match any button whose name contains
  // "Connect".
  await row.getByRole('button', { name: 'Connect', exact: true }).click();
  await expect(page.getByText('anna@example.org is connected.')).toBeVisible();
  await page.keyboard.press('Escape');

  await events.getByLabel('Event', { exact: true }).selectOption('Email · New email');
  await events.getByRole('button', { name: 'Create' }).click();
  await expect(events.getByText('Event automation created')).toBeVisible();
  await expect(events.getByRole('listitem')).toContainText('email · new_email');
  // The message arrives after the automation was created, so it counts as new.
  mail.messageCount += 1;
  // Moves the engine's clock by 61 seconds, just over a minute, without the test having to wait
  // that long.
  await engine.control({ do: 'advance', ms: 61_000 });
  type Runs = { runs: { routineName: string; status: string }[] };
  // The run goes on after the clock was moved, so the list is read repeatedly. `toMatchObject`
  // compares the length of arrays too, so a second run would fail the test.
  await expect
    .poll(() => engine.read<Runs>('/api/routines'))
    .toMatchObject({ runs: [{ routineName: 'Email · New email', status: 'completed' }] });
  mail.stop();
});
