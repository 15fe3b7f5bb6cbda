/*
 * Plays both sides of a bot loan: the owner acts through the engine's HTTP API, and the guest acts
 * in a browser context under another host name. A fixture starts a scripted model before the
 * engine, because the engine's environment contains the model's URL. The tests first create an
 * invite, then redeem its link or code in the browser, and then change the loan on the owner's
 * side while the guest's page stays open. Most expectations therefore wait for the open page to
 * follow a change that it did not make itself.
 */
import type { Locator, Page } from '@playwright/test';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { test as base, expect, type TestEngine } from './engine';
import { expectAccessible } from './expectAccessible';
import { createInvite, GUEST_HOST, openAsGuest, typeEmailAndCode } from './guest';

type Json = Record<string, unknown>;

const test = base.extend<{ model: TestModel }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  model: async ({}, use) => {
    // The fixture has test scope, so replies that one test queues cannot reach the next one. The
    // line after `use` runs when the test has ended, also when it failed.
    const model = await TestModel.start();
    await use(model);
    await model.stop();
  },
  // Asking for `model` here makes Playwright start it first, so its URL is known when the
  // environment is put together.
  engineEnv: async ({ model }, use) =>
    use({ TOLVA_PACE: 'fast', TOLVA_HOSTS: GUEST_HOST, TOLVA_MAKERS: model.url }),
});

/**
 * The status is checked here, with method and path as the message, so callers that only want the
 * effect can ignore the result. The body is read as JSON in every case, so a route used with this
 * helper must answer with JSON. `Answer` is a plain cast and checks nothing at run time.
 */
async function sendAsOwner<Answer = Json>(
  engine: TestEngine,
  method: string,
  path: string,
  body: Json,
) {
  const headers = { 'content-type': 'application/json' };
  const answer = await engine.fetch(path, { method, headers, body: JSON.stringify(body) });
  expect(answer.ok, `${method} ${path}`).toBe(true);
  return (await answer.json()) as Answer;
}

/** Lends the owner's first bot, which runs on a model of the owner. */
async function lendBot(engine: TestEngine, model: TestModel, terms: Json = {}) {
  // The instance must exist before the invite, which refers to it by `sponsor_instance_id`.
  const { instanceId } = await sendAsOwner(engine, 'POST', '/api/instances/openai-compat', {
    displayName: 'Maker',
    url: model.url,
  });
  const { bots } = await engine.read<{ bots: [{ id: string }] }>('/api/bots');
  // `terms` is spread last, so a test replaces single defaults: `{ cap_amount: 200 }` turns the
  // budget of 1000 into 200 and keeps the rest. The default of one redemption matters to the test
  // that expects a second guest to find no seat left.
  const invite = await sendAsOwner<{ invite_id: string; code: string; invite_url: string }>(
    engine,
    'POST',
    '/api/bot-invites',
    {
      sponsor_bot_id: bots[0].id,
      trust_tier: 'client_scoped',
      routing_mode: 'sponsor_subscription',
      sponsor_instance_id: instanceId,
      allowed_model_id: 'small',
      allowed_models: ['small', 'large'],
      provider_label: 'Maker',
      sponsor_display_name: 'Anna',
      history_scope: 'fresh_only',
      cap_unit: 'tokens',
      cap_amount: 1000,
      cap_period: 'total',
      max_redemptions: 1,
      duration_days: 30,
      ...terms,
    },
  );
  // The engine names itself by its IP address in the link. Guests must arrive under `GUEST_HOST`,
  // which is a different origin for the browser and is listed in `TOLVA_HOSTS`.
  const link = invite.invite_url.replace('127.0.0.1', GUEST_HOST);
  return { ...invite, link };
}

/** The sheet covers the chat until the chat of the lent bot has opened. */
async function openLentBot(sheet: Locator): Promise<void> {
  const open = sheet.getByRole('button', { name: 'Open bot' });
  await open.click();
  // The locator is looked up again on each retry, so zero means that the button has left the
  // document. Without this wait, the next step could still meet the sheet instead of the chat.
  await expect(open).toHaveCount(0);
}

