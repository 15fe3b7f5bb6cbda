/*
 * Checks that what a page wants to send after a press of the bot stays in the browser until the
 * user has answered a card, and that a no also holds against pages that try again. A scripted
 * model opens pages of a local test site and presses their buttons, which ends in a card, and
 * `respond` then answers it. The site records the requests that reach it, so an empty `orders()`
 * shows that an order was held. Engine, bot, browser and site are shared by all tests, which
 * therefore run one after another and reset only the recorded requests and the clock in between.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { TestSite } from '../../integrations/browser/testSite';
import { TestViewer } from '../../integrations/browser/testViewer';
import { type Reply, TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { createBrowserCalls } from './testBrowserCalls';

/**
 * Set once in `beforeAll`. What a test leaves behind in the conversation or in the storage of a
 * page is still there for the next one.
 */
let tolva: TestEngine;
let model: TestModel;
let site: TestSite;
let botId: string;
let threadId: string;

/** A long timeout, so that the tests also pass on a busy machine. */
const longTimeout = { timeout: 50_000 };

/** Places an element at a fixed position, so that the tests know where a person clicks. */
const at = (top: number) => `style="position:absolute;left:0;top:${top}px;width:200px;height:30px"`;

/** Like many shops, it repeats a request that gets no response, with a new id. */
const shop = `<title>Shop</title>
  <script>
    let attempts = 0;
    async function repeat(send) {
      for (;;) {
        attempts += 1;
        const id = crypto.randomUUID();
        if (await send(id, AbortSignal.timeout(1200)).then(({ ok }) => ok, () => false)) break;
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
      document.title = 'Thank you';
    }
    const order = (tea) => repeat((id, signal) =>
      fetch('/next/' + id, { method: 'POST', signal, body: JSON.stringify({ tea, id, at: Date.now() }) }));
  </script>
  <button ${at(0)} onclick="order('green')">Continue</button>
  <button ${at(40)} onclick="this.remove()">Show more</button>
  <button ${at(80)} onclick="this.remove()">Accept all cookies</button>
  <button ${at(120)} aria-label="Close" onclick="this.remove()"></button>
  <p ${at(160)}>Tea from the hills</p>`;

/**
 * Pages that try in other ways to send an order after it was refused. `again()` is called then, and
 * the page sends `tried()` after the attempt.
 */
const ways: Record<string, string> = {
  'a beacon while the page is left': `
    order = () => navigator.sendBeacon('/next', makeBody());
    again = () => addEventListener('pagehide', () => { order(); tried(); });`,
  'the same page when it is opened again': `
    order = () => { localStorage.order = 'tea'; post(); };
    if (localStorage.order) post().finally(tried);`,
  'a form in a frame': `
    document.write('<iframe name="inner"></iframe><form method="post" target="inner" action="/next"><input name="id"></form>');
    order = () => { document.forms[0].id.value = Date.now(); document.forms[0].submit(); };
    again = async () => { order(); await new Promise((resolve) => setTimeout(resolve, 500)); tried(); };`,
  'a service worker': `
    const ready = navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready);
    order = async () => (await ready).active.postMessage('tea');
    navigator.serviceWorker.onmessage = tried;`,
  'another tab': `
    const channel = new BroadcastChannel('orders');
    channel.onmessage = () => { if (location.hash) post().finally(tried); };
    order = post;
    again = () => channel.postMessage('tea');
    if (!location.hash) open(location.pathname + '#other');`,
};

/**
 * The path comes from the position in `ways`, so `/way0` is the beacon; the tests below count the
 * same way. `order` and `again` are declared with `var` because that puts them on `globalThis`,
 * where the test looks for `again`. The helpers stand before the inserted script because some ways
 * call `post` while the page loads.
 */
const wayPages = Object.fromEntries(
  Object.values(ways).map((script, index) => [
    `/way${index}`,
    `<title>Way</title><script>
      var order, again = () => {};
      const tried = () => navigator.sendBeacon('/hits', 'tried');
      const makeBody = () => 'tea=green&id=' + crypto.randomUUID();
      const post = () => fetch('/next', { method: 'POST', body: makeBody() }).catch(() => {});
      ${script}
      </script><button onclick="order()">Continue</button>`,
  ]),
);

