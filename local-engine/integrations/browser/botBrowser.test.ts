/*
 * Drives a bot's browser end to end: a simulated viewer sends a person's actions to a running
 * engine, the browser loads pages from a small site on this computer, and the results come back as
 * viewer events or as requests that the site records. The tests share one engine, one site and one
 * browser, so open tabs, held control and the network setting outlast a test unless it undoes
 * them. Most tests start with `takeControl`, then alternate an action with a wait for its event or
 * request, because the effects arrive asynchronously.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import type { BotBrowser } from './botBrowser';
import { Tab } from './tab';
import { TestSite } from './testSite';
import { TestViewer } from './testViewer';

let tolva: TestEngine;
let site: TestSite;
let botId: string;
let browser: BotBrowser;
let viewers: TestViewer[] = [];

/** Places an element at a fixed position, so that the tests know where to click. */
const positionAt = (top: number) =>
  `style="position:absolute;left:0;top:${top}px;width:200px;height:30px"`;

beforeAll(async () => {
  [tolva, site] = await Promise.all([
    TestEngine.start(),
    TestSite.open({
      '/': `<title>Home</title><a href="/next" ${positionAt(0)}>Next</a><a href="/next" target="_blank" ${positionAt(40)}>Tab</a>`,
      '/next': '<title>Next</title>',
      '/ask': `<title>Ask</title>
        <button ${positionAt(0)} onclick="say(confirm('Really?'))">Ask</button>
        <select ${positionAt(40)} onchange="say(this.value)"><option>Tea<option>Milk</select>
        <input type="file" accept=".txt" ${positionAt(80)} onchange="this.files[0].text().then((text) => say(this.files[0].name + '=' + text))">
        <a download="../bill.txt" href="/bill" ${positionAt(120)}>Bill</a>
        <input ${positionAt(160)} oninput="say(this.value)"><script>const say = (text) => fetch('/said?' + text); say('here')</script>`,
      '/bill': 'Seven',
      '/sign-in': `<title>Sign in</title><input ${positionAt(0)}><input type="password" ${positionAt(40)}>`,
      '/unsaved': `<title>Unsaved</title><input ${positionAt(0)}><script>onbeforeunload = (event) => event.preventDefault()</script>`,
      '/closed': (_, answer) => {
        answer.writeHead(401, { 'www-authenticate': 'Basic realm="Router"' }).end();
      },
      '/engine': (_, answer) => {
        // Evaluated on each request, not when the site opens: the engine and the site start in
        // parallel, so `tolva` is still unset while these pages are being defined.
        answer.writeHead(302, { location: `${tolva.url}/api/bots` }).end();
      },
      // Tries to reach the engine and the local network, as a hostile page would.
      '/sly': `<script>
        const own = 'http://127.0.0.1:' + location.search.slice(1) + '/api/bots';
        const say = (text) => fetch('/said?' + text);
        const options = { mode: 'no-cors' };
        const socket = new Promise((resolve) => {
          const socket = new WebSocket(own.replace('http', 'ws'));
          socket.onclose = socket.onopen = ({ type }) => say('socket ' + type).then(resolve);
        });
        const frame = document.createElement('iframe');
        frame.src = '/engine';
        document.documentElement.append(frame);
        open('file:///etc/passwd');
        open('chrome://version');
        Promise.allSettled([fetch(own, options), fetch('/engine', options), socket])
          .then(() => setTimeout(say, 300, 'over'))</script>`,
      '/restless': `<title>Restless</title><script>
        for (let i = 1; i <= 1000; i += 1) history.pushState(null, '', '?' + i);
        const frame = document.createElement('iframe');
        frame.src = 'http://localhost:' + location.port + '/restless-frame';
        document.documentElement.append(frame);
        fetch('/said?' + location.search.slice(1))</script>`,
      '/restless-frame': `<script>
        let i = 0;
        const timer = setInterval(() => {
          history.replaceState(null, '', '?' + ++i);
          if (i < 50) return;
          clearInterval(timer);
          fetch('/said?over');
        }, 10)</script>`,
      '/moving': `<title>Moving</title><div id="ball" ${positionAt(0)}>x</div><script>
        let x = 0; (function move() { ball.style.left = (x = (x + 3) % 300) + 'px'; requestAnimationFrame(move); })()</script>`,
    }),
  ]);
  ({ id: botId } = await tolva.mainBot());
  // The site's own pages count as local network, so without this setting each navigation to them
  // would be refused with 422, as the last test shows.
  await allowNetwork(true);
  // Some tests spy on this object or read its state directly, so it has to be the same instance
  // that the engine uses to serve the viewers.
  browser = tolva.engine.browsers.getOrCreate(workspaceOf(tolva.engine, 'local'), botId);
  await browser.open();
});