test('an invite link opened before the sign-in adds a bot that uses the model of its owner', async ({
  browser,
  engine,
  model,
}) => {
  const { link } = await lendBot(engine, model);
  // A new context has no session, so the link meets a visitor who is not signed in. The invitation
  // must survive the sign-in that follows.
  const page = await (await browser.newContext()).newPage();
  // The light theme has the lower contrasts.
  await page.addInitScript(() => localStorage.setItem('tolva-2a-ui-theme', 'light'));
  await page.goto(link);
  await expect(page.getByText("You're invited to a bot in Tolva")).toBeVisible();
  await expect(page.getByText('Anna lends you the bot Tolva.')).toBeVisible();
  await typeEmailAndCode(page, engine);

  const sheet = page.getByRole('dialog', { name: 'Invitation' });
  await expect(sheet).toContainText('Invited by Anna');
  await expect(sheet).toContainText('Maker');
  // The default terms give this text: `cap_amount` 1000 is shown as 1K, and `cap_period` "total"
  // as "in total".
  await expect(sheet).toContainText('Limit: 1K tokens in total');
  await expect(sheet).toContainText('no access to your computer');
  await expectAccessible(page, '.r18-sheet');
  await sheet.getByRole('button', { name: 'Add bot' }).click();
  await expect(sheet).toContainText('Bot connected');
  await expectAccessible(page, '.r18-sheet');
  await openLentBot(sheet);
  await expect(page.locator('.bot-sidebar .is-selected')).toContainText('Anna');
  await expectAccessible(page, '.bot-sidebar');

  // The reply has to be in place before the message is sent, because the engine may ask the model
  // at once.
  model.replies.push({ text: 'Good to meet you.' });
  const field = page.locator('#tolva-composer');
  await field.fill('Hello');
  await field.press('Enter');
  await expect(page.getByRole('paragraph').filter({ hasText: 'Good to meet you.' })).toBeVisible();

  // A lent bot must also be recognisable among the pinned faces.
  await page.setViewportSize({ width: 390, height: 844 });
  await page.evaluate(() => dispatchEvent(new CustomEvent('tolva:open-bots-home-r18')));
  const pinned = page.getByRole('navigation', { name: 'Pinned' });
  await expect(pinned.getByRole('img', { name: /Anna/ })).toHaveCount(1);
  // The test created this context itself instead of using the `page` fixture, so it also closes
  // it.
  await page.context().close();
});

/**
 * `hasText` with a string matches any part of the paragraph and ignores case. Several messages can
 * match, so tests that get the same answer repeatedly compare the count.
 */
const messageWithText = (page: Page, text: string) =>
  page.getByRole('paragraph').filter({ hasText: text });

/**
 * Returns once the key is pressed and waits for no answer. The caller has to wait for whatever the
 * message should cause.
 */
async function sendMessage(page: Page, text: string): Promise<void> {
  const field = page.locator('#tolva-composer');
  await field.fill(text);
  await field.press('Enter');
}

test('on a phone: offers appear one at a time and stay closed', async ({
  browser,
  engine,
  model,
}) => {
  const { link } = await lendBot(engine, model);
  // A small window alone is not a phone: `isMobile` makes the page's viewport tag count, and
  // `hasTouch` adds touch events.
  const device = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
  const page = await (await browser.newContext(device)).newPage();
  await page.goto(link);
  await typeEmailAndCode(page, engine);
  const sheet = page.getByRole('dialog', { name: 'Invitation' });
  await sheet.getByRole('button', { name: 'Add bot' }).click();
  await openLentBot(sheet);
  const passkey = page.locator('[data-passkey-offer574]');
  const ownBot = page.locator('[data-r19-creator-loop]');
  await expect(passkey).toBeVisible();

  model.replies.push({ text: 'Good to meet you.' });
  await sendMessage(page, 'Hello');
  await expect(messageWithText(page, 'Good to meet you.')).toBeVisible();
  // The second offer is already in the document while the composer has the focus, but it stays
  // hidden until the blur. Checking "attached" first keeps the hidden check from passing merely
  // because the offer does not exist yet.
  await expect(ownBot).toBeAttached();
  await expect(ownBot).toBeHidden();
  await page.locator('#tolva-composer').blur();
  await expect(ownBot).toBeVisible();
  await expect(passkey).toBeHidden();
  await ownBot.getByRole('button', { name: 'Close' }).click();
  await expect(ownBot).toHaveCount(0);
  // The click waits until the button is visible, so it also proves that the first offer returns
  // after the second one is closed. The count of zero afterwards means removed, not just hidden.
  await passkey.getByRole('button', { name: 'Not now' }).click();
  await expect(passkey).toHaveCount(0);
  await page.context().close();
});