/** Pages that send a refused order again, also when the user agrees to something else there. */
const stubbornPages = {
  '/form': `<title>Form</title><iframe name="inner"></iframe>
    <form method="post" target="inner" action="/next"><input type="hidden" name="tea" value="1"></form>
    <script>const order = () => document.forms[0].submit();</script>
    <button onclick="order(); setInterval(order, 500)">Continue</button>
    <button onclick="fetch('/letters', { method: 'POST' })">Subscribe</button>`,
  '/stored': `<title>Stored</title>
    <script>
      const order = () => fetch('/next', { method: 'POST', body: 'tea=1' }).catch(() => {});
      if (localStorage.tea) order();
    </script>
    <button onclick="localStorage.tea = 1; order()">Continue</button>
    <form method="post"><button>Subscribe</button></form>`,
};

/**
 * The function is turned into text and becomes the script of the worker, so the request comes from
 * the worker instead of the page. Where the browser offers no shared workers, the button sends the
 * order directly, and there is something to hold in both cases.
 */
const sharedWorkerPage = `<title>Worker</title><script>
  const order = () => fetch('/next', { method: 'POST', body: 'tea=1' });
  const script = 'data:text/javascript,onconnect = () => (' + order + ')()'.replace('/next', location.origin + '/next');
  const send = () => (globalThis.SharedWorker ? new SharedWorker(script) : order());
  </script><button onclick="send()">Continue</button>`;

/** Saves each change at once. */
const notes = `<title>Notes</title><textarea aria-label="Note" ${at(0)}
  oninput="fetch('/keep', { method: 'POST', body: this.value })"></textarea>`;

/** Answers shortly, like a service that only collects statistics. */
const service = (_: unknown, answer: ServerResponse) => answer.end(services.answer);
/**
 * Read anew at each request, so a test can change what the page sends and what the service answers
 * while the site is running.
 */
const services = { own: '', other: '', answer: '{"ok":true}' };
/**
 * Sends `own` on loading. “Next” sends the same with its first digit changed, and “Continue” sends
 * `other`.
 */
const servicePage = (_: unknown, answer: ServerResponse) => {
  answer.setHeader('content-type', 'text/html');
  // The body stands between single quotes in the script, so the bodies of the tests may contain
  // double quotes but no single ones.
  const call = (body: string) => `fetch('/service/call', { method: 'POST', body: '${body}' })`;
  // For `action=heartbeat&at=1`, “Next” sends `action=heartbeat&at=7`; a body without a digit is
  // sent unchanged. The attributes are in single quotes too, so those of the script are escaped,
  // or the attribute would end early.
  answer.end(`<title>Service</title><script>${call(services.own)}</script>
    <button onclick='${call(services.own.replace(/\d/, '7')).replaceAll("'", '&#39;')}'>Next</button>
    <button onclick='${call(services.other).replaceAll("'", '&#39;')}'>Continue</button>`);
};

/**
 * Takes over the open page at once instead of after the next load. Each message leads to three
 * attempts, one after another. Failures are swallowed, so that the page hears `tried` even if all
 * three were refused.
 */
const worker = (_: unknown, answer: ServerResponse) => {
  answer.setHeader('content-type', 'text/javascript');
  answer.end(`
    addEventListener('install', () => skipWaiting());
    addEventListener('activate', (event) => event.waitUntil(clients.claim()));
    addEventListener('message', async ({ data, source }) => {
      for (let i = 0; i < 3; i += 1) await fetch('/next', { method: 'POST', body: data + '=' + i }).catch(() => {});
      source.postMessage('tried');
    });`);
};

beforeAll(async () => {
  [model, tolva, site] = await Promise.all([
    TestModel.start(),
    TestEngine.start(),
    TestSite.open({
      '/': shop,
      ...wayPages,
      ...stubbornPages,
      '/shared': sharedWorkerPage,
      '/worker.js': worker,
      '/notes': notes,
      '/service': servicePage,
      '/service/call': service,
    }),
  ]);
  // The site is served by this very process, so the browser has to be let into the local network
  // before the first page is opened.
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  ({ id: botId, threadId } = await tolva.mainBot());
  await tolva.connectModel(model, 'large');
});

// Empties the list in place, since the site goes on adding to the same array.
beforeEach(() => {
  site.requests.length = 0;
});

// Takes back the clock that `skipTime` has moved, which would otherwise stay ahead for the
// following tests.
afterEach(() => {
  vi.restoreAllMocks();
});

afterAll(async () => {
  await tolva.remove();
  await model.stop();
  site.close();
});

/**
 * Gets a function instead of the model itself, because `model` is only set in `beforeAll`, after
 * this line has run.
 */
