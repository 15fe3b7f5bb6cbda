import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { TestSite } from '../../integrations/browser/testSite';
import { type Reply, TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';

let tolva: TestEngine;
let model: TestModel;
let site: TestSite;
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

beforeAll(async () => {
  [model, tolva, site] = await Promise.all([
    TestModel.start(),
    TestEngine.start(),
    TestSite.open({
      '/': shop,
      '/order': '<title>Thank you</title>Ordered.',
      '/checkout': (_, answer) => {
        answer.setHeader('content-type', 'text/html');
        answer.end(`<title>Till</title><button onclick="line.send('tea')">Fine</button><script>
          const line = new WebSocket('ws://127.0.0.1:${(orderSocket.address() as AddressInfo).port}');
          </script>`);
      },
    }),
  ]);
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  ({ id: botId, threadId } = await tolva.mainBot());
  const server = { displayName: 'My server', url: model.url };
  const { body } = await tolva.call('POST', '/api/instances/openai-compat', server);
  const modelSelection = { instanceId: body.instanceId, model: 'large' };
  await tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection });
});

beforeEach(() => {
  site.requests.length = 0;
});

afterAll(async () => {
  await tolva.remove();
  await model.stop();
  site.close();
  orderSocket.close();
});

/**
 * Calls a browser tool. `ref` is the visible name of an element, which is looked up in the page
 * text as a model would do.
 */
const callTool = (name: string, input: Record<string, unknown>): Reply => ({
  get calls() {
    const results = model.requests.at(-1)?.messages.map(({ content }) => content);
    const named = new RegExp(`\\[(\\w+) \\w+ "${input.ref}"`, 'g');
    const ref = [...(results?.join('\n') ?? '').matchAll(named)].at(-1)?.[1];
    const args = JSON.stringify({ what: 'It', sends: false, ...input, ...(ref && { ref }) });
    return [{ name: `agent_browser_${name}`, arguments: args }];
  },
});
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

async function respond({ card }: MessageRecord, behavior: string): Promise<MessageRecord> {
  const body = { requestId: card?.requestId, behavior };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, body);
  return (await tolva.waitUntilIdle()).at(-1) as MessageRecord;
}

const orders = () => site.requests.map(({ path }) => path).filter((path) => /^\/order/.test(path));

const isHeld = () =>
  (tolva.engine.browsers.find(botId)?.interceptor?.findHeld(threadId) ?? []).length > 0;

/** A slow reply, which gives the page time to send something in the meantime. */
const withDelay = (reply: Reply): Reply => ({
  ...reply,
  get after() {
    return expect.poll(isHeld, longTimeout).toBe(true);
  },
});

test('reading a shop needs no approval, also if its pages send statistics', async () => {
  const sort = callTool('select', { ref: 'Sort by', option: 'Price' });
  const scroll = callTool('press', { key: 'PageDown' });
  const read = [callTool('snapshot', {}), scroll, press('Show more'), sort, press('Green tea')];
  model.replies = [open, ...read, { text: 'Tea.' }];
  expect((await tolva.ask('What do they have?')).text).toBe('Tea.');
  const countHits = () => site.requests.filter(({ path }) => path === '/hits').length;
  await expect.poll(countHits, longTimeout).toBe(3);
  expect(site.requests).toContainEqual({ method: 'POST', path: '/teas', body: 'page=2' });
  expect(site.requests).toContainEqual({ method: 'POST', path: '/v1/next', body: '7' });
});

test('a link that adds to the cart waits for approval', async () => {
  model.replies = [open, press('Two tins'), withDelay({ text: 'Done.' })];
  expect((await tolva.ask('Take two')).card?.subtitle).toMatch(/\/cart\/add/);
  expect(site.requests.filter(({ path }) => path === '/cart/add')).toEqual([]);
});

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
  model.replies = [open, order, withDelay({ text: 'Done.' })];
  const asked = await tolva.ask('Order tea');
  expect(asked.card?.title).toMatch(/^(Press|Send)/);
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  expect(orders()).toEqual([expect.stringContaining(`?${way === 'keys' ? 'gift' : way}`)]);
});