test('a guest with a used-up budget can ask for more or use their own model', async ({
  browser,
  engine,
  model,
}) => {
  const { code, invite_id } = await lendBot(engine, model, { cap_amount: 200 });
  const page = await openAsGuest(browser, engine);
  await page.reload();
  await page.getByRole('button', { name: 'Have a code?' }).click();
  // The locator has no name on purpose of reuse: it matches the code entry first and the
  // invitation afterwards. This works as long as one dialog is open at a time, since Playwright
  // refuses to act on two matches.
  const sheet = page.getByRole('dialog');
  // The spaces and the lower case imitate careless typing or pasting, which the entry must accept.
  await sheet.getByLabel('Access code or link').fill(` ${code.toLowerCase()} `);
  await sheet.getByRole('button', { name: 'Activate' }).click();
  await sheet.getByRole('button', { name: 'Add bot' }).click();
  await openLentBot(sheet);

  await expect(page.getByText('0 / 200 tokens').filter({ visible: true })).toHaveCount(1);
  // A function answers any number of questions with the same text, whereas `replies` holds single
  // answers.
  model.createReply = () => ({ text: 'A short answer.' });
  await sendMessage(page, 'One');
  await expect(messageWithText(page, 'A short answer.')).toHaveCount(1);
  await sendMessage(page, 'Two');
  const dock = page.locator('.r19-dock');
  await expect(dock).toContainText('token limit is used up');
  await expectAccessible(page, '.composer-wrap');
  const more = dock.getByRole('button', { name: 'Ask the author for more' });
  await more.click();
  await expect(page.getByText('Request sent to the author')).toBeVisible();
  await expect(more).toBeDisabled();
  // The guest's page does not give the request's id, so the test reads it from the owner's list.
  // `toMatchObject` also compares the length of an array, so this proves that one click made
  // exactly one request.
  const { items } = await engine.read<{ items: Json[] }>('/api/access-requests?role=creator');
  expect(items).toMatchObject([{ requester_email: 'bea@example.org' }]);
  await sendAsOwner(engine, 'POST', `/api/access-requests/${items[0]?.request_id}/decline`, {});
  await expect(dock).toContainText('The author has declined your last request.');
  await expect(more).toBeEnabled();

  await dock.getByRole('button', { name: 'Connect my own model' }).click();
  await page.getByRole('button', { name: 'Connect: OpenAI' }).click();
  const maker = page.getByRole('dialog', { name: 'OpenAI' });
  await maker.getByLabel('API key').fill('key-of-bea');
  await maker.getByRole('button', { name: 'Save and connect' }).click();
  await expect(maker).toHaveCount(0);
  await page.keyboard.press('Escape');
  await dock.getByRole('button', { name: 'Continue on my own model' }).click();
  const models = page.getByRole('dialog', { name: 'Tolva' });
  // The dialog must already propose the model of the newly connected maker, because the test saves
  // without choosing anything.
  await expect(models.getByLabel('Primary model')).toHaveValue(/openai/);
  await models.getByRole('button', { name: 'Save models' }).click();
  await expect(page.getByText('token limit is used up')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await sendMessage(page, 'Three');
  await expect(messageWithText(page, 'On your own model')).toBeVisible();

  // After the owner raises the budget, the bot is available again.
  await sendAsOwner(engine, 'POST', `/api/bot-invites/${invite_id}/top-up`, {
    delta_cap_amount: 5000,
  });
  // The top-up adds to the old limit: 200 + 5000 = 5200, shown as 5.2K. The used part before the
  // slash is left open, as it depends on the tokens counted so far.
  await expect(
    page
      .getByText(/\/ 5\.2K tokens/)
      .filter({ visible: true })
      .first(),
  ).toBeVisible();
  await page.getByRole('button', { name: 'Tolva settings' }).click();
  // The larger budget does not by itself undo the guest's choice of an own model, so the test
  // switches back by hand.
  await page.getByRole('button', { name: /^Back to the sponsor/ }).click();
  await expect(page.getByText('Maker · from Anna').first()).toBeVisible();
  await page.keyboard.press('Escape');
  await sendMessage(page, 'Four');
  // The number covers the whole conversation, including the answer to the first message, so it may
  // have to change when a message is added to this test.
  await expect(messageWithText(page, 'A short answer.')).toHaveCount(3);
  await page.context().close();
});

test('a message written offline to a bot whose access has ended shows the reason', async ({
  browser,
  engine,
  model,
}) => {
  const page = await openAsGuest(browser, engine);
  const lent = await lendBot(engine, model);
  // The guest is signed in before opening the link, so the sheet appears without the e-mail step.
  await page.goto(lent.link);
  await page.getByRole('button', { name: 'Add bot' }).click();
  await openLentBot(page.getByRole('dialog', { name: 'Invitation' }));
  await page.context().setOffline(true);
  const banner = page.locator('.outbox-banner');
  // Waits until the page has noticed that it is offline. Otherwise the message could take the
  // ordinary way instead of the queue.
  await expect(banner).toBeVisible();
  await sendMessage(page, 'Are you there?');
  await expect(banner).toContainText('1');
  // The access must end while the message is still waiting. Offline mode applies to the guest's
  // browser context, so the owner's request still gets through.
  await sendAsOwner(engine, 'POST', `/api/bot-invites/${lent.invite_id}/revoke`, {});
  await page.context().setOffline(false);
  await expect(page.locator('.queued-error')).toHaveText(/^Your access to this bot has ended/);
  await expect(banner).toBeHidden();
  await page.context().close();
});

test('an invalid invite link shows the reason, and a revoked bot keeps its history', async ({
  browser,
  engine,
  model,
}) => {
  const act = (id: string, action: string) =>
    sendAsOwner(engine, 'POST', `/api/bot-invites/${id}/${action}`, {});
  const page = await openAsGuest(browser, engine);
  const lent = await lendBot(engine, model);
  await page.goto(lent.link);
  await page.getByRole('button', { name: 'Add bot' }).click();
  await page.getByRole('button', { name: 'Pause' }).click();
  await openLentBot(page.getByRole('dialog', { name: 'Invitation' }));
  // The locator includes the text, so its count drops to zero as soon as the dock says something
  // else, even if the dock itself remains. The wording also separates the guest's own pause from
  // the owner's pause further down.
  const pause = page.locator('.r19-dock', { hasText: 'You have paused this bot' });
  await pause.getByRole('button', { name: 'Continue' }).click();
  await expect(pause).toHaveCount(0);
  model.createReply = () => ({ text: 'A short answer.' });
  await sendMessage(page, 'One');
  await expect(messageWithText(page, 'A short answer.')).toBeVisible();
  await act(lent.invite_id, 'pause');
  await expect(page.getByText('temporarily paused by the owner')).toBeVisible();
  // This message is refused during the pause and kept as a draft. The test looks for it again
  // after the access has ended.
  await sendMessage(page, 'Two');
  await expect(page.getByRole('alert')).toContainText('Draft saved');
  // While the page loads the reason why the loan ended, it must not show another reason.
  await page.evaluate(() => {
    // Appends the reason shown at each change of the page to `data-reasons`, with a bar after each
    // entry. A wrong reason that is visible for a moment only is thus still on record at the end.
    const note = () => {
      const reason = document.querySelector('[data-r19-expired] strong')?.textContent;
      if (reason)
        document.body.dataset.reasons = `${document.body.dataset.reasons ?? ''}${reason}|`;
    };
    // Attributes are not observed, so writing `data-reasons` does not trigger `note` again.
    new MutationObserver(note).observe(document.body, {
      childList: true,
      subtree: true,
      characterData: true,
    });
  });
  // Holds back one answer for a second, which widens the gap in which the page knows that the loan
  // has ended but not why. It must be set before the revocation that causes the request.
  await engine.control({ do: 'delay', path: '/api/leases', ms: 1000, times: 1 });
  await act(lent.invite_id, 'revoke');
  await expect(page.getByText('The owner has ended this access · history preserved')).toBeVisible();
  // Read after the final text has appeared, so the record covers the whole gap. A missing
  // attribute fails as well, because `toContain` does not accept null.
  expect(await page.locator('body').getAttribute('data-reasons')).not.toContain('expired');
  const marks = page.getByRole('img', { name: /access ended$/ });
  await expect(marks.filter({ hasText: 'Ended' }).first()).toBeVisible();
  await expect(page.locator('#tolva-composer')).toBeHidden();
  await expect(page.locator('.unsent-text')).toContainText('Two');
  await expect(page.locator('.provider-onboarding')).toBeHidden();
  await expect(messageWithText(page, 'A short answer.')).toBeVisible();

  const other = await openAsGuest(browser, engine, 'carl@example.org');
  await other.reload();
  // Each call leaves the page as it found it: the refusal is closed and its removal awaited, so
  // the next call can press the same button again. The field takes a code or a whole link, and the
  // last call passes a link.
  const expectRefusal = async (code: string, reason: string) => {
    await other.getByRole('button', { name: 'Have a code?' }).click();
    const entry = other.getByRole('dialog', { name: 'Enter access code' });
    await entry.getByLabel('Access code or link').fill(code);
    await entry.getByLabel('Access code or link').press('Enter');
    const sheet = other.getByRole('dialog', { name: 'Have a code?' });
    await expect(sheet.getByRole('alert')).toContainText(reason);
    await other.keyboard.press('Escape');
    await expect(sheet).toHaveCount(0);
  };
  await expectRefusal(lent.code, 'turned this code off');
  const used = await lendBot(engine, model);
  await page.goto(used.link);
  await page.getByRole('button', { name: 'Add bot' }).click();
  // The first guest must hold the single seat before the second one tries the code, or the refusal
  // would depend on timing.
  await expect(page.getByText('Bot connected')).toBeVisible();
  await expectRefusal(used.code, 'All seats for this link are taken');
  const paused = await lendBot(engine, model);
  await act(paused.invite_id, 'pause');
  await expectRefusal(paused.code, 'temporarily paused');
  const expired = await lendBot(engine, model, { duration_days: 1 });
  // The loan lasts one day, so 25 hours end it with an hour to spare. This comes last because the
  // moved clock applies to whatever the engine does afterwards.
  await engine.control({ do: 'advance', ms: 25 * 60 * 60 * 1000 });
  await expectRefusal(expired.link, 'This code has expired');
  await Promise.all([page.context().close(), other.context().close()]);
});

test.describe('with sign-up by invitation only', () => {
  // An override replaces the whole value and merges nothing, so the host and the model's URL have
  // to be repeated.
  test.use({
    engineEnv: async ({ model }, use) =>
      use({ TOLVA_HOSTS: GUEST_HOST, TOLVA_MAKERS: model.url, TOLVA_OPEN_SIGN_UP: '' }),
  });

  test('a code alone opens the invitation, a revoked one is refused, and e-mail signs in again', async ({
    browser,
    engine,
    model,
  }) => {
    const address = engine.url.replace('127.0.0.1', GUEST_HOST);
    // The long label and the large budget, shown as 5M, fill the chat header whose width is
    // measured below.
    const { code, link, invite_id } = await lendBot(engine, model, {
      provider_label: 'A server that speaks like OpenAI',
      cap_amount: 5_000_000,
    });
    const page = await (await browser.newContext()).newPage();
    await page.goto(`${address}/bots`);
    await page.getByRole('button', { name: 'Already have a code?' }).click();
    await page.getByLabel('Invite code or link').fill('TLV-AAAA-AA');
    await page.getByLabel('Invite code or link').press('Enter');
    await expect(page.getByText('Code not found')).toBeVisible();
    // Returns from the refused code to the page that offers the code entry, so the second attempt
    // starts afresh.
    await page.goBack();
    await page.getByRole('button', { name: 'Already have a code?' }).click();
    await page.getByLabel('Invite code or link').fill(code.toLowerCase());
    await page.getByRole('button', { name: 'Continue to sign in' }).click();
    await typeEmailAndCode(page, engine);
    const sheet = page.getByRole('dialog', { name: 'Invitation' });
    // The last day depends on when the test runs, so the pattern fixes the form alone: a word, a
    // number, a comma and four digits.
    await expect(sheet).toContainText(/Chat · until \w+ \d+, \d{4}/);
    await sheet.getByRole('button', { name: 'Add bot' }).click();
    await openLentBot(sheet);

    // When the header also shows the budget, all its parts must still fit, above all the name of
    // the bot.
    await expect(page.getByText('0 / 5M tokens').filter({ visible: true })).toHaveCount(1);
    const header = page.locator('.chat-heading');
    // Runs in the browser, so it must not use variables of the test. Content 320 pixels wide in a
    // box of 300 counts as cut.
    const isCut = (part: Element) => part.scrollWidth > part.clientWidth;
    // The title is measured separately, because a heading that clips its own text does not make
    // the header overflow. Polling gives the layout time to settle after each resize.
    for (const width of [1366, 1280, 1120]) {
      await page.setViewportSize({ width, height: 720 });
      await expect.poll(() => header.evaluate(isCut), `${width}`).toBe(false);
      await expect.poll(() => header.locator('h1').evaluate(isCut), `${width}`).toBe(false);
    }

    await sendAsOwner(engine, 'POST', `/api/bot-invites/${invite_id}/revoke`, {});
    const late = await (await browser.newContext()).newPage();
    await late.goto(link);
    await expect(late.getByText('The owner has turned this code off.')).toBeVisible();
    await expect(late.getByText("You're invited to a bot")).toHaveCount(0);

    // A third context without a session stands for another device. The guest already has an
    // account from the code above, so the e-mail is enough this time.
    const device = await (await browser.newContext()).newPage();
    await device.goto(address);
    await device.getByRole('button', { name: 'Sign in with email' }).click();
    await typeEmailAndCode(device, engine);
    await expect(device.getByText('bea@example.org')).toBeVisible();
    for (const one of [page, late, device]) await one.context().close();
  });

  test('the code of a lent bot is also accepted as an invite code', async ({
    browser,
    engine,
    model,
  }) => {
    const address = engine.url.replace('127.0.0.1', GUEST_HOST);
    const { code } = await lendBot(engine, model);

    // The page offers the sign-in by e-mail only if the owner has invited other people.
    createInvite(engine, 'cy@example.org');
    const page = await (await browser.newContext()).newPage();
    await page.goto(address);
    await page.getByRole('button', { name: 'Sign in with email' }).click();
    // This is not the address that was invited above, so the page asks for an invite code.
    await page.getByLabel('Email').fill('bea@example.org');
    await page.getByLabel('Email').press('Enter');
    await page.getByLabel('Invite code').fill(code.toLowerCase());
    await page.getByLabel('Invite code').press('Enter');
    await expect(page.getByLabel('Sign-in code')).toBeFocused();
    await expect(page.getByText("You're invited to a bot")).toBeVisible();

    // The focus on the field shows that the invite code was accepted. Reading the e-mailed code
    // earlier could find none.
    await page.getByLabel('Sign-in code').fill(await engine.readEmailedCode());
    await page.getByLabel('Sign-in code').press('Enter');
    await expect(
      page.getByRole('dialog', { name: 'Invitation' }).getByRole('button', { name: 'Add bot' }),
    ).toBeVisible();
    await page.context().close();
  });
});
