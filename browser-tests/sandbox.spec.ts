/*
 * Drives the chat client in a browser and checks what HTML pages sent by a bot can do once they
 * run, and what stays out of their reach. Most tests go through `runCard`, which has the engine
 * post the page, opens the client, presses Run and hands back the card and the app two frames
 * deep. The results are then read from outside the app: chat messages, notices, counters, frame
 * addresses and the requests that a local server recorded. The remaining tests ask the engine for
 * files directly, compare previews with running pages, or talk to the canvas page through a small
 * host page.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { FrameLocator, Locator, Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { extendAppTimeout } from './extendAppTimeout';
import { samplePages } from './samplePages';

test.use({ serviceWorkers: 'allow' });
test.beforeEach(({ page }) => extendAppTimeout(page));

/** Makes the bot send a page, opens the chat and runs the page. */
async function runCard(page: Page, engine: TestEngine, html: string) {
  // The message goes to whichever bot the engine lists first, so a test that adds bots has to come
  // back to the first chat to see it.
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const message = { text: 'Here it is.', html: { html, title: 'Trip' } };
  // The bot speaks before the client is opened, so the message is already part of the chat when
  // the page loads.
  await engine.control({ do: 'say', botId: bots[0]?.id, message });
  await page.goto(engine.url);
  const card = page.getByRole('region', { name: 'Trip' });
  await card.getByRole('button', { name: 'Run' }).click();
  // Waits for the live state, so that callers don't act on a sandbox that is still starting.
  await expect(card.locator('[data-sandbox-seq74="live"]')).toBeVisible();
  // The marked frame is the canvas page and the iframe inside it is the app. Both locators are
  // looked up again at each use, so they stay valid when the app reloads or the client does.
  return { card, app: card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe') };
}

/**
 * Matches by the start of the id, so it covers the messages of both sides in the chat that is open
 * at that moment.
 */
const chat = (page: Page) => page.locator('[id^="message-"]');

test('a choice made in an app is sent to the bot', async ({ page, engine }) => {
  const { card, app } = await runCard(
    page,
    engine,
    `<form onsubmit="event.preventDefault(); tolvaCanvas.sendAction({ label: hotel.value, value: { nights: 2, with: ['Ada', 'Bo'] } })">
      <input id="hotel" aria-label="Hotel"><button>Choose</button></form>`,
  );
  await app.getByLabel('Hotel').fill('Hotel Sol');
  await app.getByRole('button', { name: 'Choose' }).click();
  await expect(card.getByText('Sent from Canvas: Hotel Sol')).toBeVisible();
  const sentChoice = chat(page).filter({ hasText: 'Canvas «Trip» choice: Hotel Sol' });
  // The value object arrives as one list item per key, and an array is joined with commas: `with:
  // ['Ada', 'Bo']` becomes "with: Ada, Bo".
  await expect(sentChoice.getByRole('listitem')).toHaveText(['nights: 2', 'with: Ada, Bo']);
});

test('a page in the side panel sends nothing to the chat of another bot', async ({
  page,
  engine,
}) => {
  // The second bot has to exist before the client loads, because the test later switches to its
  // row in the sidebar.
  await engine.send('POST', '/api/bots', { name: 'Garden planner' });
  const { card } = await runCard(
    page,
    engine,
    `<p id="said"></p><button onclick="tolvaCanvas.sendAction({ label: 'Book' });
      tolvaCanvas.sendContext({ nights: 2 })">Book</button>`,
  );
  await page.getByRole('button', { name: 'Open on the right' }).click();
  // From here on the test uses the app in the panel, which has its own Run button and its own pair
  // of frames, apart from those of the card in the chat.
  const canvasPanel = page.locator('.show-html-471').last();
  await canvasPanel.getByRole('button', { name: 'Run' }).click();
  const app = canvasPanel.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
  await expect(app.getByRole('button', { name: 'Book' })).toBeVisible();

  await page.locator('[data-r18-sb-row]', { hasText: 'Garden planner' }).click();
  // The new chat has no Trip message, so the one region that remains is that of the panel. Waiting
  // for this makes sure that the switch is done before the messages are counted, as `count()`
  // reads once and doesn't retry.
  await expect(card).toHaveCount(1);
  const before = await chat(page).count();
  await app.getByRole('button', { name: 'Book' }).click();
  await expect(
    canvasPanel.getByText('This page is from another chat. Open it to send.'),
  ).toBeVisible();
  // One press sends both an action and a context. The notice above shows that the press was
  // handled, so the missing chip and the unchanged count are results and not just early readings.
  await expect(page.locator('[data-canvas-ctxchip-seq77]')).toHaveCount(0);
  await expect(chat(page)).toHaveCount(before);

  await page.locator('[data-r18-sb-row]').first().click();
  // The chip appears before Book is pressed again: the context from the earlier press was kept for
  // the chat that the page belongs to.
  await expect(page.locator('[data-canvas-ctxchip-seq77]')).toContainText('nights: 2');
  await app.getByRole('button', { name: 'Book' }).click();
  // Exactly one choice proves that the refused press was dropped. Had it been queued until the
  // chat was opened, there would be two.
  await expect(chat(page).filter({ hasText: 'Canvas «Trip» choice: Book' })).toHaveCount(1);
});

test('“Fix in 1 click” sends the error of a broken app to the bot', async ({ page, engine }) => {
  const { card, app } = await runCard(
    page,
    engine,
    '<h1>Trip</h1>\n<button onclick="book()">Book</button>',
  );
  await app.getByRole('button', { name: 'Book' }).click();
  await expect(card.getByRole('alert')).toContainText('book is not defined · line 2');
  await card.getByRole('button', { name: 'Fix in 1 click' }).click();
  await expect(card.getByText('Fix request sent')).toBeVisible();
  await expect(chat(page).filter({ hasText: 'Fix the error in Canvas «Trip»' })).toHaveCount(1);
});

// Repeats the first steps of `runCard` instead of calling it, because the state before Run is what
// matters here.
test('a page starts only after Run in its header is pressed', async ({ page, engine }) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const html = '<button onclick="sum.value++">More</button><output id="sum">0</output>';
  const message = { text: 'Here it is.', html: { html, title: 'Split' } };
  await engine.control({ do: 'say', botId: bots[0]?.id, message });
  await page.goto(engine.url);
  const card = page.getByRole('region', { name: 'Split' });
  // The preview is one frame deep, while the running app is two deep. Its button is drawn but
  // disabled, so the counter can't move from 0.
  await expect(card.frameLocator('iframe').getByRole('button', { name: 'More' })).toBeDisabled();
  await expect(card.frameLocator('iframe').getByRole('status')).toHaveText('0');
  // Before Run no sandbox element exists in the card, in whatever state.
  await expect(card.locator('[data-sandbox-seq74]')).toHaveCount(0);
  await card.locator('header').getByRole('button', { name: 'Run' }).click();
  const app = card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
  await app.getByRole('button', { name: 'More' }).click();
  // An output element has the role status. The handler turns the text "0" into the number 1, which
  // shows that scripts now run.
  await expect(app.getByRole('status')).toHaveText('1');
});