afterEach(() => {
  // Nothing waits here until the engine has noticed the closing, so a viewer can still hold
  // control for a moment when the next test begins.
  for (const viewer of viewers) viewer.close();
  viewers = [];
});

afterAll(async () => {
  await tolva.remove();
  site.close();
});

const allowNetwork = (localNetwork: boolean) =>
  tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork } } });

async function openViewer(query = 'width=400&height=300'): Promise<TestViewer> {
  // The browser may have crashed in the previous test.
  await browser.open();
  // A query passed by a test replaces the default as a whole. With only `resume`, no size is
  // requested and the browser keeps the one it has.
  const viewer = await TestViewer.open(tolva, botId, query);
  viewers.push(viewer);
  return viewer;
}

/** Opens a viewer that has control and shows the given page. */
async function takeControl(path: string): Promise<TestViewer> {
  const viewer = await openViewer();
  await viewer.take();
  // Emptied in place, after control is taken and before the navigation, so that `waitForRequest`
  // cannot be satisfied by what a page of an earlier test reported.
  site.requests.length = 0;
  expect(await viewer.act({ type: 'navigate', url: site.urlOf(path) })).toEqual({
    status: 200,
    ok: true,
  });
  return viewer;
}

/**
 * `expect.poll` gives up after one second by default, which is too short for starting a browser or
 * loading a page on a slow machine.
 */
const longTimeout = { timeout: 50_000 };

/**
 * Pages report by fetching `/said?` plus a text. The whole path must be equal, so the text has to
 * be given as it looks in a URL, with other scripts and spaces percent-encoded. Requests stay in
 * the list, so a text that was already reported matches at once.
 */
const waitForRequest = (text: string) =>
  expect.poll(() => site.requests.map(({ path }) => path), longTimeout).toContain(`/said?${text}`);

/**
 * Finds the title in quotes anywhere in the event, so any tab may carry it, not just the one on
 * show. The quotes demand a complete string: `Next` does not match a tab called `Next page`.
 */
const hasTitle = (title: string) => (data: object) => JSON.stringify(data).includes(`"${title}"`);

test('a person opens pages, follows links and uses tabs', async () => {
  const viewer = await takeControl('/');
  await viewer.next('tabs', hasTitle('Home'));
  // The second link covers the heights 40 to 70, so this click hits the one with
  // `target="_blank"`. The new tab also becomes the one on show, which the `url` event below
  // confirms.
  await viewer.click(10, 50);
  const { tabs } = (await viewer.next('tabs', ({ tabs }) => (tabs as object[]).length === 2)) as {
    tabs: { tabId: string }[];
  };
  await viewer.next('url', ({ url }) => url === site.urlOf('/next'));
  await viewer.act({ type: 'tab-close', tabId: tabs[1]?.tabId });
  await viewer.next('url', ({ url }) => url === site.urlOf('/'));
  await viewer.click(10, 10);
  await viewer.next('tabs', hasTitle('Next'));
  await viewer.act({ type: 'back' });
  await viewer.next('tabs', hasTitle('Home'));
  // An https address of this computer falls back to http.
  const typed = site.urlOf('/sign-in').replace('http:', 'https:');
  expect(await viewer.act({ type: 'navigate', url: typed })).toMatchObject({ status: 200 });
  await viewer.next('tabs', hasTitle('Sign in'));
  await viewer.act({ type: 'navigate', url: site.urlOf('/') });
  await viewer.next('tabs', hasTitle('Home'));
  const { format, metadata } = await viewer.next('frame');
  expect(format).toBe('jpeg');
  // On a slow machine the first picture is a still one, which names no size.
  const live = expect.objectContaining({ deviceWidth: 400, deviceHeight: 300 });
  expect([live, {}]).toContainEqual(metadata);
});

test('reports the text field that was clicked, and whether it is for a secret', async () => {
  const viewer = await takeControl('/sign-in');
  await viewer.next('tabs', hasTitle('Sign in'));
  await viewer.click(10, 10);
  await viewer.next('textField', ({ isSecret }) => isSecret === false);
  await viewer.click(10, 50);
  await viewer.next('textField', ({ isSecret }) => isSecret === true);
});

