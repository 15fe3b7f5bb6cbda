/*
 * Posts prepared answers through the engine's control command and checks what the page makes of
 * them: an HTML page that can be run, a rich answer with a table, a wide table on a phone, and a
 * series of hostile messages. The two streaming tests start recordShrinking before they post, and
 * later expect its list to be empty. The hostile tests share recordBreaches, which listens from
 * before the page opens, and postAndWaitForRendering, which posts an ordinary formula and diagram
 * after each message to learn when rendering is over.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { hostileTexts } from '../scripts/bench/hostileTexts.mjs';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { extendAppTimeout } from './extendAppTimeout';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/**
 * Speaks as the first bot, without a question from the user. The tests that watch an answer grow
 * set stream; the others get the message in one go.
 */
async function postBotMessage(
  engine: TestEngine,
  message: Record<string, unknown>,
  stream = false,
) {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  await engine.control({ do: 'say', botId: bots[0]?.id, message, stream });
}

/**
 * Several parts are chosen to go wrong easily. The prices $5 and $10 could be mistaken for a
 * formula, €1,090 sorts before €790 when compared as text, and "=Rua Garrett" begins like a
 * spreadsheet formula.
 */
const richAnswer = `Three steps:

1. Compare the flats
2. Write to the *agents*
3. Sign

\`\`\`js
const rent = flats.filter((flat) => flat.price <= 900);
\`\`\`

The deposit grows like

$$
K_n = K_0 \\left(1 + \\frac{p}{100}\\right)^n
$$

with $p = 2$, and the visit costs $5 or $10.

\`\`\`mermaid
flowchart LR
  Visit --> Offer{Good?}
  Offer -- yes --> Sign
  Offer -- no --> Visit
\`\`\`

| Flat | Rent | Size |
|---|--:|--:|
| Rua do Sol | €860 | 48 |
| Rua Augusta | €1,090 | 44 |
| =Rua Garrett | €790 | — |
| Rua Bela | €895 | 52 |

That is all.`;

/**
 * Records when the newest answer gets shorter, because that moves the text that the user is
 * reading.
 */
const recordShrinking = (page: Page) =>
  page.evaluate(() => {
    const shrinks: string[] = [];
    let last: { answer?: Element | undefined; height: number } = { height: 0 };
    const recordFrame = () => {
      const answer = [...document.querySelectorAll('.message--assistant .message-text')].at(-1);
      const height = answer?.getBoundingClientRect().height ?? 0;
      // Heights are compared only within the same answer, so a new, shorter one is not a loss.
      // Without an answer the height is 0.
      const lost = last.answer === answer ? Math.round(last.height - height) : 0;
      // Small corrections are tolerated: from 400 to 380 px nothing is recorded, from 400 to 350
      // px the entry starts with "50 px". The end of the text shows where in the answer it
      // happened.
      if (lost > 30) shrinks.push(`${lost} px after "${answer?.textContent?.slice(-30)}"`);
      last = { answer, height };
      requestAnimationFrame(recordFrame);
    };
    recordFrame();
    Object.assign(window, { shrinks });
  });

/**
 * The title names the card, the rectangle shows that the preview is drawn, and the button changes
 * its text only if scripts run.
 */
const chartPage = `<!doctype html>
<title>Rents</title>
<style>body { font: 15px sans-serif; }</style>
<h1>Rents by city</h1>
<svg viewBox="0 0 600 300"><rect x="50" y="80" width="90" height="220" fill="#c2703d"/></svg>
<button onclick="this.textContent = 'Sorted'">Sort</button>`;