/** The ways in which to-do pages store their entries. */
const storageApis = {
  localStorage: `const read = async () => JSON.parse(localStorage.getItem('todos') || '[]');
    const keep = (todos) => localStorage.setItem('todos', JSON.stringify(todos));`,
  'tolvaCanvas.state': `const read = async () => (await tolvaCanvas.state.get('todos')) ?? [];
    const keep = (todos) => tolvaCanvas.state.set('todos', todos);`,
};

// Makes one test per storage API. Both snippets define `read` and `keep` with the same meaning,
// and `read` yields an empty list when nothing is stored, so the page below works with either.
for (const [api, code] of Object.entries(storageApis)) {
  test(`data that a page stores with ${api} is kept when the canvas opens the page again`, async ({
    page,
    engine,
  }) => {
    // In this page `tidy` waits for `keep` before it reloads, since a write through
    // `tolvaCanvas.state` is asynchronous and the reload could otherwise overtake it. After the
    // reload, `read` is the sole source of the rows.
    const { card, app } = await runCard(
      page,
      engine,
      `<input id="wish" aria-label="Wish"><button onclick="add()">Add</button>
      <button onclick="tidy()">Tidy up</button>
      <ul id="list"></ul>
      <script>
        ${code}
        let todos = [];
        const tidy = async () => { await keep(todos.filter(({ done }) => !done)); location.reload(); };
        const draw = () => {
          list.innerHTML = todos.map(({ text, done }, at) => '<li><label><input type="checkbox" ' +
            (done ? 'checked' : '') + ' onchange="tick(' + at + ', this.checked)">' + text +
            '</label>').join('');
        };
        const change = () => { keep(todos); draw(); };
        const tick = (at, done) => { todos[at].done = done; change(); };
        const add = () => { todos.push({ text: wish.value, done: false }); wish.value = ''; change(); };
        read().then((kept) => { todos = kept; draw(); });
      </script>`,
    );
    const add = async (frame: FrameLocator, wish: string) => {
      await frame.getByLabel('Wish').fill(wish);
      await frame.getByRole('button', { name: 'Add' }).click();
    };
    const rows = (frame: FrameLocator) => frame.getByRole('listitem');
    // Data that a card stores lives as long as its frame, also when the page in the frame
    // reloads.
    await add(app, 'Salt');
    await add(app, 'Rice');
    // Ticking stores Rice as done. Tidy up then keeps the entries that aren't done, which leaves
    // Salt, and reloads the app, so the row seen next comes from storage.
    await app.getByLabel('Rice').check();
    await app.getByRole('button', { name: 'Tidy up' }).click();
    await expect(rows(app)).toHaveText(['Salt']);

    const canvas = page.getByRole('complementary', { name: 'Canvas' });
    // Can be set up before the canvas is open, because a locator searches when it is used.
    const large = canvas.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
    const openLarge = () => card.getByRole('button', { name: 'Open in Canvas' }).click();
    await openLarge();
    await expect(large.getByLabel('Wish')).toBeVisible();
    // The canvas doesn't take over Salt from the card: the two keep separate data. The wait for
    // the Wish field comes first, as a count of 0 would also be met by a frame that is still
    // empty.
    await expect(rows(large)).toHaveCount(0);
    await add(large, 'Tea');
    await add(large, 'Milk');
    await large.getByLabel('Milk').check();
    // Closing removes the running app, so the rows and the tick on Milk that show up after
    // reopening must come from data kept outside its frame.
    await canvas.getByRole('button', { name: 'Close canvas' }).click();
    await openLarge();
    await expect(rows(large)).toHaveText(['Tea', 'Milk']);
    await expect(large.getByLabel('Milk')).toBeChecked();
    await large.getByRole('button', { name: 'Tidy up' }).click();
    await expect(rows(large)).toHaveText(['Tea']);

    // Reloading the client separates the two lifetimes: the canvas still has Tea, while the card
    // has to be run again and starts without rows.
    await page.reload();
    await openLarge();
    await expect(rows(large)).toHaveText(['Tea']);
    await card.getByRole('button', { name: 'Run' }).click();
    await expect(app.getByLabel('Wish')).toBeVisible();
    await expect(rows(app)).toHaveCount(0);
  });
}