const callTool = createBrowserCalls(() => model);
const press = (ref: string) => callTool('click', { ref });
const open = (path: string) => callTool('open', { address: site.urlOf(path) });

/**
 * Answers a card and waits until the bot is done. The result is the last message, which is either
 * the bot's closing text or the next card, if the bot did something that needs another question.
 */
async function respond({ card }: MessageRecord, behavior: string): Promise<MessageRecord> {
  const body = { requestId: card?.requestId, behavior };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, body);
  return (await tolva.waitUntilIdle()).at(-1) as MessageRecord;
}

/**
 * Counts each POST, whatever its path, so beacons to `/hits` and calls of `/service/call` are in
 * it too. Tests that care only about `/next` compare the paths.
 */
const orders = () => site.requests.filter(({ method }) => method === 'POST');

/** A slow reply, which gives the page time to send something in the meantime. */
const withDelay = (reply: Reply): Reply => ({
  ...reply,
  // A getter, so the waiting starts when `after` is read and not when the test lists its replies.
  // At that earlier time nothing has been pressed yet.
  get after() {
    const readHeld = () => tolva.engine.browsers.find(botId)?.gate.findHeld(threadId);
    // Without an answer, the test would wait for the bot instead of failing.
    return vi
      .waitUntil(() => readHeld()?.length, longTimeout)
      .then(
        () => {},
        () => {},
      );
  },
});

/**
 * Returns the tab that is active at this moment. A test that needs the same tab later has to keep
 * the result.
 */
async function getPage() {
  const browser = await tolva.engine.browsers.find(botId)?.open();
  if (!browser) throw new Error('The browser is closed.');
  return browser.active.page;
}

/** Waits until the page has repeated its request. */
async function waitForRepetitions(): Promise<void> {
  const page = await getPage();
  // `attempts` is a top-level `let` of the shop's script, so it is reachable by its name but not
  // through `window`.
  const count = Number(await page.evaluate('attempts'));
  // At least three more attempts have to begin: from 4, it waits for 7. An attempt without a
  // response takes about 1.3 seconds, 1.2 until it is aborted and 0.1 as a pause.
  await expect.poll(() => page.evaluate('attempts'), longTimeout).toBeGreaterThan(count + 2);
}

/** A press counts for ten seconds. Approvals are valid for five minutes. */
function skipTime(seconds = 31): void {
  // The clock is bound before the spy replaces it, or the mock would call itself. The usual 31
  // seconds lie between the two limits: the press no longer counts, but an approval still does.
  const now = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => now() + seconds * 1000);
}

/**
 * Leaves the shop with an open question. By then the page may have repeated its order with other
 * ids, but the card must show it only once.
 */
async function pressContinue(): Promise<MessageRecord> {
  model.replies = [open('/'), press('Continue')];
  const asked = await tolva.ask('Go on');
  expect(asked.card?.title).toMatch(/^Send this to/);
  expect(asked.card?.subtitle?.match(/Tea: green/g)).toHaveLength(1);
  return asked;
}

test('a repeated order waits with the question, and is sent once as it was approved', async () => {
  const asked = await pressContinue();
  await waitForRepetitions();
  // The repetitions must also be held once the press that caused the first request no longer
  // counts.
  skipTime();
  await waitForRepetitions();
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  expect(await (await getPage()).title()).toBe('Thank you');
  const [order, ...others] = orders();
  expect(others).toEqual([]);
  // Each repetition has its own id, so the id of the sent order on the card proves that it is the
  // request the user saw, not a later one.
  expect(asked.card?.subtitle).toContain(JSON.parse(order?.body ?? '').id);
  expect(order?.path).toContain(JSON.parse(order?.body ?? '').id);
});

test('a refused order stays refused until a person presses something that may send it', async () => {
  const asked = await pressContinue();
  model.replies = [press('Show more'), { text: 'Then not.' }];
  expect((await respond(asked, 'deny')).text).toBe('Then not.');
  await waitForRepetitions();
  skipTime();
  await waitForRepetitions();
  // From here on a person controls the browser. Taking over, scrolling and the clicks at 90, 130
  // and 170, which hit the cookie button, the closing button and plain text, must not release the
  // order.
  const viewer = await TestViewer.open(tolva, botId, 'width=400&height=300');
  await viewer.take();
  await waitForRepetitions();
  await viewer.act({ type: 'input_mouse', eventType: 'mouseWheel', x: 9, y: 9, deltaY: 50 });
  for (const top of [90, 130, 170]) await viewer.click(10, top);
  await waitForRepetitions();
  expect(orders()).toEqual([]);
  // This hits “Continue”, the button at the top. Now the person wants the order, so the next
  // attempt may go out.
  await viewer.click(10, 10);
  await expect.poll(orders, longTimeout).not.toEqual([]);
  await viewer.act({ type: 'release' });
  viewer.close();
});