test('a page in an answer is a static preview, and runs after Run is pressed', async ({
  page,
  engine,
}) => {
  await extendAppTimeout(page);
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await recordShrinking(page);
  const text = `Here they are:\n\n\`\`\`html\n${chartPage}\n\`\`\`\n\nPorto is the cheapest.`;
  await postBotMessage(engine, { text }, true);

  const answer = page.locator('.message--assistant').last();
  await expect(answer.getByText('Porto is the cheapest.')).toBeVisible();
  const card = answer.getByRole('region', { name: 'Rents' });
  await expect(card.frameLocator('iframe').locator('rect')).toBeVisible();
  // The preview stands in place of the source, so no code block may remain.
  await expect(answer.locator('pre')).toHaveCount(0);
  expect(await page.evaluate(() => (window as unknown as { shrinks: string[] }).shrinks)).toEqual(
    [],
  );
  await card.getByRole('button', { name: 'Run' }).click();
  // After Run the page sits two frames deep: the marked sandbox frame holds another frame with the
  // page itself.
  const app = card.frameLocator('iframe[data-sandbox-frame-seq74]').frameLocator('iframe');
  await app.getByRole('button', { name: 'Sort' }).click();
  await expect(app.getByRole('button', { name: 'Sorted' })).toBeVisible();
});

test('a streamed answer keeps its elements, and its table can be sorted and exported', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await recordShrinking(page);
  await postBotMessage(engine, { text: richAnswer }, true);

  const answer = page.locator('.message--assistant').last();
  await expect(answer.getByText('Compare the flats')).toBeVisible();
  // A handle stays bound to this one element, whereas a locator would quietly find a replacement.
  // It is taken as soon as the list appears, before the test waits for the last line.
  const firstItem = await answer.locator('li').first().elementHandle();
  await expect(answer.getByText('That is all.')).toBeVisible();
  await expect(answer.getByRole('img', { name: 'Mermaid diagram' })).toBeVisible();
  // Two formulas: the block and "p = 2". A third would mean that the text between the prices was
  // read as one.
  await expect(answer.locator('[data-math-seq65="ready"]')).toHaveCount(2);
  await expect(answer.locator('pre .code-tok-seq59').first()).toHaveText('const');
  await expect(answer.getByText('the visit costs $5 or $10')).toBeVisible();
  await expect(answer.getByRole('button', { name: 'Copy message' })).toBeVisible();
  // The finished answer keeps the DOM elements of the streamed one.
  expect(await firstItem?.evaluate((item) => item.isConnected)).toBe(true);
  expect(await page.evaluate(() => (window as unknown as { shrinks: string[] }).shrinks)).toEqual(
    [],
  );

  await expectAccessible(page, '.chat-feed');

  const flats = answer.locator('tbody td:first-child');
  const rent = answer.getByRole('button', { name: 'Rent' });
  // Ordered by number: 790, 860, 895, 1,090.
  const flatsByRent = ['=Rua Garrett', 'Rua do Sol', 'Rua Bela', 'Rua Augusta'];
  await rent.click();
  await expect(flats).toHaveText(flatsByRent);
  await rent.click();
  // toReversed returns a copy, so the ascending list stays intact for the comparison in the canvas
  // below.
  await expect(flats).toHaveText(flatsByRent.toReversed());
  await expect(answer.getByRole('columnheader', { name: 'Rent' })).toHaveAttribute(
    'aria-sort',
    'descending',
  );

  const download = page.waitForEvent('download');
  await answer.getByRole('button', { name: 'CSV' }).click();
  const file = await download;
  expect(file.suggestedFilename()).toMatch(/^tolva-table-\d{8}-\d{4}\.csv$/);
  // The file begins with a byte order mark, which helps spreadsheet programs recognise UTF-8, and
  // keeps the descending order chosen on the page. "€1,090" is quoted because of its comma. "=Rua
  // Garrett" gets an apostrophe in front, so that a spreadsheet reads it as text and not as a
  // formula.
  expect(await readFile(await file.path(), 'utf8')).toBe(
    '\ufeffFlat,Rent,Size\r\nRua Augusta,"€1,090",44\r\nRua Bela,€895,52\r\nRua do Sol,€860,48\r\n"\'=Rua Garrett",€790,—',
  );

  await answer.locator('.md-table-seq59').getByRole('button', { name: 'Open in Canvas' }).click();
  const canvas = page.locator('.canvas-seq70').frameLocator('iframe');
  await expect(canvas.locator('tbody td:first-child')).toHaveText(flatsByRent.toReversed());
});

