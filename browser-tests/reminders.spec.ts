/*
 * Checks how a reminder that falls due reaches its user: as a notice in the page, as an unread
 * message counted by the engine, or as a browser notification while the page is hidden. Apart from
 * the last test, which sends messages to two bots, the tests plan reminders one hour ahead, bring
 * the page into a state where the answer would go unseen, and move the engine's clock on by that
 * hour. They then check what appears and what makes it go away. The scripted model supplies the
 * answers, so its replies must be set before the clock moves.
 */
import type { Page } from '@playwright/test';
import { type TestModel, toolCall } from '../local-engine/integrations/models/testModel';
import { connectModel } from './connectModel';
import { test as base, expect, type TestEngine } from './engine';

/**
 * Playwright sets up a fixture for the tests that name it, so the last test runs without this
 * model. The part after `use` is the teardown and also runs when a test fails.
 */
const test = base.extend<{ model: TestModel }>({
  model: async ({ engine }, use) => {
    const model = await connectModel(engine, 'Maker');
    await use(model);
    await model.stop();
  },
});
test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/**
 * In milliseconds. Planning and advancing share this value, so that moving the clock reaches the
 * scheduled moment.
 */
const HOUR = 3600_000;

const openChat = (page: Page, bot: string) =>
  page.locator('[data-r18-sb-row]', { hasText: bot }).getByRole('button').first().click();

/** Has reminders for the next hour planned and allowed in the main chat. */
async function planReminders(
  page: Page,
  engine: TestEngine,
  model: TestModel,
  names = ['Pills'],
): Promise<void> {
  // Counted from the time the engine returns, not from the clock of the test process. All names
  // get the same schedule, so two reminders fall due together.
  const schedule = new Date((await engine.advanceToNoon()) + HOUR).toISOString();
  model.createReply = () => ({ text: 'Planned.' });
  await page.goto(engine.url);
  for (const [index, name] of names.entries()) {
    const plan = { name, prompt: `Tell me about my ${name.toLowerCase()}`, schedule };
    // A round takes two replies: this one calls the tool, and the text "Planned." after the
    // approval comes from `createReply`.
    model.replies = [{ calls: [toolCall('trigger', plan)] }];
    await page.locator('#tolva-composer').fill('Remind me');
    await page.keyboard.press('Enter');
    await page.getByRole('button', { name: 'Allow', exact: true }).click();
    const answers = page.locator('.message--assistant').filter({ hasText: 'Planned.' });
    // With two names this waits for one answer, then for two. Without it, the next round could
    // replace `replies` while the previous one is still running.
    await expect(answers).toHaveCount(index + 1);
  }
  // Otherwise the last answer would be unread too.
  await expect(page.locator('.composer-send--stop586')).toBeHidden();
  await page.locator('.message--assistant').last().scrollIntoViewIfNeeded();
  // Starting from zero lets the tests read a later count as the number of reminders.
  await expect.poll(() => countUnread(engine)).toBe(0);
}

/** Has a reminder planned in the main chat, then opens another one. */
async function planReminder(page: Page, engine: TestEngine, model: TestModel): Promise<void> {
  await planReminders(page, engine, model);
  await openChat(page, 'Mira');
  // The main chat must be out of view before the clock moves, or the reminder would be read on
  // arrival.
  await expect(page.locator('.chat-heading')).toContainText('Mira');
}

test('a reminder for another chat shows its first words, and leads to its question', async ({
  page,
  engine,
  model,
}) => {
  await planReminder(page, engine, model);
  const question = { question: 'Shall I order more?', options: ['Yes', 'No'] };
  const calls = [toolCall('show_widget', question)];
  model.replies = [{ text: 'Take **2 red** pills. They cannot wait.\n\nAnd then:', calls }];
  await engine.control({ do: 'advance', ms: HOUR });
  // The filter has no asterisks, so it finds the notice only if "**2 red**" was turned into plain
  // "2 red".
  const notice = page.getByRole('status').filter({ hasText: 'Take 2 red pills' });
  await expect(notice).toHaveText(/^Tolva: Take 2 red pills\. They cannot wait\./);
  await notice.getByRole('button', { name: 'Open' }).click();
  const reminder = page.locator('.message--assistant').filter({ hasText: 'Shall I order more?' });
  await expect(reminder).toContainText('And then:');
  await expect(notice).toHaveCount(0);

  await reminder.getByRole('button', { name: 'See the run' }).click();
  await expect(page.getByRole('button', { name: 'Yes', exact: true })).toBeVisible();
  // The prompt comes from `planReminders`, which puts the name "Pills" in lower case. Its author
  // is the automation, because the schedule sent it and not the user.
  const prompt = page.locator('.message--user').filter({ hasText: 'Tell me about my pills' });
  await expect(prompt.locator('.message-author')).toHaveText('Automation');
});

