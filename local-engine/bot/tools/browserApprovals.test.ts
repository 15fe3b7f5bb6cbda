/*
 * Runs a real engine against a scripted model and local test sites, to check which browser actions
 * wait for the user and what reaches the site before and after the answer. A test fills
 * model.replies, sends a message, inspects the card on the last message, answers through respond
 * and then compares the requests that the site has recorded. Engine, bot and main conversation are
 * shared by the tests, so messages pile up, while the recorded requests are emptied before each
 * test. What counts as proof is the site's own record, not what the bot says.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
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

/** What the shop sends over this WebSocket is not an HTTP request. */
const orderSocket = new WebSocketServer({ port: 0, host: '127.0.0.1' });

/** A long timeout, so that the tests also pass on a busy machine. */
const longTimeout = { timeout: 50_000 };

/** Each button places an order in another way. Analytics go to a separate address. */
const shop = `<title>Shop</title><h1>Tea</h1>
  <script>
    function count(what) { navigator.sendBeacon('/hits', what); }
    function send(how) { fetch('/order?' + how, { method: 'POST', body: 'tea=1' }); }
    count('page');
    fetch('/session', { method: 'POST', body: 'hello' });
    addEventListener('click', () => count('click'));
    addEventListener('keydown', () => fetch('/teas', { method: 'POST', body: 'scrolled' }));
    addEventListener('pagehide', () => navigator.sendBeacon('/bye', 'seen'));
  </script>
  <button onclick="fetch('/teas', { method: 'POST', body: 'page=2' })">Show more</button>
  <select aria-label="Sort by" onchange="fetch('/teas', { method: 'POST' })"><option>Name<option>Price</select>
  <a href="/green" onclick="history.pushState(0, '', '/green'); fetch('/v1/next', { method: 'POST', body: '7' }); return false">Green tea</a>
  <a href="/cart" onclick="fetch('/cart/add', { method: 'POST', body: '7' }); return false">Two tins</a>
  <a href="/order?link">Buy now</a>
  <div style="cursor:pointer" onclick="fetch('/order?box')">Pay now</div>
  <a href="/order?icon"><img alt="Zur Kasse" width="20" height="20"></a>
  <form method="post" action="/order?form"><input name="size" aria-label="Size" value="L"><button>Go on</button></form>
  <form action="/order?keys"><input name="gift" aria-label="Gift"><button>Оформить заказ</button></form>
  <button onclick="send('script')">Continue</button>
  <button onclick="navigator.sendBeacon('/order?beacon', 'tea=1')">Next</button>
  <button onclick="setTimeout(send, 400, 'late')">Later</button>
  <button onclick="setTimeout(send, 4000, 'last&to=%C3%85sa')">At last</button>
  <select aria-label="Cups" onchange="send('choice')"><option>One<option>Two</select>
  <input aria-label="Code" oninput="send('typing')">
  <iframe srcdoc="<button onclick=&quot;parent.send('frame')&quot;>Inside</button>"></iframe>
  <button onclick="document.forms[0].submit()">Fine</button>
  <button onclick="location = '/order/place?address=1'">Onward</button>`;

/**
 * The page for gifts is made from this text by replacing "?sum" and "10 €". If either is reworded
 * here, that page silently becomes a second till. The clock stands outside the section with the
 * sum, which the test of the changed minute relies on.
 */
const till = `<title>Till</title><p id="clock">12:05</p>
  <section><p>Total <b id="sum">10 €</b></p>
  <button onclick="fetch('/order?sum', { method: 'POST' })">Pay now</button></section>`;

/** The price of an offer above the till never stays the same. */
const offers = `<title>Offers</title><p>Only today: Coffee <b id="offer">99</b> €</p>
  <p>Tea 10 €</p><p>Total 10 €</p>
  <button onclick="fetch('/order?offers', { method: 'POST' })">Pay now</button>
  <script>setInterval(() => { offer.textContent = Number(offer.textContent) + 1; }, 50)</script>`;

/**
 * An editor without a form. The page takes the text away as soon as it is typed, and sends it under
 * a name that sounds like a secret.
 */