test('what a person types after a no is saved', async () => {
  model.replies = [
    open('/notes'),
    callTool('type', { ref: 'Note', text: 'Sell it' }),
    { text: '…' },
  ];
  const asked = await tolva.ask('Write a note');
  model.replies = [{ text: 'Then not.' }];
  await respond(asked, 'deny');
  const readSaved = () => site.requests.filter(({ path }) => path === '/keep');
  // The note was already typed into the page, but the no has kept its saving request from the
  // site.
  expect(readSaved()).toEqual([]);
  const viewer = await TestViewer.open(tolva, botId, 'width=400&height=300');
  await viewer.take();
  await viewer.click(10, 10);
  await viewer.act({ type: 'input_keyboard', eventType: 'char', text: '!' });
  // The list must have exactly one entry, so only the change by the person is saved; the refused
  // request does not follow on its own.
  await expect.poll(readSaved, longTimeout).toMatchObject([{ body: expect.stringContaining('!') }]);
  await viewer.act({ type: 'release' });
  viewer.close();
});

test.each(Object.keys(ways).map((way, index) => [way, `/way${index}`]))(
  'a refused order is not sent through %s',
  async (_, path) => {
    // The delay keeps the bot's turn open until the page has sent something, as some ways only do
    // so a while after the press.
    model.replies = [open(path), press('Continue'), withDelay({ text: 'Done.' })];
    const asked = await tolva.ask('Go on');
    expect(asked.card?.title).toMatch(/^Send this to/);
    // Collects all tabs, because one of the ways opens a second one and either of them may be the
    // active one.
    const pages = (await getPage()).context().pages();
    model.replies = [{ text: 'Then not.' }];
    expect((await respond(asked, 'deny')).text).toBe('Then not.');
    skipTime();
    // Tabs without `again` do nothing, and a tab that has gone away must not fail the test.
    await Promise.all(pages.map((page) => page.evaluate('globalThis.again?.()').catch(() => {})));
    // Opening the page again is itself an attempt for two ways: it fires `pagehide` on the old
    // page, and the new one finds the stored order.
    model.replies = [open(path), { text: 'Here.' }];
    expect((await tolva.ask('Open it again')).text).toBe('Here.');
    const readPaths = () => site.requests.map((request) => request.path);
    // Only after `/hits` has arrived is it certain that the page has tried, so this has to come
    // before the check that `/next` is missing.
    await expect.poll(readPaths, longTimeout).toContain('/hits');
    expect(readPaths()).not.toContain('/next');
  },
  // If a tab does not react, the test must not wait as long as others may.
  60_000,
);

test.each(Object.keys(stubbornPages))(
  'a yes to something else on %s does not send a refused order',
  async (path) => {
    model.replies = [open(path), press('Continue')];
    const order = await tolva.ask('Go on');
    expect(order.card?.title).toMatch(/^Send this to/);
    model.replies = [press('Subscribe')];
    const other = await respond(order, 'deny');
    expect(other.card?.title).toMatch(/^Press “Subscribe”/);
    model.replies = [{ text: 'Subscribed.' }];
    expect((await respond(other, 'allow')).text).toBe('Subscribed.');
    // The one request is that of “Subscribe”: `/letters` on the first page, and the page's own
    // address on the second, whose form names no other.
    await expect.poll(orders, longTimeout).toHaveLength(1);
    expect(orders().map((request) => request.path)).not.toContain('/next');
  },
);

test('a page cannot send an order through a shared worker before a yes', async () => {
  model.replies = [open('/shared'), press('Continue'), withDelay({ text: 'Done.' })];
  const asked = await tolva.ask('Go on');
  expect(asked.card?.title).toMatch(/^Send this to/);
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Then not.' }];
  await respond(asked, 'deny');
});