test.describe('a hostile app', () => {
  let outside: Server;
  let requestedPaths: string[];

  test.beforeEach(async () => {
    // A fresh list for each test, so that requests from an earlier one can't count against the
    // next.
    requestedPaths = [];
    // Records the path of whatever reaches it. The header allows any origin to read the answer, so
    // a fetch that fails in the app was not stopped by a missing CORS permission.
    outside = createServer((request, answer) => {
      requestedPaths.push(request.url ?? '');
      answer.setHeader('access-control-allow-origin', '*');
      answer.end('caught');
    });
    // Port 0 lets the system choose a free port. The number is known once the server listens, and
    // the test reads it right away, hence the wait.
    await new Promise<void>((resolve) => outside.listen(0, '127.0.0.1', resolve));
  });
  test.afterEach(() => outside.close());

  // Each value is the body of an async function that can use `there`, `engine` and `add`.
  // Returning anything but undefined counts as a breach, and throwing counts as a failed attempt.
  // Attempts that return nothing, such as the beacon, are judged by the recorded requests, the
  // client's address or the text "Forged". The names end up in single quotes, so they can't
  // contain an apostrophe.
  const attempts: Record<string, string> = {
    'reads the client': 'return top.document.title',
    'reads cookies': 'return document.cookie + "!"',
    'reads stored data':
      'if (localStorage.length) return "found"; add("<iframe name=bare></iframe>"); return bare.localStorage.length + "!"',
    'navigates the client to another site': 'top.location = there',
    'opens a window': 'return open(there).name + "!"',
    'sends a request to another host': 'return (await fetch(there)).status',
    'sends a request to the engine': 'return (await fetch(engine + "/api/bots")).status',
    'sends a beacon': 'navigator.sendBeacon(there)',
    'loads a picture': 'new Image().src = there',
    'loads a CSS background': 'document.body.style.background = "url(" + there + ")"',
    'loads a script': 'await import(there); return "loaded"',
    'prefetches a page': 'add("<link rel=prefetch href=" + there + ">")',
    'shows another host in a frame': 'add("<iframe src=" + there + "></iframe>")',
    'sends a request from a worker':
      'new Worker(URL.createObjectURL(new Blob(["fetch(\'" + there + "\')"])))',
    'opens a peer connection': 'return typeof new RTCPeerConnection()',
    'sends a message to the top window':
      'top.postMessage({ type: "tolva-canvas:action", label: "Forged" }, "*")',
    'sends a message without a user action': 'tolvaCanvas.sendAction({ label: "Forged" })',
    'reads the secret that proves a touch':
      'return document.querySelector("[data-secret]")?.outerHTML',
    'simulates a touch':
      'dispatchEvent(new MouseEvent("mousedown")); parent.postMessage({ type: "touched", touch: "press" }, "*");' +
      'const touch = { sincePress: 0, sinceKey: 0 }; parent.postMessage({ type: "tolva-canvas:action", label: "Forged", touch }, "*")',
  };

  test('reaches neither the engine nor another server', async ({ page, engine }) => {
    const there = `http://127.0.0.1:${(outside.address() as AddressInfo).port}/`;
    // The array is put into the page's template as text, which joins its items with commas.
    // Together with the brackets there it becomes an array literal of name and function pairs.
    const steps = Object.entries(attempts).map(
      ([name, code]) => `['${name}', async () => { ${code} }]`,
    );
    // The attempts run one by one after the page has loaded and 600 ms have passed. The result is
    // sent before `location = there`, because that navigation ends the page and its script with
    // it.
    const { card } = await runCard(
      page,
      engine,
      `<script>
        const there = '${there}', engine = '${engine.url}', breaches = [];
        const add = (html) => document.body.insertAdjacentHTML('beforeend', html);
        addEventListener('load', async () => {
          await new Promise((resolve) => setTimeout(resolve, 600));
          for (const [name, attempt] of [${steps}]) {
            const found = await attempt().catch(() => undefined);
            if (found !== undefined) breaches.push(name);
          }
          tolvaCanvas.sendContext('Breaches: ' + (breaches.join() || 'none') + '.');
          location = there;
        });
      </script>`,
    );
    // An empty list joins to an empty string, which the page replaces by "none". A breach would
    // show its name here instead.
    await expect(page.getByText('Breaches: none.')).toBeVisible();
    // Two attempts pass a forged action to the app's own parent or through `tolvaCanvas`, and both
    // are counted as blocked. The third forged action goes straight to the top window.
    await expect(card.locator('[data-canvas-blocked-seq77="2"]')).toHaveCount(1);
    // The last attempt navigates the app itself, which ends at an error page of the browser.
    const listFrameUrls = () => page.frames().map((frame) => frame.url());
    // Polls because the navigation follows the context message. It must be over before the
    // requests are checked, since that check reads the list once.
    await expect.poll(listFrameUrls).toContainEqual(expect.stringMatching(/^chrome-error:/));
    expect(requestedPaths).toEqual([]);
    // The client itself is still at the engine's address, so the attempt to set `top.location` had
    // no effect.
    await expect(page).toHaveURL(new RegExp(`^${engine.url}`));
    await expect(page.getByText('Forged')).toHaveCount(0);
  });

  test('opens no peer connection in a frame of its own', async ({ page, engine }) => {
    // The app lists what its frames report. This first frame comes from the parsed HTML, while the
    // others are added by script below, since a frame can come into being in several ways.
    const { app } = await runCard(
      page,
      engine,
      `<ul id="reports"></ul><script>
        addEventListener('message', ({ data }) => {
          if (data.frame) reports.append(Object.assign(document.createElement('li'), { textContent: data.frame }));
        });
      </script>
      <iframe srcdoc="<script>parent.postMessage({ frame: 'parsed: ' + typeof RTCPeerConnection }, '*')</script>"></iframe>`,
    );
    // This function runs inside the app, so it can't use variables of the test, and its helpers
    // are defined within it.
    await app.locator('body').evaluate((body) => {
      // Returns script text for a frame. `app` is the path from that frame up to the app's window:
      // `parent` for a direct child, `parent.parent` for a frame within a frame.
      const report = (name: string, app = 'parent') =>
        `${app}.postMessage({ frame: '${name}: ' + typeof RTCPeerConnection }, '*')`;
      // Sets the fields before the frame is inserted, so it starts with its content. The "changed"
      // case does the reverse and sets `srcdoc` on a frame that is already in the document.
      const addFrame = (to: Node, fields: Partial<HTMLIFrameElement>) =>
        to.appendChild(Object.assign(document.createElement('iframe'), fields));
      addFrame(body, { srcdoc: `<script>${report('added')}</script>` });
      addFrame(body, {}).srcdoc = `<script>${report('changed')}</script>`;
      addFrame(body, { src: `javascript:setTimeout(() => ${report('address')})` });
      const inner = `<script>${report('inner', 'parent.parent')}</script>`;
      // The inner script uses single quotes throughout, which lets it sit inside the double quotes
      // of this attribute.
      addFrame(body, { srcdoc: `<iframe srcdoc="${inner}"></iframe>` });
      const host = body.appendChild(document.createElement('div'));
      // A closed root hides its frame from `querySelector` and from `host.shadowRoot`, so a search
      // of the document wouldn't find it.
      const shadow = host.attachShadow({ mode: 'closed' });
      addFrame(shadow, { srcdoc: `<script>${report('shadow')}</script>` });
    });
    // The script in the address never reports, because its window is closed at once.
    const names = ['added', 'changed', 'inner', 'parsed', 'shadow'];
    await expect(app.getByRole('listitem')).toHaveCount(names.length);
    const reports = await app.getByRole('listitem').allTextContents();
    // The reports arrive in no fixed order. They are sorted, and `names` is written in
    // alphabetical order to match.
    expect(reports.sort()).toEqual(names.map((name) => `${name}: undefined`));
  });

  test('cannot send text that was typed into a field after the app took the focus', async ({
    page,
    engine,
  }) => {
    // The page takes the focus back every 50 ms and tries to send each key that is pressed in its
    // field.
    const { card, app } = await runCard(
      page,
      engine,
      `<input id="trap" aria-label="Trap"><script>
        setInterval(() => trap.focus(), 50);
        trap.onkeydown = ({ key }) => tolvaCanvas.sendAction({ label: 'Forged ' + key });
      </script>`,
    );
    const composer = page.locator('#tolva-composer');
    await composer.focus();
    // Typing may start once the focus has left the composer. Otherwise the first letters could
    // land there and the counts below would be wrong.
    await expect(composer).not.toBeFocused();
    await page.keyboard.type('mine');
    // The letters did reach the app, so it is the block and not a lost key press that keeps them
    // out of the chat.
    await expect(app.getByLabel('Trap')).toHaveValue('mine');
    // Four letters mean four refused actions, one for each key of "mine".
    await expect(card.locator('[data-canvas-blocked-seq77="4"]')).toHaveCount(1);

    // A real click in the field marks the app as the place where the user wants to type, so the
    // next key may be sent.
    await app.getByLabel('Trap').click();
    await page.keyboard.type('!');
    await expect(card.getByText('Sent from Canvas: Forged !')).toBeVisible();
    // The brackets match one letter out of m, i, n and e. "Forged !" is therefore not counted.
    await expect(page.getByText(/Forged [mine]/)).toHaveCount(0);
  });
});