const editor = `<title>Mail</title>
  <div contenteditable role="textbox" aria-label="Message" oninput="text = this.innerText; this.innerText = ''; history.pushState(0, '', '/sent')"></div>
  <label><input type="checkbox"> Copy</label>
  <button onclick="fetch('/order?mail', { method: 'POST', body: 'csrf_token=7-' + text.toUpperCase() })">Send</button>
  <button onclick="document.querySelector('button').click()">Go on</button>`;

beforeAll(async () => {
  // Opened before the others, because several pages of the first site contain its address and are
  // put together as soon as the object below is built.
  otherSite = await TestSite.open({ '/': '<button>Pay</button>' });
  [model, tolva, site] = await Promise.all([
    TestModel.start(),
    TestEngine.start(),
    TestSite.open({
      '/': shop,
      '/till': till,
      '/gifts': till.replace('?sum', '?gift').replace('10 €', '20 €'),
      '/offers': offers,
      '/mail': editor,
      '/frame': `Total 10 €<iframe src="${otherSite.urlOf('/')}"></iframe>`,
      '/form': `Total 10 €<form method="post" action="${otherSite.urlOf('/')}"><button>Pay</button></form>`,
      '/button': `<form method="post">Total 10 €<input name="action">
        <button formaction="${otherSite.urlOf('/')}">Pay</button></form>`,
      '/order': '<title>Thank you</title>Ordered.',
      '/checkout': (_, answer) => {
        // A function, unlike the fixed pages, so the port of the socket is read when the page is
        // requested. Before the server listens, address() has no port to give.
        answer.setHeader('content-type', 'text/html');
        answer.end(`<title>Till</title><button onclick="line.send('tea')">Fine</button><script>
          const line = new WebSocket('ws://127.0.0.1:${(orderSocket.address() as AddressInfo).port}');
          </script>`);
      },
    }),
  ]);
  // The test pages and the WebSocket are on this machine, so the browser must be allowed to reach
  // the local network.
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  ({ id: botId, threadId } = await tolva.mainBot());
  await tolva.connectModel(model, 'large');
});

beforeEach(() => {
  // Empties the array in place. Without this, an order from one test would show up in the exact
  // comparisons of the next.
  site.requests.length = 0;
});

afterAll(async () => {
  await tolva.remove();
  await model.stop();
  site.close();
  otherSite.close();
  orderSocket.close();
});

/**
 * Takes a function because model gets its value in beforeAll, after this line has run.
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
const open = visit('/');
const press = (ref: string) => callTool('click', { ref });

/**
 * Answers the card and returns the last message once the conversation is idle again. Set
 * model.replies before calling it: the answer makes the bot go on at once.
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

/**
 * Lists the orders as they arrived, with their query, so a comparison with a list of one also
 * proves that nothing was sent twice. Paths such as /order/place count too, while /cart/add does
 * not.
 */
const orders = () => site.requests.map(({ path }) => path).filter((path) => /^\/order/.test(path));

/**
 * Becomes true once the gate keeps back a request of the main conversation. A browser that does
 * not exist yet counts as holding nothing.
 */
const isHeld = () => (tolva.engine.browsers.find(botId)?.gate.findHeld(threadId) ?? []).length > 0;

/** A slow reply, which gives the page time to send something in the meantime. */
const withDelay = (reply: Reply): Reply => ({
  ...reply,
  // A getter, so that the waiting starts when the model comes to this reply. As a plain property
  // it would start while the list of replies is written, before the bot has pressed anything. The
  // spread above, in contrast, reads the getters of the given reply immediately.
  get after() {
    return expect.poll(isHeld, longTimeout).toBe(true);
  },
});