/**
 * Asks the engine, so the result does not depend on what a window currently displays.
 * `planReminders` above can use this constant because it runs after the whole module is evaluated.
 */
const countUnread = async (engine: TestEngine) =>
  (await engine.read<{ count: number }>('/api/inbox/count')).count;
const findReminders = (page: Page) => page.getByRole('status').filter({ hasText: 'Take your' });

test('reminders behind the settings stand in line, until they are read in one of the windows', async ({
  page,
  context,
  engine,
  model,
}) => {
  await planReminders(page, engine, model, ['Pills', 'Drops']);
  const other = await context.newPage();
  await other.goto(engine.url);
  await openChat(other, 'Mira');
  await page.getByRole('button', { name: 'Open settings' }).click();
  await expect(page.getByRole('dialog', { name: 'Settings' })).toBeVisible();
  // Both reminders are due at once and may reach the model in either order, so the answer is
  // chosen by the prompt and not by a queue.
  model.createReply = ({ messages }) => ({
    text: JSON.stringify(messages).includes('my pills') ? 'Take your pills.' : 'Take your drops.',
  });
  await engine.control({ do: 'advance', ms: HOUR });
  await expect.poll(() => countUnread(engine)).toBe(2);
  const notices = [page, other].map(findReminders);
  // Two messages are unread, but a window shows one notice at a time. Which reminder comes first
  // is left open, hence the text is remembered below.
  for (const notice of notices) await expect(notice).toHaveCount(1);
  const first = String(await notices[0]?.textContent());

  // Dismissing in one window must move the line on in both. Opening the next notice then closes
  // the settings and reads both reminders, since they are in the same chat.
  await notices[1]?.getByRole('button', { name: 'Dismiss notification' }).click();
  for (const notice of notices) await expect(notice).not.toHaveText(first);
  await notices[0]?.getByRole('button', { name: 'Open' }).click();
  await expect(page.getByRole('dialog', { name: 'Settings' })).toHaveCount(0);
  for (const notice of notices) await expect(notice).toHaveCount(0);
  await expect.poll(() => countUnread(engine)).toBe(0);
});

test('a reminder below the messages that are read is announced, and its notice leads to it', async ({
  page,
  engine,
  model,
}) => {
  await planReminders(page, engine, model);
  const feed = page.locator('.chat-feed');
  // The wheel acts on whatever is under the pointer, so it has to be over the feed first.
  // Scrolling is not finished when `wheel` returns, hence the poll for position 0.
  await feed.hover();
  await page.mouse.wheel(0, -5000);
  await expect.poll(() => feed.evaluate((element) => element.scrollTop)).toBe(0);
  model.createReply = () => ({ text: 'Take your pills.' });
  await engine.control({ do: 'advance', ms: HOUR });
  const notice = findReminders(page);
  await notice.getByRole('button', { name: 'Open' }).click();
  await expect(page.locator('.message--assistant').last()).toBeInViewport();
  await expect(notice).toHaveCount(0);
  await expect.poll(() => countUnread(engine)).toBe(0);
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('a reminder behind the list of bots is announced, and read when its chat is visible', async ({
    page,
    engine,
    model,
  }) => {
    await planReminders(page, engine, model);
    await page.evaluate(() => dispatchEvent(new CustomEvent('tolva:open-bots-home-r18')));
    const list = page.getByRole('dialog', { name: 'Bots' });
    await expect(list).toBeVisible();
    model.createReply = () => ({ text: 'Take your pills.' });
    await engine.control({ do: 'advance', ms: HOUR });
    await expect(findReminders(page)).toHaveCount(1);
    expect(await countUnread(engine)).toBe(1);
    // Closing the list uncovers the chat, and that alone must read the reminder, without a click
    // on its notice.
    await page.keyboard.press('Escape');
    await expect(list).toHaveCount(0);
    await expect(findReminders(page)).toHaveCount(0);
    await expect.poll(() => countUnread(engine)).toBe(0);
  });
});

interface Told {
  title: string;
  isClosed: boolean;
  onclick(): void;
}