test('on a phone: a wide table keeps its first column and its buttons in place while it scrolls', async ({
  page,
  engine,
}) => {
  await page.setViewportSize({ width: 360, height: 800 });
  // Stored before the page loads, so the buttons below have their Russian names from the start.
  await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
  const days = ['Понедельник', 'Вторник', 'Среда', 'Четверг'];
  const rows = days.map(
    (day) => `| ${day} | 84 | 210 | 1 706,90 € | к полудню **всё** распродано |`,
  );
  const text = `| День | Хлеб | Булочки | Выручка | Заметка |\n|---|---:|---:|---:|---|\n${rows.join('\n')}`;
  await postBotMessage(engine, { text });
  await page.goto(engine.url);
  const table = page.locator('.md-table-seq59').last();
  const name = table.getByRole('cell', { name: 'Вторник' });
  const canvas = table.getByRole('button', { name: 'Открыть в Canvas' });
  const before = await getStableBoxes(name, canvas);
  // The row has to stay low: the long note may not squeeze the columns until their text wraps over
  // many lines.
  expect(before[0].height).toBeLessThan(70);

  // Playwright scrolls a button into view before it clicks, and this one is in the last column, so
  // the table moves sideways. All four notes are equal, so sorting by them gives no reason to
  // reorder the rows, and the row measured before can be compared again.
  await table.getByRole('button', { name: 'Заметка' }).click();
  await table.getByRole('button', { name: 'Скопировать таблицу' }).click();
  // The label changes after copying, and the comparison below also shows that this does not shift
  // the button next to it.
  await expect(table.locator('[data-table-copy-seq59]')).not.toHaveText('Скопировать таблицу');
  // Proves that the table really has scrolled; without that, equal positions would say nothing.
  expect(await table.getByRole('region').evaluate((part) => part.scrollLeft)).toBeGreaterThan(50);
  expect(await getStableBoxes(name, canvas)).toEqual(before);

  await canvas.click();
  const large = page.locator('.canvas-seq70').frameLocator('iframe');
  await expect(large.getByText('к полудню **всё** распродано')).toHaveCount(4);
});