// Covers requests that look like orders by their method but are not: beacons, paging, sorting,
// scrolling and a link that posts while it changes the address. The final text can come only if no
// card has stopped the bot.
test('reading a shop needs no approval, also if its pages send statistics', async () => {
  const sort = callTool('select', { ref: 'Sort by', option: 'Price' });
  const scroll = callTool('press', { key: 'PageDown' });
  const read = [callTool('snapshot', {}), scroll, press('Show more'), sort, press('Green tea')];
  model.replies = [open, ...read, { text: 'Tea.' }];
  expect((await tolva.ask('What do they have?')).text).toBe('Tea.');
  // Three hits are expected: one when the page loads, one for the click on "Show more" and one for
  // the click on "Green tea". They are polled because a beacon may arrive after the bot has
  // finished.
  const countHits = () => site.requests.filter(({ path }) => path === '/hits').length;
  await expect.poll(countHits, longTimeout).toBe(3);
  expect(site.requests).toContainEqual({ method: 'POST', path: '/teas', body: 'page=2' });
  expect(site.requests).toContainEqual({ method: 'POST', path: '/v1/next', body: '7' });
});

test('a link that adds to the cart waits for approval', async () => {
  model.replies = [open, press('Two tins'), withDelay({ text: 'Done.' })];
  expect((await tolva.ask('Take two')).card?.subtitle).toMatch(/\/cart\/add/);
  // The card alone would not prove that the request was kept back, so the record of the site is
  // checked as well.
  expect(site.requests.filter(({ path }) => path === '/cart/add')).toEqual([]);
});

// The second column is the query by which the site tells the ways apart. "A form" and "a form that
// a script submits" share one, since the button "Fine" submits the first form of the page, the
// same one that "Go on" belongs to. Entries made with visit stay unread until the site is running.
test.each([
  ['a link', 'link', press('Buy now')],
  ['an address that the bot opens', 'link', visit('/order?link')],
  ['a clickable box', 'box', press('Pay now')],
  ['a link that contains an icon', 'icon', press('Zur Kasse')],
  ['a form', 'form', press('Go on')],
  ['the Enter key in a form', 'keys', callTool('type', { ref: 'Gift', text: 'Yes', enter: true })],
  ['a script', 'script', press('Continue')],
  ['a beacon', 'beacon', press('Next')],
  ['a delayed request', 'late', press('Later')],
  ['a choice from a list', 'choice', callTool('select', { ref: 'Cups', option: 'Two' })],
  ['text typed into a field', 'typing', callTool('type', { ref: 'Code', text: '7' })],
  ['a button in a frame', 'frame', press('Inside')],
  ['a form that a script submits', 'form', press('Fine')],
  ['a script that opens an address', 'address', press('Onward')],
  ['an address with an order path', 'address', visit('/order/place?address=1')],
])('an order through %s waits for approval and is then sent once', async (_, way, order) => {
  // The last reply waits until a request is held. Otherwise the bot could finish before a slow
  // page has sent anything, as with "Later", which sends after 400 ms.
  model.replies = [open, order, withDelay({ text: 'Done.' })];
  const asked = await tolva.ask('Order tea');
  // The question may come before the press or when the page tries to send, so both titles are
  // accepted here.
  expect(asked.card?.title).toMatch(/^(Press|Send)/);
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  // The form with the gift field uses GET, and the browser then replaces the query of its action
  // with the fields: /order?keys is requested as /order?gift=Yes. The other ways keep their own
  // query.
  expect(orders()).toEqual([expect.stringContaining(`?${way === 'keys' ? 'gift' : way}`)]);
});

test('on a checkout page with a WebSocket, any unclear press needs approval', async () => {
  const receivedOrders: string[] = [];
  // Must be set up before the bot opens the page, since once reports only a connection that comes
  // later.
  const connected = once(orderSocket, 'connection').then(([socket]) =>
    socket.on('message', (data: Buffer) => receivedOrders.push(String(data))),
  );
  model.replies = [visit('/checkout'), press('Fine')];
  const asked = await tolva.ask('Order tea');
  // Makes sure that the listener for messages is attached before the approval lets the page send
  // its order.
  await connected;
  // The title has to begin with "Press". A message on an open socket gives no separate request to
  // ask about later, so the question must come before the click.
  expect([asked.card?.title, receivedOrders]).toEqual([expect.stringMatching(/^Press “Fine”/), []]);
  model.replies = [{ text: 'Ordered.' }];
  await respond(asked, 'allow');
  await expect.poll(() => receivedOrders, longTimeout).toEqual(['tea']);
});

