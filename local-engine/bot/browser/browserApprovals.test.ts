/*
 * Runs an engine with a scripted model and two local sites, and checks what the card for a payment
 * says and how far a yes to it reaches. A test queues the model's replies, lets the bot open a
 * page and press a button, answers the card through the API and then compares the orders that
 * reached the site. Replies must be queued before the call that makes the bot go on. The tests
 * share one engine, bot and first chat and run one after the other, so whatever they change in the
 * clock or the permissions has to be put back.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestSite } from '../../integrations/browser/testSite';
import { type Reply, TestModel } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { allowAction } from '../../workspaces/threads/allowedActions';
import { createBrowserCalls } from './testBrowserCalls';

let tolva: TestEngine;
let model: TestModel;
let site: TestSite;
/** A site whose pages stand in frames of the first one. */
let otherSite: TestSite;
let botId: string;
let threadId: string;

/**
 * The clock is written once, on loading, so the text around the button holds a time of day. The
 * query of the order tells which page has paid.
 */
const till = `<title>Till</title><p id="clock"></p>
  <script>clock.textContent = new Date().toTimeString().slice(0, 5)</script>
  <section><p>Total <b id="sum">10 €</b></p>
  <button onclick="fetch('/order?sum', { method: 'POST' })">Pay now</button></section>`;

/** The price of an offer above the till never stays the same, and differs by less than one per cent. */
const offers = `<title>Offers</title><p>Only today: Coffee <b id="offer">9900</b> €</p>
  <p>Tea 10 €</p><p>Total 10 €</p>
  <button onclick="fetch('/order?offers', { method: 'POST' })">Pay now</button>
  <script>setInterval(() => { offer.textContent = 9900 + (Number(offer.textContent) + 1) % 90; }, 50)</script>`;

beforeAll(async () => {
  // Opens first because pages of `site` contain its address.
  otherSite = await TestSite.open({ '/': '<button>Pay</button>' });
  // The port stays the same, so this reaches the same server, but under another host name the
  // browser rules treat it as another receiver.
  const other = otherSite.urlOf('/').replace('127.0.0.1', 'pay.localhost');
  // `/gifts` is the till with 20 € and an order path of its own, so that two payments can be told
  // apart.
  [model, tolva, site] = await Promise.all([
    TestModel.start(),
    TestEngine.start(),
    TestSite.open({
      '/till': till,
      '/gifts': till.replace('?sum', '?gift').replace('10 €', '20 €'),
      '/offers': offers,
      '/frame': `Total 10 €<iframe src="${other}"></iframe>`,
      '/form': `Total 10 €<form method="post" action="${other}"><button>Pay</button></form>`,
      '/button': `<form method="post">Total 10 €<input name="action">
        <button formaction="${other}">Pay</button></form>`,
      '/order': '<title>Thank you</title>Ordered.',
    }),
  ]);
  // Both sites run on this computer, so the bot's browser needs the local network before the first
  // visit.
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  ({ id: botId, threadId } = await tolva.mainBot());
  await tolva.connectModel(model, 'large');
});

beforeEach(() => {
  // Empties the array in place, as the site keeps adding to this same one.
  site.requests.length = 0;
});

afterAll(async () => {
  await tolva.remove();
  await model.stop();
  site.close();
  otherSite.close();
});

/**
 * `model` is only assigned in `beforeAll`, so a function is passed that reads it later.
 */
const callTool = createBrowserCalls(() => model);
/**
 * Makes the bot open a page of the test site. The address is only known once the site is running,
 * so a getter reads it.
 */
const visit = (path: string): Reply => ({
  get calls() {
    return callTool('open', { address: site.urlOf(path) }).calls;
  },
});
const press = (ref: string) => callTool('click', { ref });

/**
 * The request id ties the answer to one card. Waits until the chat is idle and returns its last
 * message, which is either the bot's text or the next card.
 */
async function respond(
  { card }: MessageRecord,
  behavior: string,
  chat = threadId,
): Promise<MessageRecord> {
  const body = { requestId: card?.requestId, behavior };
  await tolva.call('POST', `/api/threads/${chat}/respond`, body);
  return (await tolva.waitUntilIdle(chat)).at(-1) as MessageRecord;
}

const orders = () => site.requests.map(({ path }) => path).filter((path) => /^\/order/.test(path));

const findPage = async () => (await tolva.engine.browsers.find(botId)?.open())?.active.page;