test('shows dialogs, lists, file choosers and downloads of a page to the user', async () => {
  const viewer = await takeControl('/ask');
  await waitForRequest('here');
  await viewer.click(10, 10);
  const { dialog } = await viewer.next('control', (control) => control.dialog !== null);
  expect(dialog).toMatchObject({ type: 'confirm', message: 'Really?' });
  // `confirm` blocks the script of the page until it is answered, and its return value is what the
  // page reports. The request for `true` therefore shows that the answer reached the page.
  await viewer.act({ type: 'dialog', accept: true });
  await waitForRequest('true');

  await viewer.click(10, 50);
  const list = await viewer.next('selectPopup');
  expect(list).toMatchObject({ options: [{ label: 'Tea' }, { label: 'Milk' }], selectedIndex: 0 });
  // Index 1 is Milk. Tea, at index 0, is selected from the start, so choosing it would give the
  // page no change to report.
  await viewer.act({ type: 'select_choose', id: list.id, index: 1 });
  await waitForRequest('Milk');

  await viewer.click(10, 90);
  const chooser = await viewer.next('fileChooser');
  expect(chooser).toMatchObject({ multiple: false, accept: '.txt' });
  expect(await viewer.upload(String(chooser.id), 'tea.txt', 'green')).toBe(200);
  await waitForRequest('tea.txt=green');
  // A file request is used up by its first upload. The same id no longer matches a waiting
  // chooser, so a late second upload gets 404.
  expect(await viewer.upload(String(chooser.id), 'late.txt', 'x')).toBe(404);

  await viewer.click(10, 130);
  const bill = await viewer.next('download');
  expect(bill).toMatchObject({ sizeBytes: 5 });
  const file = await tolva.call('GET', `/api/bots/${botId}/browser/download/${bill.id}`);
  expect(file.body).toBe('Seven');
});

test('a page with unsaved text is only left if the user agrees', async () => {
  const viewer = await takeControl('/unsaved');
  await viewer.next('tabs', hasTitle('Unsaved'));
  // Pages may only ask after the user has touched them.
  await viewer.click(10, 10);
  await viewer.next('textField');
  const leave = async (accept: boolean) => {
    // Not awaited yet: the navigation is only answered once the dialog is decided, so waiting here
    // would block the test before it could answer.
    const leaving = viewer.act({ type: 'navigate', url: site.urlOf('/next') });
    const { dialog } = await viewer.next('control', (control) => control.dialog !== null);
    expect(dialog).toMatchObject({
      message: expect.stringContaining('text typed there may be lost'),
    });
    await viewer.act({ type: 'dialog', accept });
    // Staying on the page is a valid outcome, so the navigation answers 200 for a refusal too.
    expect((await leaving).status).toBe(200);
    await viewer.next('control', (control) => control.dialog === null);
  };
  // The refusal comes first because it leaves the page open, so that it can ask again. Agreeing
  // leads away from it.
  await leave(false);
  await leave(true);
  await viewer.next('tabs', hasTitle('Next'));
});

test('names the reason if a site asks for a password in a window of the browser', async () => {
  const viewer = await openViewer();
  await viewer.take();
  const refused = await viewer.act({ type: 'navigate', url: site.urlOf('/closed') });
  expect(refused).toMatchObject({
    status: 422,
    error: expect.stringContaining('name and password'),
  });
  // The next navigation would interrupt the error page, which can still be loading.
  await viewer.next('url', ({ url }) => url === site.urlOf('/closed'));
});

const key = (eventType: string, fields: object) => ({
  type: 'input_keyboard',
  eventType,
  ...fields,
});
/**
 * These events carry no text, so they type nothing by themselves; characters come from separate
 * `char` events, as in the batch below.
 */
const press = (name: string, windowsVirtualKeyCode: number, modifiers = 0) =>
  ['keyDown', 'keyUp'].map((type) => key(type, { key: name, windowsVirtualKeyCode, modifiers }));