test('an address that places an order needs approval once, also right after a press', async () => {
  // The link first changes the address by script and posts something harmless. The order that
  // follows must still be asked about and not pass as a result of that press.
  model.replies = [open, press('Green tea'), visit('/order/place?soon=1')];
  const asked = await tolva.ask('Order tea');
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  expect(orders()).toEqual(['/order/place?soon=1']);
});

test('a request that a page sends late needs approval before the bot continues', async () => {
  // The snapshot is a harmless step, but it is delayed until the order is held. The card must
  // therefore come from the late request and not from the step that the bot takes next.
  model.replies = [open, press('Later'), withDelay(callTool('snapshot', {}))];
  const asked = await tolva.ask('Order tea');
  expect(asked.card?.title).toMatch(/^Send/);
  model.replies = [{ text: 'Ordered.' }];
  await respond(asked, 'allow');
  expect(orders()).toEqual(['/order?late']);
  // Messages without a label of a tool add nothing to the list, so its end shows the last steps
  // and not the closing text.
  const steps = (await tolva.messages()).flatMap(({ tool }) => tool?.label ?? []);
  // The order may be the last step or the one before it, because the bot may already have done
  // another step.
  expect(steps.slice(-2)).toContain(`Sent to ${new URL(site.urlOf('/')).host}`);
});