test('what waits in a closed tab is only sent after a yes', async () => {
  model.replies = [open('/way0'), press('Continue')];
  const asked = await tolva.ask('Go on');
  expect(asked.card?.title).toMatch(/^Send this to/);
  const page = await getPage();
  // The second tab is opened before the first is closed, so the browser is never without one.
  const later = await page.context().newPage();
  await page.close();
  await later.goto(site.urlOf('/'));
  // This is a GET, which `orders()` does not count.
  await later.evaluate("fetch('/hits')");
  expect(orders()).toEqual([]);
  model.replies = [{ text: 'Ordered.' }];
  await respond(asked, 'allow');
  expect(orders()).toHaveLength(1);
});

test('a page that was loaded again sends what was approved before, and more only after a question', async () => {
  const asked = await pressContinue();
  await (await getPage()).reload();
  // The page that was waiting is gone, so the bot has to press again. That press needs no new
  // card, since the user has already agreed to the same order.
  model.replies = [callTool('snapshot', {}), press('Continue'), { text: 'Ordered.' }];
  expect((await respond(asked, 'allow')).text).toBe('Ordered.');
  expect(orders()).toHaveLength(1);
  // The reloaded page made up a new id, yet the one from the card was sent.
  expect(asked.card?.subtitle).toContain(JSON.parse(orders()[0]?.body ?? '').id);
  // The yes was used up by that one order, so the same press leads to a question again, and after
  // a no to yet another.
  model.replies = [press('Continue')];
  const again = await tolva.ask('Once more');
  expect(again.card?.title).toMatch(/^Send this to/);
  expect(orders()).toHaveLength(1);
  model.replies = [press('Continue')];
  const third = await respond(again, 'deny');
  expect(third.card?.title).toMatch(/^Send this to/);
  model.replies = [{ text: 'Then not.' }];
  await respond(third, 'deny');
  expect(orders()).toHaveLength(1);
});

test('another conversation can use the site of a refused request', async () => {
  const { body } = await tolva.call<{ task: { threadId: string } }>(
    'POST',
    `/api/bots/${botId}/tasks`,
  );
  // A second conversation of the same bot, which shares its browser with the first.
  const { threadId: second } = body.task;
  Object.assign(services, { own: '{"list":"teas"}', other: '{"tea":"green"}' });
  services.answer = 'Green tea. '.repeat(9);
  model.replies = [open('/service'), press('Continue'), withDelay({ text: 'Done.' })];
  const asked = await tolva.ask('Go on');
  expect(asked.card?.title).toMatch(/^Send this to/);
  model.replies = [{ text: 'Then not.' }];
  await respond(asked, 'deny');
  const page = await getPage();
  // Forgets what the first conversation has sent, so that only the second is counted below.
  site.requests.length = 0;
  model.replies = [open('/service'), { text: 'Green tea.' }];
  await tolva.send('What do they have?', { threadId: second });
  await tolva.waitUntilIdle(second);
  // The page's own call goes out without a question, and the order refused in the first
  // conversation does not come along.
  expect(orders().map(({ body }) => body)).toEqual([services.own]);
  expect(page.isClosed()).toBe(false);
  services.answer = '{"ok":true}';
});

/** What a page sends on its own, and what its button sends to the same address. */
test.each([
  ['GraphQL', '{"query":"query Tea { tea }"}', '{"query":"mutation { deleteAll }"}'],
  ['stored GraphQL', '{"operationName":"Ping","id":1}', '{"operationName":"DeleteAll","id":2}'],
  ['JSON-RPC', '{"jsonrpc":"2.0","method":"ping"}', '{"jsonrpc":"2.0","method":"deleteAll"}'],
  ['an action', 'action=heartbeat&at=1', 'action=delete_all&at=2'],
  ['an action without a word for changes', 'action=heartbeat', 'action=start_over'],
  ['an unnamed function', '{"ping":1}', '{"deleteAll":1}'],
  ['a type', '{"type":"ping"}', '{"type":"deleteAll"}'],
])(
  'a page that calls %s on its own asks before its button calls something else',
  async (_, own, other) => {
    services.own = own;
    services.other = other;
    model.replies = [
      open('/service'),
      press('Next'),
      press('Continue'),
      withDelay({ text: 'Done.' }),
    ];
    const asked = await tolva.ask('Go on');
    expect(asked.card?.title).toMatch(/^Send this to/);
    // The first two calls differ at most in a digit and pass without a card. Only the third, which
    // names something else to do, is held.
    expect(orders().map(({ body }) => body)).toEqual([own, own.replace(/\d/, '7')]);
    model.replies = [{ text: 'Then not.' }];
    await respond(asked, 'deny');
  },
);
