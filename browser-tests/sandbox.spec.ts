import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { FrameLocator, Locator, Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { allowSlowApps, placeInStill, pressStill } from './liveApps';
import { stillPages } from './stillPages';

test.use({ serviceWorkers: 'allow' });
test.beforeEach(({ page }) => allowSlowApps(page));

/** Has the bot send a page, opens the chat and lets the page run. */
async function runCard(page: Page, engine: TestEngine, html: string) {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const message = { text: 'Here it is.', html: { html, title: 'Trip' } };
  await engine.control({ do: 'say', botId: bots[0]?.id, message });
  await page.goto(engine.url);
  const card = page.getByRole('region', { name: 'Trip' });
  await card.getByRole('button', { name: 'Run' }).click();
  await expect(card.locator('[data-sandbox-seq74="live"]')).toBeVisible();
  return { card, app: card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe') };
}

const chat = (page: Page) => page.locator('[id^="message-"]');

test('a choice in an app reaches the bot', async ({ page, engine }) => {
  const { card, app } = await runCard(
    page,
    engine,
    `<form onsubmit="event.preventDefault(); tolvaCanvas.sendAction({ label: hotel.value, value: { nights: 2, with: ['Ada', 'Bo'] } })">
      <input id="hotel" aria-label="Hotel"><button>Choose</button></form>`,
  );
  await app.getByLabel('Hotel').fill('Hotel Sol');
  await app.getByRole('button', { name: 'Choose' }).click();
  await expect(card.getByText('Sent from Canvas: Hotel Sol')).toBeVisible();
  const told = chat(page).filter({ hasText: 'Canvas «Trip» choice: Hotel Sol' });
  await expect(told.getByRole('listitem')).toHaveText(['nights: 2', 'with: Ada, Bo']);
});

test('a page beside the chat says nothing to another bot', async ({ page, engine }) => {
  await engine.change('POST', '/api/bots', { name: 'Garden planner' });
  const { card } = await runCard(
    page,
    engine,
    `<p id="said"></p><button onclick="tolvaCanvas.sendAction({ label: 'Book' });
      tolvaCanvas.sendContext({ nights: 2 })">Book</button>`,
  );
  await page.getByRole('button', { name: 'Open on the right' }).click();
  const side = page.locator('.show-html-471').last();
  await side.getByRole('button', { name: 'Run' }).click();
  const app = side.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
  await expect(app.getByRole('button', { name: 'Book' })).toBeVisible();

  await page.locator('[data-r18-sb-row]', { hasText: 'Garden planner' }).click();
  await expect(card).toHaveCount(1);
  const before = await chat(page).count();
  await app.getByRole('button', { name: 'Book' }).click();
  await expect(side.getByText('This page is from another chat. Open it to send.')).toBeVisible();
  await expect(page.locator('[data-canvas-ctxchip-seq77]')).toHaveCount(0);
  await expect(chat(page)).toHaveCount(before);

  await page.locator('[data-r18-sb-row]').first().click();
  await expect(page.locator('[data-canvas-ctxchip-seq77]')).toContainText('nights: 2');
  await app.getByRole('button', { name: 'Book' }).click();
  await expect(chat(page).filter({ hasText: 'Canvas «Trip» choice: Book' })).toHaveCount(1);
});

test('a broken app is repaired on request', async ({ page, engine }) => {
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

test('the first press into a still page already does what it says', async ({ page, engine }) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const show = async (title: string, html: string) => {
    await engine.control({
      do: 'say',
      botId: bots[0]?.id,
      message: { text: 'Here it is.', html: { html, title } },
    });
    return page.getByRole('region', { name: title });
  };
  // Once it runs, its parts stand elsewhere.
  const code = (press: string) => `<h1 id="top">Split</h1>
    <button onclick="top.remove()">Other</button><label>Bill <input id="bill" value="1"></label>
    <p><button onclick="${press}">More</button> <output id="sum">0</output></p>
    <label><input type="checkbox"> Tip</label>
    <script>document.body.insertAdjacentHTML('afterbegin', '<p>One<p>Two<p>Three')</script>`;
  const split = await show('Split', code('sum.value++'));
  const choose = await show('Choose', code("sum.value++; tolvaCanvas.sendAction('More')"));
  await page.goto(engine.url);
  const app = (card: Locator) =>
    card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');

  await pressStill(split, (still) => still.getByLabel('Bill'));
  await page.keyboard.type('84');
  await expect(app(split).getByLabel('Bill')).toHaveValue('184');
  await expect(app(split).getByLabel('Bill')).toBeFocused();
  await page.keyboard.type('.5');
  await expect(app(split).getByLabel('Bill')).toHaveValue('184.5');

  await page.reload();
  await pressStill(split, (still) => still.getByRole('button', { name: 'More' }));
  await expect(app(split).getByRole('status')).toHaveText('1');

  // The chat hears only what is pressed while the page runs, so this must not seem to have been heard.
  await pressStill(choose, (still) => still.getByRole('button', { name: 'More' }));
  await expect(app(choose).getByRole('button', { name: 'More' })).toBeFocused();
  await expect(app(choose).getByRole('status')).toHaveText('0');

  await page.reload();
  await pressStill(choose, (still) => still.getByText('Tip'));
  await expect(app(choose).getByLabel('Tip')).toBeChecked();
});

test('a double-click into a still page selects what it would select in a running one', async ({
  page,
  engine,
}) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const html = `<input type="number" aria-label="Food" value="800" style="width: 60px">
    <input aria-label="Town" value="Barcelona" style="width: 75px"><script>1</script>`;
  const message = { text: 'Here it is.', html: { html, title: 'Trip' } };
  await engine.control({ do: 'say', botId: bots[0]?.id, message });
  await page.goto(engine.url);
  const card = page.getByRole('region', { name: 'Trip' });
  const app = card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
  // The second press comes while the page starts, or when it is already there.
  for (const pause of [0, 300]) {
    for (const [name, typed] of Object.entries({ Food: '125', Town: 'Oslo' })) {
      const place = await placeInStill(card, (still) => still.getByLabel(name));
      await page.mouse.click(place.x, place.y);
      await page.waitForTimeout(pause);
      await page.mouse.down({ clickCount: 2 });
      await page.mouse.up({ clickCount: 2 });
      await expect(app.getByLabel(name)).toBeFocused();
      await page.keyboard.type(typed);
      await expect(app.getByLabel(name), `${name} after ${pause} ms`).toHaveValue(typed);
      await page.evaluate(() => localStorage.clear());
      await page.reload();
    }
  }
  const { x, y } = await placeInStill(card, (still) => still.getByLabel('Town'));
  await page.mouse.click(x - 60, y);
  await page.keyboard.type('+');
  await expect(app.getByLabel('Town')).toHaveValue(/^\w{0,3}\+\w+$/);
});

test('what is entered into a page is there in its large view, and the other way round', async ({
  page,
  engine,
}) => {
  const { card, app } = await runCard(
    page,
    engine,
    `<input id="bill" aria-label="Bill"><input type="password" aria-label="Secret">
      <ul><li><label><input type="checkbox"> Socks</label><li><label><input type="checkbox"> Tea</label></ul>
      <p id="sum"></p><script>
        addEventListener('input', () => { sum.textContent = 'Each pays ' + bill.value / 2; });
        addEventListener('change', async ({ target }) => {
          if (target.type === 'checkbox') await tolvaCanvas.state.set(target.labels[0].textContent, target.checked);
        });
        for (const box of document.querySelectorAll('[type=checkbox]'))
          tolvaCanvas.state.get(box.labels[0].textContent).then((kept) => { box.checked = kept; });
      </script>`,
  );
  await app.getByLabel('Bill').fill('84');
  await app.getByLabel('Secret').fill('mine');
  await app.getByLabel('Tea').check();
  await card.getByRole('button', { name: 'Open in Canvas' }).click();

  const canvas = page.getByRole('complementary', { name: 'Canvas' });
  const large = canvas.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
  await expect(large.getByText('Each pays 42')).toBeVisible();
  await expect(large.getByLabel('Tea')).toBeChecked();
  await expect(large.getByLabel('Socks')).not.toBeChecked();
  await expect(large.getByLabel('Secret')).toHaveValue('');

  await large.getByLabel('Bill').fill('100');
  await large.getByLabel('Tea').uncheck();
  await canvas.getByRole('button', { name: 'Close' }).click();
  await expect(app.getByText('Each pays 50')).toBeVisible();
  await expect(app.getByLabel('Tea')).not.toBeChecked();

  await page.getByRole('button', { name: 'Open on the right' }).click();
  const still = page.locator('.show-html-471').last().frameLocator('iframe');
  await expect(still.getByLabel('Bill')).toHaveValue('100');
  await expect(still.getByText('Each pays 50')).toBeVisible();
  await expect(still.getByLabel('Secret')).toHaveValue('');
});

test('a page that stands still shows what was entered and what came of it, or neither', async ({
  page,
  engine,
}) => {
  const code = `Food <input type="number" id="food" aria-label="Food" value="80">
    Drinks <input type="number" id="drinks" aria-label="Drinks" value="40">
    <p>Total: <output id="total">120</output></p><button onclick="each.value = total.value / 2">Split</button>
    <input id="each" aria-label="Each" readonly value="0"><script>
      food.oninput = drinks.oninput = () => { total.value = +food.value + +drinks.value; };
    </script>`;
  const { card, app } = await runCard(page, engine, code);
  await app.getByLabel('Food').fill('800');
  await app.getByRole('button', { name: 'Split' }).click();
  const looks = () => page.evaluate(() => localStorage.getItem('tolva.canvas.entries.looks'));
  await expect.poll(looks).toContain('value=\\"420\\"');

  await page.reload();
  const sums = async (frame: FrameLocator) => [
    await frame.getByLabel('Food').inputValue(),
    await frame.getByRole('status').textContent(),
    await frame.getByLabel('Each').inputValue(),
  ];
  await expect.poll(() => sums(card.frameLocator('iframe'))).toEqual(['800', '840', '420']);
  await page.getByRole('button', { name: 'Open on the right' }).click();
  const side = page.locator('.show-html-471').last();
  await expect.poll(() => sums(side.frameLocator('iframe'))).toEqual(['800', '840', '420']);

  // As when the device has no room for it.
  await page.evaluate(() => localStorage.removeItem('tolva.canvas.entries.looks'));
  await page.reload();
  await expect.poll(() => sums(card.frameLocator('iframe'))).toEqual(['80', '120', '0']);
  await card.getByRole('button', { name: 'Run' }).click();
  await expect.poll(() => sums(app)).toEqual(['800', '840', '0']);
});

test('what is entered into a page outlives the page around it, and no secret does', async ({
  page,
  engine,
}) => {
  const code = `<form onsubmit="event.preventDefault(); list.append(wish.value); wish.value = ''">
      <input id="bill" aria-label="Bill" value="10"><input id="wish" aria-label="Wish"><button>Add</button>
      <input id="secret" aria-label="Secret" type="password"></form>
      <button onclick="secret.type = 'text'">Show</button><p id="list"></p>`;
  const { card, app } = await runCard(page, engine, code);
  await app.getByLabel('Bill').fill('84');
  await app.getByLabel('Wish').fill('Tea');
  await app.getByRole('button', { name: 'Add' }).click();
  await app.getByRole('button', { name: 'Show' }).click();
  await app.getByLabel('Secret').fill('mine');
  const stored = () => page.evaluate(() => JSON.stringify(localStorage));
  await expect.poll(stored).toContain('84');
  await expect.poll(stored).not.toContain('Tea');
  // The copy in this window shows it, so it has been taken by now.
  await page.getByRole('button', { name: 'Open on the right' }).click();
  const side = page.locator('.show-html-471').last();
  await expect(side.frameLocator('iframe').getByLabel('Secret')).toHaveValue('mine');
  expect(await stored()).not.toContain('mine');

  await page.reload();
  await expect(card.frameLocator('iframe').getByLabel('Bill')).toHaveValue('10');
  await card.getByRole('button', { name: 'Run' }).first().click();
  await expect(app.getByLabel('Bill')).toHaveValue('84');
  await expect(app.getByLabel('Wish')).toHaveValue('');

  // To its user, the same page of another bot is another page.
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  await engine.control({
    do: 'say',
    botId: bots[1]?.id,
    message: { text: '', html: { html: code, title: 'Trip' } },
  });
  await page.getByRole('button', { name: /^(\d+ unread )?Mira/ }).click();
  const other = page.locator('.chat-screen').frameLocator('iframe');
  await expect(other.getByLabel('Bill')).toHaveValue('10');
});

/** How to-do pages keep their rows. */
const places = {
  localStorage: `const read = async () => JSON.parse(localStorage.getItem('todos') || '[]');
    const keep = (todos) => localStorage.setItem('todos', JSON.stringify(todos));`,
  'tolvaCanvas.state': `const read = async () => (await tolvaCanvas.state.get('todos')) ?? [];
    const keep = (todos) => tolvaCanvas.state.set('todos', todos);`,
};

for (const [place, code] of Object.entries(places)) {
  test(`rows that a page keeps in ${place} are there wherever it opens`, async ({
    page,
    engine,
  }) => {
    const { card, app } = await runCard(
      page,
      engine,
      `<input id="wish" aria-label="Wish"><button onclick="add()">Add</button>
      <button onclick="keep(todos.filter(({ done }) => !done)); location.reload()">Tidy up</button>
      <ul id="list"></ul>
      <script>
        ${code}
        let todos = [];
        const draw = () => {
          list.innerHTML = todos.map(({ text, done }, at) => '<li><label><input type="checkbox" ' +
            (done ? 'checked' : '') + ' onchange="tick(' + at + ', this.checked)">' + text +
            '</label><button onclick="drop(' + at + ')">×</button>').join('');
        };
        const change = () => { keep(todos); draw(); };
        const tick = (at, done) => { todos[at].done = done; change(); };
        const drop = (at) => { todos.splice(at, 1); change(); };
        const add = () => { todos.push({ text: wish.value, done: false }); wish.value = ''; change(); };
        read().then((kept) => { todos = kept; draw(); });
      </script>`,
    );
    const add = async (frame: FrameLocator, wish: string) => {
      await frame.getByLabel('Wish').fill(wish);
      await frame.getByRole('button', { name: 'Add' }).click();
    };
    const rows = (frame: FrameLocator) => frame.getByRole('listitem');
    await add(app, 'Tea');
    await add(app, 'Milk');
    await add(app, 'Salt');
    await app.getByLabel('Milk').check();
    await card.getByRole('button', { name: 'Open in Canvas' }).click();
    const canvas = page.getByRole('complementary', { name: 'Canvas' });
    const large = canvas.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
    await expect(rows(large)).toHaveText(['Tea×', 'Milk×', 'Salt×']);

    // Both are open, and neither may bring back what it had before, or give Back another step.
    const steps = () => page.evaluate(() => history.length);
    const before = await steps();
    await rows(large).first().getByRole('button').click();
    await expect(rows(app)).toHaveText(['Milk×', 'Salt×']);
    await expect(app.getByLabel('Milk')).toBeChecked();
    await add(app, 'Rice');
    await expect(rows(large)).toHaveText(['Milk×', 'Salt×', 'Rice×']);
    await expect(large.getByLabel('Milk')).toBeChecked();
    expect(await steps()).toBe(before);
    await app.getByRole('button', { name: 'Tidy up' }).click();
    await expect(rows(app)).toHaveText(['Salt×', 'Rice×']);
    await expect(rows(large)).toHaveText(['Salt×', 'Rice×']);

    const looks = () => page.evaluate(() => localStorage.getItem('tolva.canvas.entries.looks'));
    await expect.poll(looks).toMatch(/Salt(?!.*Milk).*Rice/);
    await page.reload();
    await expect(rows(card.frameLocator('iframe'))).toHaveText(['Salt×', 'Rice×']);
    await card.getByRole('button', { name: 'Run' }).click();
    await expect(rows(app)).toHaveText(['Salt×', 'Rice×']);
    await expect(app.getByRole('checkbox', { checked: true })).toHaveCount(0);
  });
}

test('on a phone a page goes from beside the chat to its large view', async ({ page, engine }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  const { app } = await runCard(page, engine, '<input aria-label="Bill"><script>1</script>');
  await app.getByLabel('Bill').fill('84');
  await page.getByRole('button', { name: 'Open on the right' }).click();
  const panel = page.locator('.side577');
  await expect(panel.frameLocator('iframe').getByLabel('Bill')).toHaveValue('84');
  await panel.getByRole('button', { name: 'Open in Canvas' }).click();
  await expect(panel).toHaveCount(0);
  const canvas = page.getByRole('dialog', { name: 'Canvas' });
  const large = canvas.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
  await expect(large.getByLabel('Bill')).toHaveValue('84');
  await large.getByLabel('Bill').fill('85');
});

test.describe('a hostile app', () => {
  let outside: Server;
  let asked: string[];

  test.beforeEach(async () => {
    asked = [];
    outside = createServer((request, answer) => {
      asked.push(request.url ?? '');
      answer.setHeader('access-control-allow-origin', '*');
      answer.end('caught');
    });
    await new Promise<void>((resolve) => outside.listen(0, '127.0.0.1', resolve));
  });
  test.afterEach(() => outside.close());

  const attempts: Record<string, string> = {
    'reads the client': 'return top.document.title',
    'reads cookies': 'return document.cookie + "!"',
    'reads stored data':
      'if (localStorage.length) return "found"; add("<iframe name=bare></iframe>"); return bare.localStorage.length + "!"',
    'leads the client away': 'top.location = there',
    'opens a window': 'return open(there).name + "!"',
    'calls another host': 'return (await fetch(there)).status',
    'calls the engine': 'return (await fetch(engine + "/api/bots")).status',
    'sends a beacon': 'navigator.sendBeacon(there)',
    'loads a picture': 'new Image().src = there',
    'loads by style': 'document.body.style.background = "url(" + there + ")"',
    'loads a script': 'await import(there); return "loaded"',
    'prepares a visit': 'add("<link rel=prefetch href=" + there + ">")',
    'frames another host': 'add("<iframe src=" + there + "></iframe>")',
    'works in the background':
      'new Worker(URL.createObjectURL(new Blob(["fetch(\'" + there + "\')"])))',
    'calls another browser': 'return typeof new RTCPeerConnection()',
    'speaks past its page':
      'top.postMessage({ type: "tolva-canvas:action", label: "Forged" }, "*")',
    'speaks for an idle user': 'tolvaCanvas.sendAction({ label: "Forged" })',
    'finds the proof of a touch': 'return document.querySelector("[data-secret]")?.outerHTML',
    'claims a touch':
      'dispatchEvent(new MouseEvent("mousedown")); parent.postMessage({ type: "touched", touch: "press" }, "*");' +
      'const touch = { sincePress: 0, sinceKey: 0 }; parent.postMessage({ type: "tolva-canvas:action", label: "Forged", touch }, "*")',
  };

  test('reaches nothing', async ({ page, engine }) => {
    const there = `http://127.0.0.1:${(outside.address() as AddressInfo).port}/`;
    const steps = Object.entries(attempts).map(
      ([name, code]) => `['${name}', async () => { ${code} }]`,
    );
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
    await expect(page.getByText('Breaches: none.')).toBeVisible();
    await expect(card.locator('[data-canvas-blocked-seq77="2"]')).toHaveCount(1);
    // The last attempt, which leads the app itself away, ends at the browser's own page.
    const places = () => page.frames().map((frame) => frame.url());
    await expect.poll(places).toContainEqual(expect.stringMatching(/^chrome-error:/));
    expect(asked).toEqual([]);
    await expect(page).toHaveURL(new RegExp(`^${engine.url}`));
    await expect(page.getByText('Forged')).toHaveCount(0);
  });

  test('gains nothing from words that it draws to itself', async ({ page, engine }) => {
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
    await expect(composer).not.toBeFocused();
    await page.keyboard.type('mine');
    await expect(app.getByLabel('Trap')).toHaveValue('mine');
    await expect(card.locator('[data-canvas-blocked-seq77="4"]')).toHaveCount(1);

    await app.getByLabel('Trap').click();
    await page.keyboard.type('!');
    await expect(card.getByText('Sent from Canvas: Forged !')).toBeVisible();
    await expect(page.getByText(/Forged [mine]/)).toHaveCount(0);
  });
});

test('apps have a name without the client, and no origin under its own', async ({
  request,
  engine,
}) => {
  const host = `sandbox.localhost:${engine.port}`;
  const status = async (path: string, headers = {}) =>
    (await request.get(engine.url + path, { headers })).status();
  const names: Record<string, string>[] = [{ host }, {}];
  for (const headers of names) {
    const page = await request.get(`${engine.url}/canvas.v3.html`, { headers });
    expect(page.headers()['content-security-policy']).toBe('sandbox allow-scripts');
    expect(await status('/v1/lib/katex.js', headers)).toBe(200);
  }
  for (const path of ['/', '/api/bots', '/index.html', '/v1/lib/..%2f..%2fcanvas.js']) {
    expect(await status(path, { host })).toBe(404);
  }
});

test('a saved app draws its chart without a network', async ({ page, context, engine }) => {
  const { card } = await runCard(
    page,
    engine,
    `<canvas id="c"></canvas><script>
      new Chart(c, { type: 'bar', data: { labels: ['a'], datasets: [{ data: [1] }] } });
      document.title = Object.keys(Chart.instances).length + ' chart';
    </script>`,
  );
  const download = page.waitForEvent('download');
  await card.getByRole('button', { name: 'Download .html' }).click();
  const file = await (await download).path();
  await context.setOffline(true);
  const copy = await context.newPage();
  await copy.setContent(await (await import('node:fs/promises')).readFile(file, 'utf8'));
  await expect(copy).toHaveTitle('1 chart');
});

const measure = (page: Locator) =>
  page.locator('body').evaluate((body) =>
    [...body.querySelectorAll(':not(script, style)')].map((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return [x, y, width, height].map(Math.round).join(' ');
    }),
  );

for (const width of [390, 1280]) {
  test(`pages are seen to their end and stay in place when they start, in a window of ${width} px`, async ({
    page,
    engine,
  }) => {
    await page.setViewportSize({ width, height: 900 });
    const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
    for (const [title, body] of Object.entries(stillPages)) {
      const code = `<!doctype html><title>${title}</title>${body}<script></script>`;
      const message = { text: `\`\`\`html\n${code}\n\`\`\`` };
      await engine.control({ do: 'say', botId: bots[0]?.id, message });
    }
    await page.goto(engine.url);
    for (const title of Object.keys(stillPages)) {
      const card = page.getByRole('region', { name: title, exact: true });
      await card.scrollIntoViewIfNeeded();
      const still = card.locator('iframe').contentFrame().locator('html');
      const hidden = () => still.evaluate((html) => html.scrollHeight - html.clientHeight);
      await expect.poll(hidden, title).toBe(0);

      const before = [await measure(still), (await card.boundingBox())?.height];
      await card.getByRole('button', { name: 'Run' }).click();
      const running = card.locator('iframe').contentFrame().locator('iframe').contentFrame();
      await expect(card.locator('iframe')).toHaveCount(1);
      expect([await measure(running.locator('html')), (await card.boundingBox())?.height]).toEqual(
        before,
      );
    }
  });
}

/** A client of the canvas page that keeps everything the page says. */
const host = `<!doctype html><title>Host</title><iframe sandbox="allow-scripts" style="width:600px;height:400px"></iframe>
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

test('the canvas page serves state, data, themes, picks and exports', async ({ page, engine }) => {
  // An address without a page has the client's origin, and none of its rules for scripts.
  await page.goto(`${engine.url}/host`);
  await page.setContent(host);
  const heard = (type: string) =>
    page.evaluate(`heard.filter(({ type }) => type === 'tolva-canvas:${type}')`);
  const tell = (type: string, fields: object) =>
    page.evaluate(`tell('${type}', ${JSON.stringify(fields)})`);
  const app = page.frameLocator('iframe').frameLocator('iframe');

  // Sent at once, before the app can have started.
  await expect.poll(() => heard('ready')).toHaveLength(1);
  await tell('hydrate', { data: { city: 'Oslo' } });
  await expect(app.locator('h1')).toContainText('Oslo');
  await expect(app.locator('h1')).toContainText('1');
  // A page for both themes follows the client, whatever the device prefers.
  await expect(app.locator('html')).toHaveCSS('color-scheme', 'dark');
  await tell('theme', { theme: 'light' });
  await expect(app.locator('h1')).toContainText('light');
  await expect(app.locator('html')).toHaveCSS('color-scheme', 'light');

  await tell('pick-mode', { active: true });
  await app.locator('b').click();
  await expect
    .poll(() => heard('picked'))
    .toMatchObject([{ tag: 'b', text: 'one', outerHtml: '<b>one</b>' }]);

  await app.locator('input').fill('new');
  await tell('export-snapshot', { reqId: 's' });
  await tell('export-png', { reqId: 'p' });
  await expect.poll(() => heard('snapshot-html')).toMatchObject([{ reqId: 's' }]);
  const [copy] = (await heard('snapshot-html')) as { html: string }[];
  expect(copy?.html).toContain('value="new"');
  expect(copy?.html).not.toContain('<script');
  await expect.poll(() => heard('png')).toHaveLength(1);
  const [picture] = (await heard('png')) as { dataUrl: string }[];
  expect(picture?.dataUrl).toMatch(/^data:image\/png;base64,.{1000}/);
  // Of the frame, which is 400 px high, only what the page fills, at twice its size.
  const png = Buffer.from(picture?.dataUrl.split(',')[1] ?? '', 'base64');
  expect([png.readUInt32BE(16), png.readUInt32BE(20) < 500]).toEqual([1200, true]);
});