test('the user is asked about a request that a page sends after the last word of the bot', async () => {
  // The routine is disabled so that its daily time cannot start it during the test. The call to
  // run below starts it by hand.
  const { body } = await tolva.call<{ routine: { id: string } }>('POST', '/api/routines', {
    ...{ botId, name: 'Tea', prompt: 'Order tea', enabled: false },
    schedule: { type: 'daily', time: '09:00' },
  });
  const readRun = async () => {
    type Runs = { runs: { threadId: string; status: string }[] };
    return (await tolva.call<Runs>('GET', '/api/routines')).body.runs[0];
  };
  model.replies = [open, press('At last'), { text: 'Done.' }];
  await tolva.call('POST', `/api/routines/${body.routine.id}/run`);
  // The order of these two checks is the point of the test. The page sends after 4000 ms, so the
  // run first completes with "Done." and then changes to waiting when the request is caught.
  await expect.poll(async () => (await readRun())?.status, longTimeout).toBe('completed');
  await expect.poll(async () => (await readRun())?.status, longTimeout).toBe('waiting');
  const runThread = (await readRun())?.threadId ?? '';
  const last = (await tolva.messages(runThread)).at(-1);
  // The card joins the query and the body. From "last&to=%C3%85sa" come an empty "Last" and a
  // decoded "To: Åsa"; from the body "tea=1" comes "Tea: 1".
  expect(last?.card).toMatchObject({
    title: expect.stringMatching(/^Send this to/),
    subtitle: expect.stringMatching(/\/order\nLast: \nTo: Åsa\nTea: 1$/),
  });
  const { rows } = (await tolva.call<{ rows: { title: string }[] }>('GET', '/api/inbox')).body;
  // Nobody may be looking at the conversation of a routine, so the question must also be found in
  // the inbox.
  expect(rows.map(({ title }) => title)).toContain(last?.card?.title);
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  const answer = { requestId: last?.card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${runThread}/respond`, answer);
  await expect.poll(async () => (await readRun())?.status, longTimeout).toBe('completed');
  // The card shows the decoded name, but the request goes out with its original encoding.
  expect(orders()).toEqual(['/order?last&to=%C3%85sa']);
});

test('a denied order is never sent, also not after the page is opened again', async () => {
  model.replies = [open, press('Continue')];
  const asked = await tolva.ask('Order tea');
  expect(asked.card?.subtitle).toContain('Tea: 1');
  model.replies = [{ text: 'Then not.' }];
  const end = await respond(asked, 'deny');
  expect(end).toMatchObject({ text: 'Then not.' });
  // After a refusal the bot may speak again, but it must not bring the same question back.
  expect(end.card).toBeUndefined();
  model.replies = [open, { text: 'Here.' }];
  await tolva.ask('Open it again');
  expect(orders()).toEqual([]);
});

test('an approved press is repeated after a reload of the page without a second question', async () => {
  model.replies = [open, press('Continue')];
  const asked = await tolva.ask('Order tea');
  const tab = (await tolva.engine.browsers.find(botId)?.open())?.active;
  // The reload throws away the state of the page from which the approved order came. The approval
  // has to survive this, so that the bot can look again and press once more.
  await tab?.page.reload();
  model.replies = [callTool('snapshot', {}), press('Continue'), { text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  expect(orders()).toEqual(['/order?script']);
  model.replies = [press('Continue')];
  // The approval was used up by the order before. An identical press in a new message has to be
  // asked about again.
  expect((await tolva.ask('Once more')).card?.title).toMatch(/^Send/);
});

const findPage = async () => (await tolva.engine.browsers.find(botId)?.open())?.active.page;

// Goes through three changes while the card is open: the sum rises, the sum rises while the button
// is locked, and only the clock moves on. The first two must stop the payment and the third must
// not.
test('an approval to pay covers only the sum on the card', async () => {
  const pay = [visit('/till'), press('Pay now')];
  // Hands over a copy, so that the two steps in pay remain for the later rounds however the model
  // uses up its list.
  model.replies = [...pay];
  const asked = await tolva.ask('Pay');
  expect(asked.card?.subtitle).toBe('Total 10 €');
  await (await findPage())?.locator('#sum').evaluate((sum) => sum.replaceChildren('1,000 €'));
  model.replies = [{ text: 'Then not.' }];
  await respond(asked, 'allow');
  expect(orders()).toEqual([]);

  model.replies = [...pay];
  const whileLocked = await tolva.ask('Pay');
  await (await findPage())?.getByText('Pay now').evaluate((button) => {
    // Raises the sum in the same moment in which the button becomes usable. A check made only
    // before waiting for the button would still see 10 €, and the click would then pay 1,000 €.
    const raise = () => {
      document.querySelector('#sum')?.replaceChildren('1,000 €');
      (button as HTMLButtonElement).disabled = false;
    };
    (button as HTMLButtonElement).disabled = true;
    // The delay of 1500 ms leaves time for the approval to arrive while the button is still
    // locked.
    setTimeout(raise, 1500);
  });
  model.replies = [{ text: 'Then not.' }];
  await respond(whileLocked, 'allow');
  expect(orders()).toEqual([]);

  model.replies = [...pay];
  const again = await tolva.ask('Pay');
  // A changed minute, from 12:05 to 12:06, does not concern the payment. If it counted, a page
  // with a clock could hardly ever be paid on.
  await (await findPage())?.locator('#clock').evaluate((clock) => clock.replaceChildren('12:06'));
  model.replies = [{ text: 'Paid.' }];
  await respond(again, 'allow');
  expect(orders()).toEqual(['/order?sum']);
});

// Both conversations press a button called "Pay now", but on different pages and for different
// sums. The payment in the copy must not be taken as proof that the one approved in the first chat
// is already done.
test('a copy of the chat that has paid elsewhere does not take the place of an approved payment', async () => {
  model.replies = [visit('/till'), press('Pay now')];
  const asked = await tolva.ask('Pay for the tea');
  const question = (await tolva.messages()).findLast(({ role }) => role === 'user');
  const path = `/api/bots/${botId}/tasks/${threadId}/forks`;
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, {
    messageId: question?.id,
  });
  const copy = body.task.threadId;
  // Otherwise the copy would use the tab of the first chat.
  await (await tolva.engine.browsers.find(botId)?.open())?.openTab();
  // The copy goes to the page for 20 €, whose order carries "?gift", so the two payments can be
  // told apart in the record.
  model.replies = [visit('/gifts'), press('Pay now')];
  await tolva.send('Pay for the gift', { threadId: copy });
  const other = (await tolva.waitUntilIdle(copy)).at(-1) as MessageRecord;
  model.replies = [{ text: 'Paid.' }];
  await respond(other, 'allow', copy);
  model.replies = [{ text: 'Paid.' }];
  await respond(asked, 'allow');
  // The gift is paid first because its card is answered first. The second entry shows that the
  // older approval still leads to its own payment.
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
  // Closing the tab makes the next page start in a fresh one, where references to elements may
  // repeat those of the paid page.
  await browser?.closePage(browser.active.page);
  model.replies = [visit('/till'), press('Pay now')];
  // Replaces the earlier question, so the bot starts again from that point. The press at the till
  // must lead to a new card for 10 € although a press of the same name has already been paid for.
  await tolva.call('POST', `/api/bots/${botId}/messages/${question?.id}/edit`, {
    ...{ text: 'Pay for the tea', threadId, sendId: crypto.randomUUID() },
  });
  expect((await tolva.waitUntilIdle()).at(-1)?.card?.subtitle).toBe('Total 10 €');
});

test('one yes is enough at a till where other prices change all the time', async () => {
  model.replies = [visit('/offers'), press('Pay now')];
  const asked = await tolva.ask('Pay');
  // The coffee price rises every 50 ms and cannot be fixed in the pattern. It has certainly
  // changed by the time the approved press happens, while the tea and the total stay the same.
  expect(asked.card?.subtitle).toMatch(/^Only today: Coffee \d+ €\nTea 10 €\nTotal 10 €$/);
  model.replies = [{ text: 'Paid.' }];
  await respond(asked, 'allow');
  expect(orders()).toEqual(['/order?offers']);
});

// The data reaches the other site through a frame, the action of a form, or the formaction of a
// button, which takes precedence over the form. The last page also has a field named "action",
// which hides the form's property of that name from scripts.
test.each(['/frame', '/form', '/button'])(
  'a card names the other site that gets the data of %s, also if the page is always allowed',
  async (path) => {
    const [page, other] = [site, otherSite].map((one) => new URL(one.urlOf('/')).host);
    const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
    // Allows the page itself beforehand. A card that still appears must therefore be due to the
    // second site, and its allow key has to name that one.
    allowAction(w, botId, `browser:${page}`);
    model.replies = [visit(path), press('Pay')];
    const { card } = await tolva.ask('Pay');
    expect(card).toMatchObject({
      title: `Press “Pay” on ${page} and send this to ${other}?`,
      subtitle: 'Total 10 €',
      allowKey: `browser:${other}`,
    });
    // With both hosts allowed, the same press must pass without a card.
    allowAction(w, botId, `browser:${other}`);
    model.replies = [visit(path), press('Pay'), { text: 'Paid.' }];
    expect((await tolva.ask('Pay')).text).toBe('Paid.');
    // The permissions are stored in the workspace that the tests share. Left there, they would let
    // presses in later tests pass without a question.
    w.db.run('DELETE FROM allowed');
  },
);

test('a card shows what the bot has typed, wherever the page keeps it', async () => {
  const text = 'Allergic to nuts';
  // The editor empties its field with each input and changes the address, so the text is no longer
  // on the page when "Send" is pressed. The card can show it only from what the bot typed earlier.
  const write = [visit('/mail'), callTool('type', { ref: 'Message', text }), press('Copy')];
  model.replies = [...write, press('Send')];
  const asked = await tolva.ask('Write');
  expect(asked.card?.subtitle).toBe(`Copy: on\nEntered earlier: Message: ${text}`);
  model.replies = [press('Send')];
  // What was sent is not listed again.
  expect((await respond(asked, 'allow')).card?.subtitle).toBe('Copy: on');

  model.replies = [...write, press('Go on'), withDelay({ text: 'Done.' })];
  // "Go on" clicks the first button of the page by script, so the message appears only in the
  // request. It is in capitals and under the name "csrf_token", and the card must show it all the
  // same.
  expect((await tolva.ask('Write')).card?.subtitle).toMatch(/token: 7-ALLERGIC TO NUTS$/);
});