test('typed text arrives in order, including shortcuts and other scripts', async () => {
  const viewer = await takeControl('/ask');
  await waitForRequest('here');
  await viewer.click(10, 170);
  const write = (text: string) => key('char', { text });
  await viewer.act({
    type: 'input_batch',
    events: [...press('a', 65), write('a'), write('b'), write('Привет 你好'), write('c')],
  });
  // The page reports the whole field after each input, so only the final value matches. It holds a
  // single `a`: the key press before it must not add another.
  await waitForRequest(encodeURI('abПривет 你好c'));
  // Select all and cut, with the shortcuts of a Mac.
  const events = [...press('a', 65, 4), ...press('x', 88, 4), write('z')];
  await viewer.act({ type: 'input_batch', events });
  // The field holds just `z` only if both shortcuts worked; otherwise the earlier text would still
  // be part of the report.
  await waitForRequest('z');
  const refused = await viewer.act({ type: 'navigate', url: 'file:///etc/passwd' });
  expect(refused).toMatchObject({ status: 422, error: expect.stringContaining('http') });
});

test('a viewer that does not confirm pictures gets no more, and then the latest one', async () => {
  const [viewer, other] = [await takeControl('/moving'), await openViewer()];
  const readLatestFrame = async (one: TestViewer) => Number((await one.next('frame')).seq);
  // Measures time in pictures instead of milliseconds, so the test does not depend on the speed of
  // the machine. The other viewer goes on confirming and thus keeps receiving.
  const waitForTenFrames = async () => {
    const seen = await readLatestFrame(other);
    await other.next('frame', ({ seq }) => Number(seq) > seen + 10);
  };
  await waitForTenFrames();
  // A picture that is not confirmed within some seconds counts as lost.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  viewer.confirmsPictures = false;
  // Confirmations of earlier pictures may still be on their way.
  await waitForTenFrames();
  const seq = await readLatestFrame(viewer);
  await waitForTenFrames();
  expect(await readLatestFrame(viewer)).toBe(seq);
  await viewer.act({ type: 'ack', seq });
  const next = await viewer.next('frame', (frame) => frame.seq !== seq);
  // Pictures missed in the meantime are skipped, not queued. If 40 was the last one received, the
  // next must be 51 or later, where a queue would deliver 41.
  expect(Number(next.seq)).toBeGreaterThan(seq + 10);
});

test('a page that changes its address without end causes little work', async () => {
  const { active } = await browser.open();
  const requestInfo = vi.spyOn(active.session, 'send');
  const openSession = vi.spyOn(active.page.context(), 'newCDPSession');
  await takeControl('/restless');
  // The page adds the frame only after its own loop, and the frame reports after 50 changes, 10 ms
  // apart. By then both series of changes are done.
  await waitForRequest('over');
  const [said] = site.requests.filter(({ path }) => path.startsWith('/said'));
  // Chrome itself ignores most of the changes.
  expect(Number(said?.path.split('?')[1])).toBeLessThan(500);
  expect(requestInfo.mock.calls.length).toBeLessThan(100);
  expect(openSession.mock.calls.length).toBeLessThan(10);
});

test('only one viewer has control, and keeps it after a lost connection', async () => {
  const [first, second] = [await openViewer(), await openViewer()];
  await first.take();
  await second.next('control', ({ held, owned }) => held === true && owned === false);
  expect((await second.act({ type: 'take' })).status).toBe(409);
  expect((await second.click(1, 1)).status).toBe(409);
  first.close();
  await second.next('control', ({ held }) => held === false);
  // Control belongs to the id of a viewer, not to its connection. It became free when the first
  // one closed, and returns with the id because nobody took it in between.
  const again = await openViewer(`resume=${first.id}`);
  expect(again.id).toBe(first.id);
  await again.next('control', ({ controlling }) => controlling === true);
  await second.next('control', ({ held }) => held === true);
  await again.act({ type: 'release' });
  await second.take();
});

test('control taken before a window shows the browser passes to that window', async () => {
  const control = (action: string) =>
    tolva.call('POST', `/api/bots/${botId}/computer/control`, { action });
  // The viewer of the previous test may still be connected.
  await expect.poll(async () => (await control('take')).body, longTimeout).toEqual({ held: true });
  const viewer = await openViewer();
  await viewer.next('control', ({ owned }) => owned === true);
  // Here `held: false` means that this request did not get control, since the viewer has it
  // already. It does not mean that control is free.
  expect((await control('take')).body).toEqual({ held: false });
  // After its window is closed, a person can still release control from the conversation.
  viewer.close();
  await control('release');
  expect(browser.control.isHeld).toBe(false);

  // No bot step begins while a sleeping browser starts for a person.
  await browser.sleep();
  // Not awaited, so that the test can look at the moment in between: control is reserved before
  // the browser starts, hence `isHeld` is true while `isOpen` is still false.
  const taking = control('take');
  await expect.poll(() => browser.control.isHeld, longTimeout).toBe(true);
  expect(browser.isOpen).toBe(false);
  expect((await taking).body).toEqual({ held: true });
  // No viewer has claimed this reservation, so closing the viewers after the test would not end
  // it.
  await control('release');
});