/** Switches the notifications of all bots on, and records them in place of the browser. */
async function recordNotifications(page: Page, engine: TestEngine) {
  const { bots } = await engine.read<{ bots: { id: string; threadId: string }[] }>('/api/bots');
  // An init script takes effect from the next navigation, so this has to be called before the page
  // is opened. It applies to this page alone, not to others in the context.
  await page.addInitScript(
    (on) => {
      // The function is sent to the browser as source text, so it can use its argument but no
      // values of this module. The type `Told` is fine, as types are gone by then.
      const told: Told[] = [];
      class Notice {
        static permission = 'granted';
        isClosed = false;
        onclick = () => {};
        constructor(readonly title: string) {
          told.push(this);
        }
        close() {
          // A closed notification stays in the list, so a test can tell "closed" from "was not
          // shown".
          this.isClosed = true;
        }
      }
      Object.assign(window, { told, Notification: Notice });
      // For bots with the ids a and b the stored value is {"a":true,"b":true}.
      localStorage.setItem('tolva-r18-bot-notify', on);
    },
    JSON.stringify(Object.fromEntries(bots.map(({ id }) => [id, true]))),
  );
  return {
    bots,
    read: () =>
      page.evaluate(() =>
        (window as unknown as { told: Told[] }).told.map((one) => [one.title, one.isClosed]),
      ),
    click: () => page.evaluate(() => (window as unknown as { told: Told[] }).told[0]?.onclick()),
  };
}

const setHidden = (page: Page, isHidden: boolean) =>
  page.evaluate((hidden) => {
    // These properties shadow the getters of the document. They must be configurable, or the
    // second call in a test would throw when it defines them again. Changing them fires no event,
    // so it is dispatched by hand.
    Object.defineProperties(document, {
      hidden: { value: hidden, configurable: true },
      visibilityState: { value: hidden ? 'hidden' : 'visible', configurable: true },
    });
    document.dispatchEvent(new Event('visibilitychange'));
  }, isHidden);

test('a hidden page notifies its user of a reminder until that is read in its chat', async ({
  page,
  engine,
  model,
}) => {
  const notifications = await recordNotifications(page, engine);
  await planReminder(page, engine, model);
  await setHidden(page, true);
  model.createReply = () => ({ text: 'Take your pills.' });
  await engine.control({ do: 'advance', ms: HOUR });
  await expect.poll(notifications.read).toEqual([['Tolva', false]]);

  // Seeing another chat closes nothing, nor does the end of the run add a second notification.
  type Runs = { runs: { status: string }[] };
  const readStatus = async () => (await engine.read<Runs>('/api/routines')).runs[0]?.status;
  // The check for a second notification means something only after the run has ended.
  await expect.poll(readStatus).toBe('completed');
  await setHidden(page, false);
  await expect(page.getByRole('status').filter({ hasText: 'Take your pills.' })).toBeVisible();
  expect(await notifications.read()).toEqual([['Tolva', false]]);
  await notifications.click();
  await expect(page.locator('.message--assistant').last()).toContainText('Take your pills.');
  await expect.poll(notifications.read).toEqual([['Tolva', true]]);
});

test('a hidden page leaves it to a visible one to show what a bot has done', async ({
  page,
  context,
  engine,
}) => {
  const notifications = await recordNotifications(page, engine);
  const [tolva, mira] = notifications.bots;
  const work = async (bot = { id: '', threadId: '' }) => {
    const message = { text: 'table slow', threadId: bot.threadId, sendId: bot.id };
    await engine.send('POST', `/api/bots/${bot.id}/messages`, message);
    const isBusy = async () =>
      (await engine.read<{ bots: { busy: boolean }[] }>('/api/bots')).bots.some(({ busy }) => busy);
    await expect.poll(isBusy).toBe(false);
  };
  const countVisible = () =>
    page.evaluate(async () => {
      // Locks are shared by the pages of an origin within a context, so this page can count the
      // visible ones among all windows.
      const { held = [] } = await navigator.locks.query();
      return held.filter(({ name }) => name?.startsWith('tolva:visible')).length;
    });
  await page.goto(engine.url);
  await expect.poll(countVisible).toBe(1);
  await setHidden(page, true);
  await expect.poll(countVisible).toBe(0);
  const other = await context.newPage();
  await other.goto(engine.url);
  await expect.poll(countVisible).toBe(1);
  // The hidden page learns a little later that the bot has finished, and then looks for a visible one.
  await page.evaluate(() => {
    const { locks } = navigator;
    const query = locks.query.bind(locks);
    Object.assign(window, {
      hasLooked: new Promise<void>((resolve) => {
        locks.query = () => query().finally(resolve);
      }),
    });
  });
  await work(tolva);
  await page.evaluate(() => (window as unknown as { hasLooked: Promise<void> }).hasLooked);
  // Closing the other page earlier could leave the hidden one as the only page when it looks, and
  // it would then notify for the first bot too.
  await other.close();
  await work(mira);
  // The list has one entry: nothing for the work done while another page was visible, one for the
  // work done after it closed.
  await expect.poll(notifications.read).toEqual([['Mira', false]]);
});