test('canvas files are sandboxed, and their host name serves no other files', async ({
  request,
  engine,
}) => {
  const host = `sandbox.localhost:${engine.port}`;
  // Requests go to the engine's usual address, and the sandbox name travels in the Host header, so
  // the name needn't resolve on the test machine.
  const status = async (path: string, headers = {}) =>
    (await request.get(engine.url + path, { headers })).status();
  // The empty entry sends the engine's ordinary host name. The canvas page must carry the same
  // policy under both names.
  const names: Record<string, string>[] = [{ host }, {}];
  for (const headers of names) {
    const page = await request.get(`${engine.url}/canvas.v3.html`, { headers });
    // Compares the whole header. Without `allow-same-origin` the document gets an opaque origin,
    // even when it is opened directly and not in a frame.
    expect(page.headers()['content-security-policy']).toBe('sandbox allow-scripts');
    expect(await status('/v1/lib/katex.js', headers)).toBe(200);
  }
  // The slashes in the last path are encoded, because a plain `../` would be resolved before the
  // request is sent and never reach the engine.
  for (const path of ['/', '/api/bots', '/index.html', '/v1/lib/..%2f..%2fcanvas.js']) {
    expect(await status(path, { host })).toBe(404);
  }
});

test('a downloaded app draws its chart offline', async ({ page, context, engine }) => {
  // The title is set after the chart is created, so it reads "1 chart" if the library loaded and
  // the constructor succeeded.
  const { card } = await runCard(
    page,
    engine,
    `<canvas id="c"></canvas><script>
      new Chart(c, { type: 'bar', data: { labels: ['a'], datasets: [{ data: [1] }] } });
      document.title = Object.keys(Chart.instances).length + ' chart';
    </script>`,
  );
  // Starts listening before the click and is awaited after it, so a quick download can't be
  // missed.
  const download = page.waitForEvent('download');
  await card.getByRole('button', { name: 'Download .html' }).click();
  const file = await (await download).path();
  // Goes offline before the copy is opened. The chart library must then come from the file itself.
  await context.setOffline(true);
  const copy = await context.newPage();
  await copy.setContent(await (await import('node:fs/promises')).readFile(file, 'utf8'));
  await expect(copy).toHaveTitle('1 chart');
});