test.each([
  ['shown afterwards', '/', true],
  ['not shown if the action has led to another page', '/next', false],
])('a tab that a page opens while a bot acts is %s', async (_, path, isShown) => {
  const open = await browser.open();
  const tab = open.active;
  const count = open.tabs.length;
  await tab.page.goto(site.urlOf('/'));
  // While the action runs, the new tab stays in the background. Only at its end is the tab shown,
  // provided the acting page still has the address it started with.
  await open.actIn(tab, async () => {
    if (path !== '/') await tab.page.goto(site.urlOf(path));
    await tab.page.evaluate('void window.open(location)');
    await expect.poll(() => open.tabs.length, longTimeout).toBe(count + 1);
    expect(open.active).toBe(tab);
  });
  const opened = open.tabs.at(-1);
  expect(open.active).toBe(isShown ? opened : tab);
  // A later test expects exactly one open tab.
  await opened?.page.close();
});

test('a crashed page does not end the browser', async () => {
  const viewer = await takeControl('/');
  await viewer.next('tabs', hasTitle('Home'));
  // Chromium itself crashes when a page crashes while a picture of it is taken.
  const { active } = await browser.open();
  await viewer.next('frame');
  await active.session.send('Page.captureScreenshot');
  // A crashed page may never answer this command, so it is not awaited, and a late failure must
  // not surface as an unhandled rejection.
  void active.session.send('Page.crash').catch(() => {});
  await viewer.next('url', ({ url }) => url === 'about:blank');
  const again = await viewer.act({ type: 'navigate', url: site.urlOf('/next') });
  expect(again.status).toBe(200);
});

test('a window that closes while it becomes a tab is not shown', async () => {
  const { active } = await browser.open();
  // Kept before the spy is installed: calling `Tab.open` inside the mock would count as a second
  // call and fail the check for a single one.
  const openTab = Tab.open;
  vi.spyOn(Tab, 'open').mockImplementationOnce(async (...options) => {
    const tab = await openTab(...options);
    await tab.page.close();
    return tab;
  });
  await active.page.evaluate(() => void window.open('about:blank'));
  const open = await browser.open();
  await vi.waitFor(() => expect(Tab.open).toHaveBeenCalledOnce());
  // Before this promise settles, the list may hold one tab simply because the new one has not been
  // added. `[false]` below then checks both that one tab is left and that its page is open.
  await vi.mocked(Tab.open).mock.results[0]?.value;
  await vi.waitFor(() => expect(open.tabs.map(({ page }) => page.isClosed())).toEqual([false]));
  expect(open.active).toBe(active);
});

test('no page can reach the engine or the local files', async () => {
  const reached: string[] = [];
  tolva.server.on('request', ({ headers, url }) => {
    // Chrome sends this header with the requests of its pages, which tells them apart from calls
    // that the test itself makes to the engine.
    if (headers['sec-fetch-dest']) reached.push(`${headers.host}${url}`);
  });
  const viewer = await openViewer();
  await viewer.take();
  const refused = await viewer.act({ type: 'navigate', url: `${tolva.url}/api/bots` });
  expect(refused).toMatchObject({ status: 422, error: 'No page may reach Tolva itself.' });
  // The port of the engine is only known once it runs, so the page receives it in its query.
  await viewer.act({ type: 'navigate', url: site.urlOf(`/sly?${new URL(tolva.url).port}`) });
  await waitForRequest('over');
  expect(reached).toEqual([]);
  expect(JSON.stringify(viewer.events)).not.toMatch(/"url":"(file|chrome):/);
});

test('pages in the local network are blocked unless the user allows them', async () => {
  await allowNetwork(false);
  const viewer = await openViewer();
  await viewer.take();
  const answer = await viewer.act({ type: 'navigate', url: site.urlOf('/') });
  expect(answer).toMatchObject({ status: 422, error: expect.stringContaining('own network') });
  // The setting belongs to the shared engine, so any test placed after this one needs it switched
  // on again.
  await allowNetwork(true);
});