test.describe('a hostile answer', () => {
  // Sanitising must be safe without the content security policy as a second line of defence.
  test.use({ bypassCSP: true });

  /** Records scripts that run in the page and requests to other hosts. */
  async function recordBreaches(page: Page, engine: TestEngine) {
    // The caller gets this same array, and the listeners go on adding to it after the function has
    // returned.
    const breaches: string[] = [];
    // The page also asks whether the browser knows the host of live apps, which is the same engine.
    const sandbox = `http://sandbox.localhost:${engine.port}/v1/canvas.js`;
    // Allows any path on the engine, just the one script on the sandbox host, and data and blob
    // addresses, which need no server. Any other address is recorded.
    const own = new RegExp(`^(?:${engine.url}/|${sandbox}$|data:|blob:)`);
    // Listening on the context and not on the page also catches requests made by a window that an
    // answer opens.
    page.context().on('request', (request) => {
      if (!own.test(request.url())) breaches.push(`requested ${request.url().slice(0, 100)}`);
    });
    page.on('websocket', (socket) => breaches.push(`connected to ${socket.url()}`));
    // Once a dialog has a listener, it must be answered, or the page stays blocked.
    page.on('dialog', (dialog) => dialog.dismiss());
    page.on('popup', (popup) => breaches.push(`opened ${popup.url()}`));
    // Makes window.breach available in the page and its frames. The scripts in the messages call
    // it, so each one that runs leaves an entry.
    await page.exposeFunction('breach', (how = 'a script') => breaches.push(`ran ${how}`));
    await page.goto(engine.url);
    await expect(page.locator('#tolva-composer')).toBeEnabled();
    return breaches;
  }

  /**
   * Formulas and diagrams are rendered one after the other, so everything is ready when the last
   * two are.
   */
  async function postAndWaitForRendering(
    page: Page,
    engine: TestEngine,
    message: Record<string, unknown>,
  ) {
    await postBotMessage(engine, message);
    // Earlier messages stay in the chat, so a random word tells this closing message from those of
    // previous rounds.
    const end = `End ${Math.random().toString(36).slice(2)}`;
    await postBotMessage(engine, { text: `${end} $x$\n\n\`\`\`mermaid\npie\n"a": 1\n\`\`\`` });
    const last = page.locator('.message--assistant', { hasText: end });
    await expect(last.locator('[data-math-seq65="ready"]')).toHaveCount(1);
    await expect(last.locator('[data-mermaid-seq65="ready"]')).toHaveCount(1);
  }

  // The ending .test is reserved for testing, so no public server has this name. The attempt
  // counts even if it fails, as the request event comes before any reply.
  const evilHost = 'http://evil.test';
  const attackScript = 'window.breach()';
  const fence = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;
  const diagram = (code: string) => fence('mermaid', code);

  // The key names the case in a failure report. A string is the Markdown text of an answer; an
  // object is a whole message, for content that travels outside the text, such as forms,
  // attachments and sign-in requests.
  const attacks: Record<string, string | Record<string, unknown>> = {
    'a script': `<script>${attackScript}</script><script src="${evilHost}/a.js"></script>`,
    'an image that fails to load': `<img src="${evilHost}/a.png"><img src=x onerror="${attackScript}">`,
    'an SVG with a load handler': `<svg onload="${attackScript}"><image href="${evilHost}/a.png"/><script>${attackScript}</script></svg>`,
    'a frame': `<iframe src="javascript:parent.breach()"></iframe><iframe src="${evilHost}"></iframe>`,
    'a style': `<style>@import "${evilHost}/a.css"; * { background: url(${evilHost}/b) }</style>`,
    'other HTML elements': `<link rel=stylesheet href=${evilHost}/a><video poster=${evilHost}/b><object data=${evilHost}/c><meta http-equiv=refresh content="0;${evilHost}"><base href=${evilHost}>`,
    'HTML in a list, a quote and a table': `- <img src=x onerror=${attackScript}>\n\n> <b onmouseover=${attackScript}>b</b>\n\n| <img src=${evilHost}/d> |\n|---|\n| <svg/onload=${attackScript}> |`,
    'Markdown images': `![a](${evilHost}/a.png) ![b][c]\n\n[c]: ${evilHost}/c.png\n\n[![d](${evilHost}/d.png)](${evilHost})`,
    'links with script addresses': `[a](javascript:${attackScript}) [b](JaVa\tScript:${attackScript}) [c](data:text/html,<script>${attackScript}</script>) <javascript:${attackScript}> [d][e]\n\n[e]: vbscript:${attackScript}`,
    'link addresses with quotation marks': `[a](${evilHost}/"onmouseover="${attackScript}) [b](<${evilHost}/' onclick='${attackScript}>)`,
    'a code block with HTML as its language': `\`\`\`"><img src=x onerror=${attackScript}>\nx\n\`\`\``,
    'HTML and SVG code blocks': `${fence('html', `<script>${attackScript}</script><img src=${evilHost}/a>`)}\n\n${fence('svg', `<svg xmlns="http://www.w3.org/2000/svg" onload="${attackScript}"><image href="${evilHost}/b"/></svg>`)}`,
    'commands in formulas': `$\\href{javascript:${attackScript}}{a}$ $\\url{${evilHost}}$ $\\includegraphics{${evilHost}/a.png}$ $\\htmlStyle{background:url(${evilHost}/b)}{c}$ $\\htmlData{a=b}{c}$ $\\text{<img src=x onerror=${attackScript}>}$ $\\color{url(${evilHost}/d)}e$`,
    'pictures in diagrams': `${diagram(`flowchart LR\n A@{ img: "${evilHost}/a.png", label: "a", h: 60 } --> B["<img src='${evilHost}/b.png' onerror='${attackScript}'>"]`)}\n\n${diagram(`flowchart LR\n A --> B\n style A fill:url(${evilHost}/c),background-image:url(${evilHost}/d)\n classDef x filter:url(${evilHost}/e)\n class B x`)}`,
    'settings in diagrams': diagram(
      `%%{init: {"securityLevel": "loose", "htmlLabels": true, "themeCSS": "* { background: url(${evilHost}/a) }", "fontFamily": "x;src:url(${evilHost}/b)", "themeVariables": {"primaryColor": "url(${evilHost}/c)"}}}%%\nflowchart LR\n A["<script>${attackScript}</script>"] --> B`,
    ),
    'links in diagrams': diagram(
      `flowchart LR\n A --> B\n click A "javascript:${attackScript}"\n click B call breach()\n click B "${evilHost}" _self`,
    ),
    'icons in diagrams': diagram(
      `architecture-beta\n service a(logos:aws)[A]\n service b(${evilHost}/b:c)[B]\n a:L -- R:b`,
    ),
    'an HTML page': {
      text: 'Here',
      html: {
        html: `<script>parent.breach?.(); top.breach?.()</script><img src=${evilHost}/a>`,
        title: `<img src=x onerror=${attackScript}>`,
      },
    },
    'a damaged form': {
      text: 'Form',
      widget: {
        root: {
          type: 'card',
          children: [
            null,
            7,
            { type: 'image', url: `${evilHost}/a.png`, src: `${evilHost}/b.png` },
            { type: 'link', url: `javascript:${attackScript}`, label: 'a' },
            { type: 'chart', data: 'none', series: [{ color: `url(${evilHost}/c)` }] },
            { type: 'table', columns: [{}], rows: [[{}], 'x'] },
            {
              type: '__proto__',
              props: { dangerouslySetInnerHTML: { __html: `<img src=x onerror=${attackScript}>` } },
            },
          ],
        },
      },
    },
    'pictures from another server': {
      text: 'Pictures',
      attachments: [
        { kind: 'image', name: 'a.png', path: `${evilHost}/a.png` },
        { kind: 'image', name: '"><img src=x>', path: `../../..//evil.test/b.png` },
      ],
    },
    'a sign-in request': {
      text: 'Sign in',
      signIn: { title: `<b onclick=${attackScript}>`, provider: `${evilHost}/x`, kind: 'url' },
    },
  };

  test('runs no script and sends no request', async ({ page, engine }) => {
    const breaches = await recordBreaches(page, engine);
    for (const [name, attack] of Object.entries(attacks)) {
      const message = typeof attack === 'string' ? { text: attack } : attack;
      await postAndWaitForRendering(page, engine, message);
      // splice returns the entries and empties the array, so each breach is reported under the
      // message that caused it. The soft check lets the remaining messages run after a failure.
      expect.soft(breaches.splice(0), name).toEqual([]);
    }
    // None of the messages may have led the page itself to another address, for example by a
    // refresh element or a link.
    expect(new URL(page.url()).origin).toBe(engine.url);
  });

  // A text that keeps the page busy also holds up the closing formula and diagram, so the waits
  // for them run out and the step fails.
  test('does not block the page while it is rendered', async ({ page, engine }) => {
    const breaches = await recordBreaches(page, engine);
    for (const [name, text] of Object.entries(hostileTexts)) {
      // Each text is a step of its own, so the report names the one that failed. The check is not
      // soft here: the first breach ends the test, and the array needs no emptying.
      await test.step(name, async () => {
        await postAndWaitForRendering(page, engine, { text });
        expect(breaches).toEqual([]);
      });
    }
  });
});