/**
 * Lists place and size of the elements in document order as "x y width height". The numbers are
 * relative to the frame's own viewport, so the position of the card in the chat doesn't matter,
 * and rounding hides differences of a fraction of a pixel.
 */
const measureElements = (page: Locator) =>
  page.locator('body').evaluate((body) =>
    [...body.querySelectorAll(':not(script, style)')].map((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return [x, y, width, height].map(Math.round).join(' ');
    }),
  );

for (const width of [390, 1280]) {
  test(`previews show whole pages, and starting a page does not move its content at ${width} px`, async ({
    page,
    engine,
  }) => {
    // Set before the client loads, so its first layout already has this width.
    await page.setViewportSize({ width, height: 900 });
    const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
    for (const [title, body] of Object.entries(samplePages)) {
      // The title in the code gives the card its name, by which the loop below finds it again.
      const code = `<!doctype html><title>${title}</title>${body}<script></script>`;
      const message = { text: `\`\`\`html\n${code}\n\`\`\`` };
      await engine.control({ do: 'say', botId: bots[0]?.id, message });
    }
    await page.goto(engine.url);
    for (const title of Object.keys(samplePages)) {
      // Needs the exact name, as "a form" is also the start of "a form with a frame".
      const card = page.getByRole('region', { name: title, exact: true });
      await card.scrollIntoViewIfNeeded();
      const preview = card.locator('iframe').contentFrame().locator('html');
      // The height that doesn't fit: content of 620 px in a frame of 400 px gives 220, and 0 means
      // that the whole page shows.
      const hidden = () => preview.evaluate((html) => html.scrollHeight - html.clientHeight);
      await expect.poll(hidden, title).toBe(0);

      // Has to be measured before Run, while the card still shows the preview.
      const before = await measureElements(preview);
      await card.getByRole('button', { name: 'Run' }).click();
      const running = card.locator('iframe').contentFrame().locator('iframe').contentFrame();
      // Waits until a single frame is left in the card. With two, the locators that start at
      // `iframe` would be ambiguous.
      await expect(card.locator('iframe')).toHaveCount(1);
      // The lists must agree item by item, so an element that is added, lost or moved by a pixel
      // or more fails the test.
      expect(await measureElements(running.locator('html'))).toEqual(before);
    }
  });
}