test('an approval to pay covers only the sum on the card', async () => {
  const pay = [visit('/till'), press('Pay now')];
  model.replies = [...pay];
  const asked = await tolva.ask('Pay');
  expect(asked.card?.subtitle).toMatch(/^Page: Till\n\d\d:\d\d\n(?:│ )?Total 10 €$/);
  // Changes the sum while the card is open. `prepareStep` reads the page again after the yes and
  // must refuse the press.
  await (await findPage())?.locator('#sum').evaluate((sum) => sum.replaceChildren('1,000 €'));
  model.replies = [{ text: 'Then not.' }];
  await respond(asked, 'allow');
  expect(orders()).toEqual([]);

  model.replies = [...pay];
  const whileLocked = await tolva.ask('Pay');
  // Here the sum is still 10 € when the yes arrives, but the button is locked. After 1.5 seconds
  // the page raises the sum and unlocks the button at once, so a check made only before waiting
  // for the button would let the higher payment through.
  await (await findPage())?.getByText('Pay now').evaluate((button) => {
    const raise = () => {
      document.querySelector('#sum')?.replaceChildren('1,000 €');
      (button as HTMLButtonElement).disabled = false;
    };
    (button as HTMLButtonElement).disabled = true;
    setTimeout(raise, 1500);
  });
  model.replies = [{ text: 'Then not.' }];
  await respond(whileLocked, 'allow');
  expect(orders()).toEqual([]);

  model.replies = [...pay];
  const again = await tolva.ask('Pay');
  const clock = (await findPage())?.locator('#clock');
  // Only the time passes here: the engine's clock and the one on the page both move on by 8
  // minutes, which must not cost the user a second yes. The end of the test adds 1,432 minutes,
  // which makes exactly 24 hours, so the time of day fits again.
  tolva.engine.clock.advance(8 * 60_000);
  const later = new Date(Date.now() + 8 * 60_000).toTimeString().slice(0, 5);
  await clock?.evaluate((one, time) => one.replaceChildren(time), later);
  model.replies = [{ text: 'Paid.' }];
  await respond(again, 'allow');
  expect(orders()).toEqual(['/order?sum']);
  // The next tests load the clock of this computer again.
  tolva.engine.clock.advance((24 * 60 - 8) * 60_000);
});

test('a copy of the chat that has paid elsewhere does not take the place of an approved payment', async () => {
  model.replies = [visit('/till'), press('Pay now')];
  const asked = await tolva.ask('Pay for the tea');
  // The copy branches off at this question, while the card of the first chat stays open.
  const question = (await tolva.messages()).findLast(({ role }) => role === 'user');
  const path = `/api/bots/${botId}/tasks/${threadId}/forks`;
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, {
    messageId: question?.id,
  });
  const copy = body.task.threadId;
  // Otherwise the copy would use the tab of the first chat.
  await (await tolva.engine.browsers.find(botId)?.open())?.openTab();
  model.replies = [visit('/gifts'), press('Pay now')];
  await tolva.send('Pay for the gift', { threadId: copy });
  const other = (await tolva.waitUntilIdle(copy)).at(-1) as MessageRecord;
  model.replies = [{ text: 'Paid.' }];
  await respond(other, 'allow', copy);
  model.replies = [{ text: 'Paid.' }];
  await respond(asked, 'allow');
  // The gift comes first because its card was answered first. The older yes must still lead to its
  // own order.
  expect(orders()).toEqual(['/order?gift', '/order?sum']);
});

test('a payment is not called a repetition of one on another page', async () => {
  model.replies = [visit('/gifts'), press('Pay now')];
  const gift = await tolva.ask('Pay for the gift');
  model.replies = [{ text: 'Paid.' }];
  await respond(gift, 'allow');
  const question = (await tolva.messages()).findLast(({ role }) => role === 'user');
  // In a new tab, parts of the page can have the names that others had before.
  const browser = await tolva.engine.browsers.find(botId)?.open();
  await browser?.closePage(browser.active.page);
  model.replies = [visit('/till'), press('Pay now')];
  // Editing the question runs the chat again from there with the queued replies, after a payment
  // has already been made.
  await tolva.call('POST', `/api/bots/${botId}/messages/${question?.id}/edit`, {
    ...{ text: 'Pay for the tea', threadId, sendId: crypto.randomUUID() },
  });
  // The pattern is anchored at both ends, so any further line on the card, such as a note about a
  // repetition, fails the test.
  expect((await tolva.waitUntilIdle()).at(-1)?.card?.subtitle).toMatch(
    /^Page: Till\n\d\d:\d\d\n(?:│ )?Total 10 €$/,
  );
});

test('one yes is enough at a till where other prices change all the time', async () => {
  model.replies = [visit('/offers'), press('Pay now')];
  const asked = await tolva.ask('Pay');
  // The price runs from 9900 to 9989 and starts over, because 9900 is a multiple of 90. It has
  // changed many times by the time of the yes, while the total stays at 10 €.
  expect(asked.card?.subtitle).toMatch(
    /^Page: Offers\nOnly today: Coffee \d+ €\n(?:│ )?Tea 10 €\n(?:│ )?Total 10 €/,
  );
  model.replies = [{ text: 'Paid.' }];
  await respond(asked, 'allow');
  expect(orders()).toEqual(['/order?offers']);
});

test.each(['/frame', '/form', '/button'])(
  'a card names the other site that gets the data of %s, also if the page is always allowed',
  async (path) => {
    const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
    // Permissions of earlier versions name the host.
    allowAction(w, botId, `browser:${new URL(site.urlOf('/')).host}`);
    model.replies = [visit(path), press('Pay')];
    const { card } = await tolva.ask('Pay');
    // The permission covers the host of the page but not the second receiver. A purchase gets no
    // allow key, so no longer permission is offered.
    expect(card).toMatchObject({
      title: 'Press “Pay” on 127.0.0.1?',
      subtitle: 'This goes to pay.localhost.\nTotal 10 €',
      allowSession: false,
    });
    // The key needs the port, since `findAllowKey` compares with `host`. With both receivers
    // allowed, no card interrupts and the third reply is reached.
    allowAction(w, botId, `browser:pay.localhost:${new URL(otherSite.urlOf('/')).port}`);
    model.replies = [visit(path), press('Pay'), { text: 'Paid.' }];
    expect((await tolva.ask('Pay')).text).toBe('Paid.');
    // The next path uses the same bot and hosts, and with these permissions left it would show no
    // card.
    w.db.run('DELETE FROM allowed');
  },
);