test('on a checkout page with a WebSocket, any unclear press needs approval', async () => {
  const receivedOrders: string[] = [];
  const connected = once(orderSocket, 'connection').then(([socket]) =>
    socket.on('message', (data: Buffer) => receivedOrders.push(String(data))),
  );
  model.replies = [visit('/checkout'), press('Fine')];
  const asked = await tolva.ask('Order tea');
  await connected;
  expect([asked.card?.title, receivedOrders]).toEqual([expect.stringMatching(/^Press “Fine”/), []]);
  model.replies = [{ text: 'Ordered.' }];
  await respond(asked, 'allow');
  await expect.poll(() => receivedOrders, longTimeout).toEqual(['tea']);
});

test('an address that places an order needs approval once, also right after a press', async () => {
  model.replies = [open, press('Green tea'), visit('/order/place?soon=1')];
  const asked = await tolva.ask('Order tea');
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  expect(orders()).toEqual(['/order/place?soon=1']);
});

test('a request that a page sends late needs approval before the bot continues', async () => {
  model.replies = [open, press('Later'), withDelay(callTool('snapshot', {}))];
  const asked = await tolva.ask('Order tea');
  expect(asked.card?.title).toMatch(/^Send/);
  model.replies = [{ text: 'Ordered.' }];
  await respond(asked, 'allow');
  expect(orders()).toEqual(['/order?late']);
  const steps = (await tolva.messages()).flatMap(({ tool }) => tool?.label ?? []);
  // The order may be the last step or the one before it, because the bot may already have done
  // another step.
  expect(steps.slice(-2)).toContain(`Sent to ${new URL(site.urlOf('/')).host}`);
});

test('the user is asked about a request that a page sends after the last word of the bot', async () => {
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
  await expect.poll(async () => (await readRun())?.status, longTimeout).toBe('completed');
  await expect.poll(async () => (await readRun())?.status, longTimeout).toBe('waiting');
  const runThread = (await readRun())?.threadId ?? '';
  const last = (await tolva.messages(runThread)).at(-1);
  expect(last?.card).toMatchObject({
    title: expect.stringMatching(/^Send this to/),
    subtitle: expect.stringMatching(/\/order\nLast: \nTo: Åsa\nTea: 1$/),
  });
  const { rows } = (await tolva.call<{ rows: { title: string }[] }>('GET', '/api/inbox')).body;
  expect(rows.map(({ title }) => title)).toContain(last?.card?.title);
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  const answer = { requestId: last?.card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${runThread}/respond`, answer);
  await expect.poll(async () => (await readRun())?.status, longTimeout).toBe('completed');
  expect(orders()).toEqual(['/order?last&to=%C3%85sa']);
});

test('a denied order is never sent, also not after the page is opened again', async () => {
  model.replies = [open, press('Continue')];
  const asked = await tolva.ask('Order tea');
  expect(asked.card?.subtitle).toContain('Tea: 1');
  model.replies = [{ text: 'Then not.' }];
  const end = await respond(asked, 'deny');
  expect(end).toMatchObject({ text: 'Then not.' });
  expect(end.card).toBeUndefined();
  model.replies = [open, { text: 'Here.' }];
  await tolva.ask('Open it again');
  expect(orders()).toEqual([]);
});

test('an approved press is repeated after a reload of the page without a second question', async () => {
  model.replies = [open, press('Continue')];
  const asked = await tolva.ask('Order tea');
  const tab = (await tolva.engine.browsers.find(botId)?.open())?.active;
  await tab?.page.reload();
  model.replies = [callTool('snapshot', {}), press('Continue'), { text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  expect(orders()).toEqual(['/order?script']);
  model.replies = [press('Continue')];
  expect((await tolva.ask('Once more')).card?.title).toMatch(/^Send/);
});