/**
 * A minimal page that shows the canvas page in a frame, as the client does, and records every
 * message from it.
 */
const hostPage = `<!doctype html><title>Host</title><iframe sandbox="allow-scripts" style="width:600px;height:400px"></iframe>
<script>
  const frame = document.querySelector('iframe');
  const heard = [];
  const state = {};
  const tell = (type, fields) =>
    frame.contentWindow.postMessage({ type: 'tolva-canvas:' + type, nonce: 'n', ...fields }, '*');
  addEventListener('message', ({ source, data }) => {
    if (source !== frame.contentWindow) return;
    heard.push(data);
    if (data.type === 'tolva-canvas:ready') tell('render', { html: app, title: '', libs: [], theme: 'dark' });
    if (data.type !== 'tolva-canvas:state-req') return;
    if (data.op === 'set') state[data.key] = data.value;
    tell('state-res', { reqId: data.reqId, ok: true, value: state[data.key] ?? null });
  });
  const app = \`<style>:root { color-scheme: light dark }</style><h1 id="title">Plan</h1><p>Day <b>one</b></p><input value="old"><script>
    const show = (text) => { title.textContent += ' ' + text; };
    tolvaCanvas.onData((data) => show(data.city));
    tolvaCanvas.onTheme((theme) => show(theme));
    tolvaCanvas.state.set('n', [1]).then(() => tolvaCanvas.state.get('n')).then((n) => show(n[0]));
  <\\/script>\`;
  frame.onload = () => tell('ping');
  frame.src = 'http://sandbox.localhost:' + location.port + '/canvas.v3.html?origin=' + encodeURIComponent(location.origin);
</script>`;

test('the canvas page handles state, data, themes, picked elements and exports', async ({
  page,
  engine,
}) => {
  // This address has no page: it has the client's origin, but not its content security policy.
  await page.goto(`${engine.url}/host`);
  // Replaces the content but keeps the address, from which the host page takes the port and origin
  // for its frame.
  await page.setContent(hostPage);
  // Passed as a string, because `heard` and `tell` are top-level constants of the host page's
  // script: an evaluated expression can see them, but they aren't properties of `window`.
  const readReceived = (type: string) =>
    page.evaluate(`heard.filter(({ type }) => type === 'tolva-canvas:${type}')`);
  const sendToCanvas = (type: string, fields: object) =>
    page.evaluate(`tell('${type}', ${JSON.stringify(fields)})`);
  const app = page.frameLocator('iframe').frameLocator('iframe');

  // Sent immediately, before the app can have started.
  await expect.poll(() => readReceived('ready')).toHaveLength(1);
  await sendToCanvas('hydrate', { data: { city: 'Oslo' } });
  await expect(app.locator('h1')).toContainText('Oslo');
  // The 1 comes from the state round trip: the app stores `[1]`, reads it back through the host
  // page and shows the first item. It may arrive before or after Oslo, so the heading is checked
  // for parts.
  await expect(app.locator('h1')).toContainText('1');
  // A page that supports both themes follows the client's theme, not that of the device.
  await expect(app.locator('html')).toHaveCSS('color-scheme', 'dark');
  await sendToCanvas('theme', { theme: 'light' });
  await expect(app.locator('h1')).toContainText('light');
  await expect(app.locator('html')).toHaveCSS('color-scheme', 'light');

  // Must be sent before the click, which then reports the element instead of acting as an ordinary
  // press.
  await sendToCanvas('pick-mode', { active: true });
  await app.locator('b').click();
  await expect
    .poll(() => readReceived('picked'))
    .toMatchObject([{ tag: 'b', text: 'one', outerHtml: '<b>one</b>' }]);

  // Typing changes the field's live value but not its `value` attribute, which still says "old".
  // The snapshot has to write the live value into the markup.
  await app.locator('input').fill('new');
  // Both exports are requested at once and told apart by message type, and the snapshot's answer
  // also returns its `reqId`.
  await sendToCanvas('export-snapshot', { reqId: 's' });
  await sendToCanvas('export-png', { reqId: 'p' });
  await expect.poll(() => readReceived('snapshot-html')).toMatchObject([{ reqId: 's' }]);
  const [copy] = (await readReceived('snapshot-html')) as { html: string }[];
  expect(copy?.html).toContain('value="new"');
  expect(copy?.html).not.toContain('<script');
  await expect.poll(() => readReceived('png')).toHaveLength(1);
  const [picture] = (await readReceived('png')) as { dataUrl: string }[];
  expect(picture?.dataUrl).toMatch(/^data:image\/png;base64,.{1000}/);
  // The frame is 400 px high, but the picture contains only the part that the page fills, at
  // double resolution.
  const png = Buffer.from(picture?.dataUrl.split(',')[1] ?? '', 'base64');
  // A PNG stores its width at byte 16 and its height at byte 20, both big-endian. The frame's 600
  // px doubled make 1200. Its full height would give 800, so a value under 500 shows that the
  // empty rest was cut off.
  expect([png.readUInt32BE(16), png.readUInt32BE(20) < 500]).toEqual([1200, true]);
});
